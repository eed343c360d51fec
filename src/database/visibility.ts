import { isAppOwnedSourceId, tombstonesApplyTo } from '../shared/sourceIds.ts'
import type { NameTombstone } from './deletedNames.ts'
import type { RecordingState } from './recordingState.ts'

interface Named {
  title: string | null
  originalRelativePath: string | null
}

type Listed = Named & { sourceId: string }

/** What a deleted recording is known by: its title, or its file's name while it has none. */
export function recordingNameKey({ title, originalRelativePath }: Named): string | null {
  const name = title?.trim() || fileStem(originalRelativePath ?? '')
  return name.toLowerCase() || null
}

const fileStem = (path: string) => (path.trim().split(/[/\\]/).at(-1) ?? '').replace(/\.[^.]+$/, '').trim()

/**
 * The tombstone to write for a recording deleted for good, or null when it takes none. `displayTitle` is its working
 * title (`displayTitleFor`).
 */
export function nameTombstoneFor(recording: Listed, displayTitle: string | null): NameTombstone | null {
  if (!tombstonesApplyTo(recording.sourceId)) return null
  const { sourceId, originalRelativePath } = recording
  const nameKey = recordingNameKey({ title: displayTitle, originalRelativePath })
  return nameKey === null ? null : { sourceId, nameKey, rawNameKey: recordingNameKey(recording) }
}

/**
 * The recordings the library shows, archived ones included. A deleted one that was renamed since is back: its id is
 * added to `resurrectIds`, and whoever may write clears its state and tombstone.
 */
export function filterRecordingsByDeletedNames<R extends Listed>(
  recordings: readonly R[],
  states: ReadonlyMap<string, RecordingState>,
  tombstonesBySourceId: ReadonlyMap<string, Omit<NameTombstone, 'sourceId'>>,
  displayTitle: (recording: R) => string | null,
  resurrectIds: string[],
): R[] {
  return recordings.filter((recording) => {
    const { sourceId, originalRelativePath } = recording
    if (states.get(sourceId) !== 'deleted') return true
    const tombstone = tombstonesBySourceId.get(sourceId)
    if (isAppOwnedSourceId(sourceId) || !tombstone) return false

    const nameKey = recordingNameKey({ title: displayTitle(recording), originalRelativePath })
    const sameName = nameKey === tombstone.nameKey
    const sameSourceName =
      tombstone.rawNameKey === null || recordingNameKey(recording) === tombstone.rawNameKey
    if (sameName && sameSourceName) return false
    resurrectIds.push(sourceId)
    return true
  })
}
