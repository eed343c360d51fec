import { helpIdFor } from '../../data/edition.ts'
import { unlessLost } from '../../data/serverContact.ts'
import { trackKey } from '../../data/trackKey.ts'
import type { UiRecording } from '../../data/types.ts'
import { useEdition } from '../../state/edition.tsx'
import { useLibrary } from '../../state/library.tsx'
import { RecordTake } from '../recording/RecordTake.tsx'
import { capturing, ownsRecording } from '../recording/recordingOwner.ts'
import { useTakeRecorder } from '../recording/TakeRecorderProvider.tsx'
import { saveEdit } from './words/openEdits.ts'

/** Records takes of the open track. In the Archive there's none to record, but one that runs can be stopped. */
export function TrackRecorder({ recording }: { recording: UiRecording }) {
  const { id, trashed } = recording
  const library = useLibrary()
  const edition = useEdition()
  const recorder = useTakeRecorder()
  if (trashed && !(capturing(recorder) && ownsRecording(id, recorder))) return null
  // Words that can't be saved are seen to first.
  const saveWords = async () => (await unlessLost(saveEdit(trackKey(recording), library), false)) && id
  return (
    <div data-help={helpIdFor('notebook-track/record-a-take', edition)}>
      <RecordTake recordingId={id} beforeStart={saveWords} />
    </div>
  )
}
