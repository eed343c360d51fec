import { type KeyboardEvent, useEffect, useMemo, useRef } from 'react'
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
  const { editing, commit } = editor
  const words = useRef<HTMLDivElement>(null)
  const lines = memoLines(recording)

  // Whoever was typing goes on by keys from the words.
  const wasEditing = useRef(editing)
  useEffect(() => {
    if (wasEditing.current && !editing && document.activeElement === document.body) {
      words.current?.focus({ preventScroll: true })
    }
    wasEditing.current = editing
  }, [editing])

  useEffect(() => {
    if (!editing) return undefined
    const press = ({ target }: PointerEvent) => {
      if (target instanceof Node && !words.current?.contains(target)) void commit()
    }
    window.addEventListener('pointerdown', press, true)
    return () => window.removeEventListener('pointerdown', press, true)
  })

  return (
    <section aria-label="Lyrics" data-help="notebook-track/lyrics" className="track-words">
      {recording.transcript && (
        <div className="-mx-1.5 mb-1 flex gap-1">
          <WordsViewToggle editor={editor} />
        </div>
      )}
      {editing ? (
        <div ref={words}>
          <TranscriptEditorBody editor={editor} />
        </div>
      ) : (
        // biome-ignore lint/a11y/useSemanticElements: no button holds paragraphs
        <div
          ref={words}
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
        <p role="alert" className="text-small text-soft">
          {editor.error}
        </p>
      )}
    </section>
  )
}
