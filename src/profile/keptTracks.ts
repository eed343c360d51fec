import { join } from 'node:path'
import { namesIn } from '../filesystem/folder.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { fileStemForSourceId, isUserMadeSourceId } from '../shared/sourceIds.ts'
import { sourceIdFromSnippetFile } from '../snippets/files.ts'
import { sourceIdFromNoteSidecar, sourceIdFromTakeFile } from '../takes/files.ts'

const trackOf = (name: string) =>
  sourceIdFromTakeFile(name) ?? sourceIdFromNoteSidecar(name) ?? sourceIdFromSnippetFile(name)

/** The tracks made in the app of which a profile, or a snapshot of one, has the sound, or the words that have none. */
export const tracksIn = (profile: string): ReadonlySet<string> =>
  new Set(
    ['takes', 'snippets']
      .flatMap((name) => namesIn(join(profile, name)) ?? [])
      .flatMap((name) => trackOf(name) ?? []),
  )

/** What may lie there of these tracks. */
export const filesOf = (tracks: ReadonlySet<string>): ReadonlySet<string> =>
  new Set(
    [...tracks].flatMap((id) =>
      ['.m4a', '.wav', '.meta.json'].map((ending) => `${fileStemForSourceId(id)}${ending}`),
    ),
  )

/**
 * Tells the tracks made in the app that a restore leaves as they are: the snapshot doesn't hold them, so they may exist nowhere
 * else. `known` are those of which its index says anything, if only that they were deleted.
 */
export function keptTracks(saved: ReadonlySet<string>, known: ReadonlySet<string>) {
  const here = tracksIn(WORKBENCH_HOME)
  return (sourceId: string) =>
    isUserMadeSourceId(sourceId) && !saved.has(sourceId) && (here.has(sourceId) || !known.has(sourceId))
}
