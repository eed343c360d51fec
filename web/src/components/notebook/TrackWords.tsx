/*
 * Shows the words of one take, either to read along with playback or in an editor in the same
 * place. The take comes from the tabs and the user's choice, and its recording feeds the lines,
 * their timing and the editor. While words are awaited a status stands in for them, and while the
 * editor is open the reading view is gone.
 */
import { clsx } from 'clsx'
import { type KeyboardEvent, useMemo, useState } from 'react'
import { helpIdFor, takeLabel } from '../../data/edition.ts'
import { isBeingProcessed } from '../../data/processed.ts'
import { familyTranscriptTabs } from '../../data/takeFamilies.ts'
import { trackKey } from '../../data/trackKey.ts'
import { isLyricsTranscript } from '../../data/transcriptEdit.ts'
import type { UiRecording } from '../../data/types.ts'
import { useEdition } from '../../state/edition.tsx'
import { useLibrary } from '../../state/library.tsx'
import { wordsTakeId } from './clicksAndMenus.ts'
import { memoLines } from './memos.ts'
import { TakeTabs } from './TakeTabs.tsx'
import { useSavedTake } from './useSavedTake.ts'
import { LyricLines } from './words/LyricLines.tsx'
import { lineSpans } from './words/lineTiming.ts'
import { TranscriptEditorBody } from './words/TranscriptEditorBody.tsx'
import { useTranscriptEditor } from './words/useTranscriptEditor.ts'
import { WordsViewToggle } from './words/WordsViewToggle.tsx'

/** The words of a track or of another of its takes, to read along and to edit in their place. */
export function TrackWords({ recording: open }: { recording: UiRecording }) {
  const { playback, recordings } = useLibrary().state
  const edition = useEdition()
  // Null until a take is chosen. The parent keys this component by track, so the choice doesn't
  // carry over to another one.
  const [chosenId, setChosenId] = useState<string | null>(null)
  const tabs = familyTranscriptTabs(recordings, open.id, (takeNumber) => takeLabel(takeNumber, edition))
  const shownId = wordsTakeId(tabs, chosenId, open.id)
  // Gets the setter, so the shown take can also change without a click on a tab.
  useSavedTake(tabs, setChosenId)
  // Falls back to the open track if the shown take isn't in the library. From here on, recording
  // means the shown take, not necessarily the open one.
  const recording = recordings.find(({ id }) => id === shownId) ?? open
  const lines = memoLines(recording)
  // A recording that is processed while it already has lines keeps showing them and stays open to
  // editing.
  const isAwaited = lines.length === 0 && isBeingProcessed(recording)
  const lyrics = isLyricsTranscript(recording)
  // Playback renders this often, but the timing depends only on the recording and its kind of
  // words.
  const spans = useMemo(() => lineSpans(recording, lyrics), [recording, lyrics])
  // The editor goes by the track's key rather than its id, is told of lyrics only until the user
  // has edited the words, and is locked while they are awaited.
  const editor = useTranscriptEditor({
    recordingId: trackKey(recording),
    segments: recording.transcript,
    lyrics: lyrics && !recording.transcriptUserEdited,
    locked: isAwaited,
  })
  const showChords = editor.viewMode === 'chords'

  return (
    <section aria-label="Lyrics" data-help="notebook-track/lyrics" className="track-words">
      {(recording.transcript || tabs.length > 1) && (
        <div className="-mx-1.5 mb-1 flex flex-wrap items-center gap-1">
          {recording.transcript && <WordsViewToggle editor={editor} />}
          <TakeTabs tabs={tabs} shownId={shownId} onChoose={setChosenId} />
        </div>
      )}
      {isAwaited && (
        <p
          role="status"
          data-help={helpIdFor('notebook-track/transcribing', edition)}
          className="transcribing"
        >
          Transcribing
        </p>
      )}
      {editor.edit && <TranscriptEditorBody key={editor.edit.place} editor={editor} />}
      {!editor.editing && !isAwaited && (
        // biome-ignore lint/a11y/useSemanticElements: the words are no fields of a form
        <div
          // It acts as a button, but the inside of one is passed over by screen readers.
          role="group"
          // biome-ignore lint/a11y/noNoninteractiveTabindex: Return edits them
          tabIndex={0}
          aria-label="Lyrics, click to edit"
          data-tip="Click to edit"
          className={clsx('lyric-lines', showChords && 'chord-sheet')}
          onClick={editor.beginAt}
          onKeyDown={(event: KeyboardEvent) => {
            if (event.key !== 'Enter') return
            // Keeps the same Return from also acting as a key press in the editor that opens.
            event.preventDefault()
            // A key press has no place in the text, unlike a click, which beginAt receives as its
            // event.
            editor.begin()
          }}
        >
          <LyricLines
            lines={lines}
            spans={spans}
            playbackTarget={playback.recordingId === recording.id}
            playing={playback.playing}
            showChords={showChords}
          />
          {lines.length === 0 && (
            <p data-help="notebook-track/no-words-yet" className="text-faint">
              No words yet
            </p>
          )}
        </div>
      )}
      {editor.error && (
        <p role="alert" className="words-note">
          Not saved yet: {editor.error}
        </p>
      )}
    </section>
  )
}
