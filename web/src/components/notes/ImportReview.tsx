/*
 * Shows the notes found for import as rows with checkboxes, under a heading with their number and
 * above the buttons that import or close. It keeps no state of its own: ticks and the row limit
 * come in with the review, changes go out through onChange, and the next render shows what the
 * owner made of them. A tick on a single row is also sent off as a verdict on that note, while
 * selecting all or none changes just the ticked set.
 */
import { useId } from 'react'
import type { ImportCandidate } from '#shared/notesImport.ts'
import { setNoteLyricsVerdict } from '../../data/api/appleNotes.ts'
import { scrollThere } from '../../lib/scrollThere.ts'
import { useLibrary } from '../../state/library.tsx'
import { Button } from '../controls/Button.tsx'
import { candidateGroups, foundLine, importButtonLabel } from './notesImport.ts'
import { TextButton } from './TextButton.tsx'
import { REVIEW_ROWS_STEP, type Review } from './useNotesImport.ts'

interface ImportReviewProps {
  review: Review
  isFinding: boolean
  /**
   * Gets only the fields that change, such as the ticked set alone, so the owner has to keep the
   * others as they are.
   */
  onChange: (news: Partial<Review>) => void
  onFindAll: () => void
  onImport: () => void
  onClose: () => void
}

/** The notes that may become tracks, for the user to choose from. */
export function ImportReview({
  review,
  isFinding,
  onChange,
  onFindAll,
  onImport,
  onClose,
}: ImportReviewProps) {
  const { sendEdit } = useLibrary()
  const id = useId()
  const { candidates, ticked, shown, isAll, syncOn, step } = review
  // Counted over the candidates, not taken from the size of the set: an id that's ticked but no
  // longer listed must not enable the import button or raise its number.
  const count = candidates.filter(({ noteId }) => ticked.has(noteId)).length

  // Hands on a new set instead of changing the one from the props. The note is taken out first and
  // added again only if ticked, so ticking twice leaves it in once. The verdict is sent without
  // waiting, and where that fails the tick stays as it is.
  const tick = (noteId: string, isTicked: boolean) => {
    const others = [...ticked].filter((other) => other !== noteId)
    onChange({ ticked: new Set(isTicked ? [...others, noteId] : others) })
    // The app learns from it what the user takes for lyrics. In order: the last word counts.
    sendEdit(() => setNoteLyricsVerdict(noteId, isTicked ? 'lyrics' : 'not')).catch(() => {})
  }

  // The heading leaves out candidates with the verdict 'not', so its number can be lower than that
  // of the rows to be had. With 120 candidates and a limit of 50, the last button in the list
  // offers the other 70. Without candidates the list and its buttons are gone, and importing is
  // disabled since the count is 0.
  return (
    <section
      ref={scrollThere}
      aria-labelledby={id}
      className="grid grid-cols-1 gap-2 rounded-panel border border-line p-3"
    >
      <h3 id={id} className="font-semibold">
        {foundLine(candidates.filter(({ verdict }) => verdict !== 'not').length)}
      </h3>
      {!syncOn && (
        <p className="text-soft">Apple Notes sync is off, so this is the notes from the last sync.</p>
      )}
      {candidates.length > 0 && (
        <>
          <div className="flex gap-3">
            <TextButton onClick={() => onChange({ ticked: new Set(candidates.map(({ noteId }) => noteId)) })}>
              Select all
            </TextButton>
            <TextButton onClick={() => onChange({ ticked: new Set() })}>Select none</TextButton>
            {!isAll && (
              <TextButton disabled={isFinding} onClick={onFindAll}>
                Show all notes
              </TextButton>
            )}
          </div>
          {/* However many there are, the way on stays in sight. */}
          <div className="-mx-3 max-h-[40vh] short:max-h-[32vh] overflow-y-auto border-y border-line px-3">
            {candidateGroups(candidates, shown, isAll).map(({ label, rows }) => (
              <div key={label}>
                {label && <h4 className="pt-3 text-small text-faint">{label}</h4>}
                <ul aria-label={label ?? 'Lyrics'}>
                  {rows.map((candidate) => (
                    <CandidateRow
                      key={candidate.noteId}
                      candidate={candidate}
                      isTicked={ticked.has(candidate.noteId)}
                      onTick={(isTicked) => tick(candidate.noteId, isTicked)}
                    />
                  ))}
                </ul>
              </div>
            ))}
            {candidates.length > shown && (
              <TextButton onClick={() => onChange({ shown: shown + REVIEW_ROWS_STEP })}>
                Show more ({candidates.length - shown})
              </TextButton>
            )}
          </div>
        </>
      )}
      <div className="flex gap-2">
        <Button look="main" disabled={count === 0} onClick={onImport}>
          {importButtonLabel(count, step)}
        </Button>
        <Button onClick={onClose}>Not now</Button>
      </div>
    </section>
  )
}

interface CandidateRowProps {
  candidate: ImportCandidate
  isTicked: boolean
  onTick: (isTicked: boolean) => void
}

/**
 * The label wraps the whole row, so a click on its text ticks it too. A note without a first line
 * shows its title in bold instead. The title is repeated in the small line only where a first line
 * exists and differs: 'Am C' in bold, then the title before the folder.
 */
function CandidateRow({ candidate, isTicked, onTick }: CandidateRowProps) {
  const { title, firstLine, secondLine, folder, modifiedAt } = candidate
  return (
    <li>
      <label className="flex gap-2 py-1.5">
        <input
          type="checkbox"
          className="mt-0.75 size-3.5 shrink-0 accent-accent"
          checked={isTicked}
          onChange={(event) => onTick(event.target.checked)}
        />
        <span className="grid min-w-0">
          <b className="truncate font-semibold">{firstLine || title}</b>
          {secondLine && <span className="truncate">{secondLine}</span>}
          <span className="truncate text-small text-soft">
            {/* A chord sheet may begin like any other. */}
            {firstLine && firstLine !== title && `${title} · `}
            {folder}
            {modifiedAt && ` · ${new Date(modifiedAt).toLocaleDateString()}`}
          </span>
        </span>
      </label>
    </li>
  )
}
