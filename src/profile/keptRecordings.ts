import { join } from 'node:path'
import { namesIn } from '../filesystem/namesIn.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { fileStemForSourceId, isPhoneId, isUserMadeSourceId, isWordsOnlyId } from '../shared/sourceIds.ts'
import { sourceIdFromSnippetFile } from '../snippets/fileNames.ts'
import { sourceIdFromNoteSidecar, sourceIdFromTakeFile } from '../takes/fileNames.ts'

const trackOf = (name: string) =>
  sourceIdFromTakeFile(name) ?? sourceIdFromNoteSidecar(name) ?? sourceIdFromSnippetFile(name)

/** The tracks made in the app of which a profile, or a snapshot of one, has the sound, or the words that have none. */
export const tracksIn = (profile: string): ReadonlySet<string> =>
  new Set(
    ['takes', 'snippets']
      .flatMap((name) => namesIn(join(profile, name)) ?? [])
      .flatMap((name) => trackOf(name) ?? []),
  )

/** The names of all files that these tracks may have in a profile. */
export const filesOf = (tracks: ReadonlySet<string>): ReadonlySet<string> =>
  new Set(
    [...tracks].flatMap((id) =>
      ['.m4a', '.wav', '.meta.json'].map((ending) => `${fileStemForSourceId(id)}${ending}`),
    ),
  )

/**
 * Tells the recordings that a restore leaves as they are: the snapshot doesn't hold them, so they may exist nowhere else. Those
 * in Voice Memos are none of them. `known` are all that it says anything of, if only that they were deleted: sound that is here
 * again stays all the same, and so do the tracks of words that were `writtenOn` since.
 */
export function keptRecordings(
  saved: ReadonlySet<string>,
  known: ReadonlySet<string>,
  writtenOn: ReadonlySet<string>,
) {
  const here = tracksIn(WORKBENCH_HOME)
  const isOnlyHere = (sourceId: string) =>
    here.has(sourceId) && (!isWordsOnlyId(sourceId) || writtenOn.has(sourceId))
  return (sourceId: string) =>
    (isUserMadeSourceId(sourceId) || isPhoneId(sourceId)) &&
    !saved.has(sourceId) &&
    (isOnlyHere(sourceId) || !known.has(sourceId))
}
