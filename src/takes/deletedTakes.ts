import { existsSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type { WritableIndex } from '../database/access.ts'
import { enqueueOutboxOps } from '../database/outbox.ts'
import { clearRecordingStates, getRecordingStates, setRecordingStates } from '../database/recordingState.ts'
import { listTakes } from '../database/takes.ts'
import { withTransaction } from '../database/transaction.ts'
import { logger } from '../diagnostics/logger.ts'
import { stateSetOp } from '../shared/opBuilders.ts'
import { takeAudioFileName, takeSidecarName } from './fileNames.ts'
import { changeTakeSidecar, takeFilesIn } from './folder.ts'
import { readTakeSidecar } from './sidecar.ts'

/** False also while nobody can tell, as of a folder that can't be read. */
function isGone(path: string) {
  try {
    return !statSync(path, { throwIfNoEntry: false })
  } catch {
    return false
  }
}

/** What the Trash took stays deleted until Finder puts it back. */
function bringBackTakes(index: WritableIndex, takesFolder: string, present: readonly string[]) {
  const states = getRecordingStates(index, present)
  const back = present.filter(
    (id) => states.get(id) === 'deleted' && readTakeSidecar(takesFolder, id)?.inTrash,
  )
  if (!back.length) return
  clearRecordingStates(index, back)
  for (const id of back) changeTakeSidecar(takesFolder, id, { inTrash: false })
  logger.info('take.put_back', { takes: back.length })
}

/**
 * A take's audio leaves its folder only by way of the Trash, so a take without it is deleted, here and on the phone. Its
 * sidecar stays behind: a folder without that, such as one from an older backup, never held the take and says nothing.
 */
export function markTrashedTakesDeleted(index: WritableIndex, takesFolder: string) {
  const files = takeFilesIn(takesFolder)
  if (!files) return []
  bringBackTakes(index, takesFolder, [...files.keys()])
  const pathOf = (name: string) => join(takesFolder, name)
  // The listing of a large folder can miss a file that gets its name meanwhile, so each is looked for once more: the WAV
  // first, since it goes only once the encoded audio is there.
  const hasLeft = (id: string) =>
    isGone(pathOf(takeAudioFileName(id, '.wav'))) &&
    isGone(pathOf(takeAudioFileName(id))) &&
    existsSync(pathOf(takeSidecarName(id)))
  const missing = [...listTakes(index).keys()].filter((id) => !files.has(id) && hasLeft(id))
  for (const id of missing) {
    if (!readTakeSidecar(takesFolder, id)?.inTrash) changeTakeSidecar(takesFolder, id, { inTrash: true })
  }
  const states = getRecordingStates(index, missing)
  const gone = missing.filter((id) => states.get(id) !== 'deleted')
  if (!gone.length) return []
  setRecordingStates(index, gone, 'deleted')
  logger.info('take.marked_deleted', { takes: gone.length })
  return gone
}

/** Tells the phone once more of takes deleted here that it still has, until it says they are gone. */
export function republishTakeDeletions(
  index: WritableIndex,
  containerState: (sourceId: string) => string | null | undefined,
) {
  const takes = [...listTakes(index).keys()]
  const states = getRecordingStates(index, takes)
  const stale = takes.filter((id) => states.get(id) === 'deleted' && containerState(id) === 'active')
  if (!stale.length) return []
  withTransaction(index, () =>
    enqueueOutboxOps(
      index,
      stale.map((id) => stateSetOp(id, 'deleted')),
    ),
  )
  logger.info('take.deletion_republished', { takes: stale.length })
  return stale
}
