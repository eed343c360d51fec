import type { ApiRecording } from '#shared/apiRecording.ts'
import type { UiRecording } from '../data/types.ts'
import { toUiRecording } from '../data/uiRecording.ts'
import { sameValue } from './withChanges.ts'

/**
 * Makes the window's records of what the server lists. A recording that it lists as it did the last time gives the very
 * same record, so that its row isn't drawn again.
 */
export function recordReader() {
  let known = new Map<string, { sent: ApiRecording; record: UiRecording }>()
  return (recordings: readonly ApiRecording[]) => {
    const read = recordings.map((sent) => {
      const before = known.get(sent.id)
      return before && sameValue(before.sent, sent) ? before : { sent, record: toUiRecording(sent) }
    })
    known = new Map(read.map((entry) => [entry.sent.id, entry]))
    return read.map(({ record }) => record)
  }
}
