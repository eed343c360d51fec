import { parentPort, workerData } from 'node:worker_threads'
import { getRecordingStates } from '../database/recordingState.ts'
import { withIndexAt } from '../database/withIndex.ts'
import { buildCompositeSource } from '../library/buildSource.ts'
import { listEverything, withoutOldest } from '../library/library.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { refreshSuggestedGroups } from './refreshSuggestedGroups.ts'

// The thread that groups the library. It's given the path of the index, answers with the result and ends.

async function groupLibrary(dbPath: string) {
  const listed = await listEverything(buildCompositeSource().source)
  return withIndexAt(dbPath)((index) => {
    const library = withoutOldest(index, listed)
    const ids = library.map(({ sourceId }) => sourceId)
    const states = getRecordingStates(index, ids)
    const active = library.filter(
      ({ sourceId, resolvedBackupPath }) => resolvedBackupPath !== null && !states.has(sourceId),
    )
    return refreshSuggestedGroups(
      index,
      active.map(({ sourceId }) => sourceId),
      new Map(library.map(({ sourceId, recordedAt }) => [sourceId, recordedAt])),
    )
  })
}

try {
  parentPort?.postMessage(await groupLibrary(workerData))
} catch (error) {
  // An error of a class that isn't Node's own arrives without its message.
  throw new Error(errorMessage(error))
}
