import { withIndex as libraryIndex, type WithIndex } from '../database/withIndex.ts'
import type { PassControl } from '../runtime/passControl.ts'

export interface PassResult {
  /** Recordings whose work ended without an error, whether or not they got a title. */
  processed: number
  failed: number
  /** Both, in the order they were worked on. */
  ids: string[]
  /** How many were waiting when the pass began. */
  pendingCount: number
}

/** Works on every recording that waits for it, then groups the takes of one song. */
export async function processPendingWithGrouping(
  _control?: PassControl,
  _withIndex: WithIndex = libraryIndex,
): Promise<PassResult> {
  throw new Error('Recordings are not processed yet')
}
