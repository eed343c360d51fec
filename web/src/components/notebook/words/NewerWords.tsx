import type { ApiTranscript } from '#shared/apiRecording.ts'
import { apiSegmentsToUi } from '../../../data/transcriptEdit.ts'
import { useLibrary } from '../../../state/library.tsx'
import { Button } from '../../controls/Button.tsx'
import { LineText } from './LyricLines.tsx'
import { giveWay, insistOnEdit, type OpenEdit } from './openEdits.ts'

/** Under the user's own words, those that were typed elsewhere since: one of the two has to go. */
export function NewerWords({ edit, newer }: { edit: OpenEdit; newer: ApiTranscript }) {
  const library = useLibrary()
  return (
    <section aria-label="Newer words" className="newer-words">
      <p role="alert">These words were changed somewhere else meanwhile. Now they read:</p>
      <div className="chord-sheet">
        {apiSegmentsToUi(newer.segments, { areUsers: newer.userEdited }).map((segment, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a line is known by its place
          <LineText key={index} line={segment} index={index} showChords />
        ))}
      </div>
      <div className="flex gap-2">
        <Button look="main" onClick={() => void insistOnEdit(edit, library)}>
          Keep mine
        </Button>
        <Button onClick={() => giveWay(edit, library)}>Use these instead</Button>
      </div>
    </section>
  )
}
