import { showsChords } from '../../data/edition.ts'
import type { UiRecording } from '../../data/types.ts'
import { useEdition } from '../../state/edition.tsx'
import { memoLines } from './memos.ts'
import { StyledText } from './StyledText.tsx'

/** The words of a track, with the chords over their syllables. */
export function TrackWords({ recording }: { recording: UiRecording }) {
  const hasChords = showsChords(useEdition())
  const lines = memoLines(recording)
  return (
    <section aria-label="Lyrics" data-help="notebook-track/lyrics" className="track-words">
      {lines.map(({ text, marks, chords, chordMarks }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a line is known by its place
        <div key={index}>
          {hasChords && chords && (
            <p className="chords">
              <StyledText text={chords} marks={chordMarks} baseBold />
            </p>
          )}
          <p>
            <StyledText text={text} marks={marks} />
          </p>
        </div>
      ))}
      {lines.length === 0 && <p className="text-faint">No words yet</p>}
    </section>
  )
}
