import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { saveTranscript } from '../../data/api/edits.ts'
import { createWordsOnlyTrack } from '../../data/api/takes.ts'
import { unlessLost } from '../../data/serverContact.ts'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { useLibrary } from '../../state/library.tsx'
import { transcriptAction } from '../../state/transcriptAction.ts'
import { DraftWordsSaver, saveOtherDrafts } from './draftWordsSaver.ts'
import { RecordTake } from './RecordTake.tsx'
import { newRecordingRunning } from './recordingOwner.ts'
import { useTakeRecorder } from './TakeRecorderProvider.tsx'
import { useTypedWords } from './useTypedWords.ts'

interface NewTrackDraftProps {
  /** The words are a track now. */
  onCreated: (id: string) => void
  /** The user leaves, with the track that came of it, if any. */
  onDone: (id: string | null) => void
}

/** The blank track: words may be typed before there is any sound, and are its track's from then on. */
export function NewTrackDraft({ onCreated, onDone }: NewTrackDraftProps) {
  const { dispatch, refresh, sendEdit } = useLibrary()
  const recorder = useTakeRecorder()
  const [error, setError] = useState<string | null>(null)
  const isLeft = useRef(false)
  const recordBlock = useRef<HTMLDivElement>(null)
  // An idea doesn't wait: Return records it.
  useEffect(() => recordBlock.current?.querySelector('button')?.focus(), [])
  const tell = useStableCallback(async (id: string) => {
    await refresh({ force: true })
    if (!isLeft.current) onCreated(id)
  })
  const create: typeof createWordsOnlyTrack = (id, segments) =>
    sendEdit(() => createWordsOnlyTrack(id, segments))
  const [words] = useState(
    () =>
      new DraftWordsSaver({
        create,
        update: async (id, segments, known) =>
          dispatch(transcriptAction(id, await sendEdit(() => saveTranscript(id, segments, known)))),
        onCreated: (id) => void tell(id),
        onFailed: setError,
      }),
  )
  const saveOthers = useStableCallback(async () => {
    if (await saveOtherDrafts(words.id, create)) await refresh({ force: true })
  })
  useEffect(() => void saveOthers(), [saveOthers])
  const [text, setText] = useState(words.text)
  const hasWords = text.trim() !== ''
  // Also while it waits for the microphone: it will begin with the words as they are.
  const isBegun = recorder.kind === 'new'

  useEffect(() => {
    isLeft.current = false
    return () => {
      isLeft.current = true
      void words.save()
    }
  }, [words])

  const field = useRef<HTMLTextAreaElement>(null)
  useTypedWords(field, text)

  const saveNow = () => unlessLost(words.save(), false)
  const beforeStart = async () => (hasWords ? (await saveNow()) && words.id : null)
  const leave = async (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.nativeEvent.isComposing || isBegun) return
    event.preventDefault()
    // Words that aren't saved stay in sight, with the reason.
    if (!(await saveNow())) return
    if (words.trackId !== null) await refresh({ force: true })
    onDone(words.trackId)
  }

  return (
    <article className="track" onKeyDown={(event) => void leave(event)}>
      <header>
        <p className="flex min-h-7 items-center text-small text-faint">New recording</p>
        <h2 className="py-0.5 text-title font-semibold">New Recording</h2>
      </header>
      <section aria-label="No audio yet" className="text-soft">
        {newRecordingRunning(recorder) ? 'Recording…' : 'No audio yet'}
      </section>
      <div ref={recordBlock} data-help="notebook-track/new-recording">
        {/* A recording that was begun on another track has its Stop here, too. */}
        <RecordTake recordingId={hasWords && !isBegun ? words.id : null} beforeStart={beforeStart} />
        {/* Its place is kept: the first letter mustn't move the field it's typed in. */}
        <p className="min-h-4 text-small text-faint">{hasWords && !isBegun && 'Saving as you type…'}</p>
      </div>
      <textarea
        ref={field}
        aria-label="Lyrics"
        data-help="notebook-track/lyrics"
        placeholder="Type lyrics…"
        className="draft-words"
        disabled={isBegun}
        value={text}
        onChange={({ currentTarget }) => {
          setText(currentTarget.value)
          words.type(currentTarget.value)
        }}
        onBlur={() => void words.save()}
      />
      {error && (
        <p role="alert" className="words-note">
          Not saved yet: {error}
        </p>
      )}
    </article>
  )
}
