/*
 * The menu command that sends tracks to Notes, and the one shared piece of news about how that
 * went. `send` moves the news from 'sending' to 'sent' or 'failed', or clears it when `tell` has
 * taken the message. Components follow it through `useNotesNews`, while the command reads it
 * directly for its label and to block a second send.
 */
import { NotebookPen } from 'lucide-react'
import { useSyncExternalStore } from 'react'
import { exportTranscriptToNotes } from '../../data/api/appleNotes.ts'
import { readStoredEdition } from '../../data/edition.ts'
import { trackKey } from '../../data/trackKey.ts'
import { watched } from '../../lib/watched.ts'
import { refusedWords } from '../../state/refusedWords.ts'
import type { CommandLibrary, MenuCommand, TellError } from '../../state/trackCommands.ts'
import {
  audioMissedSummary,
  besideChangedLine,
  sendMemosToNotes,
  sendTitleFor,
  sendToNotesSummary,
} from './sendToNotes.ts'

const NOTE_SENT_MS = 2500

/** What there is to say of the tracks that were last sent. One send at a time. */
interface NotesNews {
  ids: readonly string[]
  /** What failed is said until the user has seen it. */
  state: 'sending' | 'sent' | 'failed'
  text: string
}

/**
 * Kept outside React, so it outlives the component that started the send. Null means there is
 * nothing to say.
 */
const notesNews = watched<NotesNews | null>(null)

export const useNotesNews = () => useSyncExternalStore(notesNews.subscribe, notesNews.get)

export const dismissNotesNews = () => notesNews.set(null)

function showSent(news: NotesNews) {
  notesNews.set(news)
  setTimeout(() => {
    // Compares identity: if other news has come within the 2.5 seconds, this timer must not clear
    // it.
    if (notesNews.get() === news) notesNews.set(null)
  }, NOTE_SENT_MS)
}

async function send(
  ids: readonly string[],
  { state: { recordings }, editsSaved }: CommandLibrary,
  tell: TellError | undefined,
) {
  // The 'sending' state is set below before the first await, so a second call made meanwhile stops
  // here.
  if (!ids.length || notesNews.get()?.state === 'sending') return
  const edition = readStoredEdition()
  const byId = new Map(recordings.map((recording) => [recording.id, recording]))
  const titleOf = (id: string) => byId.get(id)?.title ?? 'Untitled'
  // One track gives 'Sending to Notes…', three give 'Sending 3 to Notes…'. The space belongs to
  // the count.
  const count = ids.length > 1 ? `${ids.length} ` : ''
  tell?.(null)
  notesNews.set({ ids, state: 'sending', text: `Sending ${count}to Notes…` })
  // The note gets the words as they are now.
  await editsSaved()
  // An error thrown in this callback is caught by `sendMemosToNotes` and counted for that track
  // alone, so one with unsaved words doesn't hold up the rest.
  const result = await sendMemosToNotes(ids, async (id) => {
    const recording = byId.get(id)
    // Words the server refused exist only in this window, and the exported note would lack them.
    if (recording && refusedWords.get().has(trackKey(recording)))
      throw new Error('What you typed isn’t saved yet.')
    return exportTranscriptToNotes(id, recording ? sendTitleFor(recording, edition) : null)
  })

  const added = { ids, state: 'sent', text: `Added ${count}to Notes` } as const
  const failure = sendToNotesSummary(result, titleOf)
  const silent = audioMissedSummary(result, titleOf)
  const beside = besideChangedLine(result.besideChanged)
  // A reason may end without a full stop.
  const withBeside = (text: string | null) =>
    beside && text ? `${text.replace(/\.?$/, '.')} ${beside}` : (text ?? beside ?? '')
  if (failure) {
    // Beside the track itself, its title needn't be said.
    const isTold = tell?.(result.failed[0]?.error ?? failure)
    // A truthy answer from `tell` means the message is shown elsewhere, so the shared news is
    // cleared instead of saying it twice. Without `tell`, it is said here and stays until
    // dismissed.
    notesNews.set(isTold ? null : { ids, state: 'failed', text: withBeside(failure) })
  } else if (
    (silent || beside) &&
    !tell?.(withBeside(silent && "Audio couldn't be attached; the text is in Notes."))
  ) {
    // The notes were written, but 'failed' is used because that state has no timer, and the user
    // should see what was different.
    notesNews.set({ ids, state: 'failed', text: `${added.text}. ${withBeside(silent)}` })
  } else showSent(added)
}

export const sendToNotes: MenuCommand = {
  label: 'Send to Notes',
  Icon: NotebookPen,
  shows: () => true,
  // One track with a transcript among those chosen is enough to enable the command.
  isDisabled: (_track, all) =>
    notesNews.get()?.state === 'sending' || !all.some(({ transcript }) => transcript?.length),
  // While a send runs, every track shows the sending label, but 'Added' appears just on those that
  // were sent. Null keeps the usual label.
  labelNow({ id }) {
    const news = notesNews.get()
    if (news?.state === 'sending') return 'Sending to Notes…'
    return news?.state === 'sent' && news.ids.includes(id) ? 'Added to Notes' : null
  },
  run: (library, ids, _anchor, tell) => void send(ids, library, tell),
}
