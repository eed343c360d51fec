import { type MouseEvent, useEffect, useState } from 'react'
import { type WordsView, wordsViewForEdition } from '../../../data/edition.ts'
import { serverContact, unlessLost } from '../../../data/serverContact.ts'
import type { UiRecording } from '../../../data/types.ts'
import { readStored, writeStored } from '../../../lib/storage.ts'
import { useStableCallback } from '../../../lib/useStableCallback.ts'
import { useEdition } from '../../../state/edition.tsx'
import { useLibrary } from '../../../state/library.tsx'
import { shownWords } from '../../../state/refusedWords.ts'
import { segmentsOf } from './editedWords.ts'
import { beginEdit, type EditCaret, type OpenEdit, saveEdit, useOpenEdit } from './openEdits.ts'
import { caretAtPoint, caretOffsetIn } from './richTextSurface.ts'
import { reopenKept } from './unsavedWords.ts'

const VIEW_KEY = 'kpl.transcriptViewMode'

interface ShownWords {
  /** The key of the track whose words are shown, which may be an older id than its recording's; empty for none. */
  recordingId: string
  segments: UiRecording['transcript']
  /** A machine heard them in a song: they are cut into lines. */
  lyrics: boolean
  /** There's nothing to edit. */
  locked: boolean
}

/** The place of a click in `LyricLines`. */
function caretOfClick({ clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>): EditCaret | null {
  const position = caretAtPoint(clientX, clientY)
  if (!position) return null
  // A blank line has no text for the caret to stand in.
  const element = position.node instanceof Element ? position.node : position.node.parentElement
  const line = element?.closest<HTMLElement>('[data-caret]')
  if (!line) return null
  return {
    field: line.dataset.caret === 'chord' ? 'chord' : 'lyric',
    line: Number(line.dataset.line),
    column: caretOffsetIn(line, position),
    top: line.getBoundingClientRect().top,
  }
}

/**
 * The editor of the shown words. An edit belongs to the recording it was begun on: when another one is shown, or the view
 * goes away, it's saved for that.
 */
export function useTranscriptEditor({ recordingId, segments, lyrics, locked }: ShownWords) {
  const library = useLibrary()
  const { setEditedWords } = library
  const edition = useEdition()
  const [choice, setChoice] = useState<WordsView>(() =>
    readStored(VIEW_KEY) === 'chords' ? 'chords' : 'text',
  )
  const viewMode = wordsViewForEdition(choice, edition)
  const edit = useOpenEdit(recordingId)
  const editing = edit !== null

  useEffect(() => {
    if (!editing) return undefined
    setEditedWords(recordingId)
    return () => setEditedWords(null)
  }, [editing, recordingId, setEditedWords])

  useEffect(() => {
    shownWords.set(recordingId)
    return () => shownWords.set(null)
  }, [recordingId])
  useEffect(() => {
    if (editing || !recordingId) return undefined
    const shown = new AbortController()
    reopenKept(recordingId, shown.signal)
    return () => shown.abort()
  }, [editing, recordingId])

  const leave = useStableCallback((id: string) => saveEdit(id, library))
  useEffect(() => () => void leave(recordingId), [recordingId, leave])

  const open = (caret: OpenEdit['caret']) => {
    if (!locked) beginEdit({ recordingId, segments: segments ?? [], lyrics, view: viewMode, caret })
  }
  // While the server is away nobody has to wait: what was typed is kept, and sent once it's back.
  const commit = () => unlessLost(saveEdit(recordingId, library), true)

  return {
    edit,
    editing,
    /** Why the last save failed. */
    error: edit?.newer ? null : (edit?.error ?? null),
    viewMode,
    begin: () => open('start'),
    beginAt(click: Pick<MouseEvent, 'clientX' | 'clientY'>) {
      // Words that were selected, to be copied say, stay so.
      if (getSelection()?.isCollapsed !== false) open(caretOfClick(click) ?? 'start')
    },
    showIn(view: WordsView) {
      setChoice(view)
      writeStored(VIEW_KEY, view)
      void commit()
    },
    /** Saves and closes. False where that failed, which leaves the words open. */
    commit,
    /** Saves while they're typed, or another app is in front. The words stay open, to go on with. */
    saveMeanwhile() {
      // A server that's away would lock them. Where none are left, others may be on their way from that app.
      const canWait = serverContact() === 'lost' || !edit || !segmentsOf(edit).length
      if (!canWait) void saveEdit(recordingId, library, { staysOpen: true })
    },
  }
}

export type TranscriptEditor = ReturnType<typeof useTranscriptEditor>
