import { isWordsOnlyId } from '#shared/sourceIds.ts'
import { MAX_FAMILY_TAKES } from '#shared/takes.ts'
import type { takeNames } from '../../data/edition.ts'
import { ownsRecording, takeHoldsMicrophone } from './recordingOwner.ts'
import type { RecorderState } from './takeRecorder.ts'

interface RecordButton {
  label: string
  /** Null while there's nothing to be done with it. */
  does: 'start' | 'stop' | null
  note?: string
}

/** What a record control's button is for just now. A take that runs can be stopped, however many there are. */
export function recordButton(
  recordingId: string | null,
  recorder: Pick<RecorderState, 'phase' | 'kind' | 'parentId'>,
  isFull: boolean,
  names: ReturnType<typeof takeNames>,
): RecordButton {
  const { phase } = recorder
  const isOwn = ownsRecording(recordingId, recorder)
  if (isOwn && phase === 'recording') return { label: 'Stop recording', does: 'stop' }
  if (isOwn && phase === 'saving') return { label: `Saving the ${names.take.toLowerCase()}`, does: null }
  if (isFull) {
    const all = `${MAX_FAMILY_TAKES} ${names.takes}`
    return { label: `This track has its ${all}`, does: null, note: `${all} — that's the limit` }
  }
  const isBusy = takeHoldsMicrophone(phase)
  if (isBusy && !isOwn) return { label: names.recordingElsewhere, does: null }
  const isNew = recordingId === null || isWordsOnlyId(recordingId)
  return { label: isNew ? 'Record' : names.record, does: isBusy ? null : 'start' }
}
