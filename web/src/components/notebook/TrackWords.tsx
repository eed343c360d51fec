import { type KeyboardEvent, useMemo } from 'react'
import { isLyricsTranscript } from '../../data/transcriptEdit.ts'
import type { UiRecording } from '../../data/types.ts'
import { useLibrary } from '../../state/library.tsx'
import { memoLines } from './memos.ts'
import { LyricLines } from './words/LyricLines.tsx'
import { lineSpans } from './words/lineTiming.ts'
import { TranscriptEditorBody } from './words/TranscriptEditorBody.tsx'
import { useTranscriptEditor } from './words/useTranscriptEditor.ts'
import { WordsViewToggle } from './words/WordsViewToggle.tsx'

/** The words of a take, to read along and to edit in their place. */
export function TrackWords({ recording }: { recording: UiRecording }) {
  const { playback } = useLibrary().state
  const lyrics = isLyricsTranscript(recording)
  const spans = useMemo(() => lineSpans(recording, lyrics), [recording, lyrics])
  const editor = useTranscriptEditor({
    recordingId: recording.id,
    segments: recording.transcript,
    lyrics,
    locked: false,
  })
  const lines = memoLines(recording)

  return (
    <section aria-label="Lyrics" data-help="notebook-track/lyrics" className="track-words">
      {recording.transcript && (
        <div className="-mx-1.5 mb-1 flex gap-1">
          <WordsViewToggle editor={editor} />
        </div>
      )}
      {editor.editing ? (
        <TranscriptEditorBody editor={editor} />
      ) : (
        // biome-ignore lint/a11y/useSemanticElements: no button holds paragraphs
        <div
          role="button"
          tabIndex={0}
          aria-label="Lyrics, click to edit"
          data-tip="Click to edit"
          className="lyric-lines"
          onClick={editor.beginAt}
          onKeyDown={(event: KeyboardEvent) => {
            if (event.key !== 'Enter') return
            event.preventDefault()
            editor.begin()
          }}
        >
          <LyricLines
            lines={lines}
            spans={spans}
            playbackTarget={playback.recordingId === recording.id}
            playing={playback.playing}
            showChords={editor.viewMode === 'chords'}
          />
          {lines.length === 0 && <p className="text-faint">No words yet</p>}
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
