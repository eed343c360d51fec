import { useEffect, useState, useSyncExternalStore } from 'react'
import { errorMessage } from '#shared/errorMessage.ts'
import type { ImportCandidatesReply } from '#shared/notesImport.ts'
import { fetchImportCandidates, importStep, undoImportBatch } from '../../data/api/notesImport.ts'
import { watched } from '../../lib/watched.ts'
import { useLibrary } from '../../state/library.tsx'
import type { LibraryContextValue } from '../../state/libraryStore.ts'
import { importDoneLine, keptWords, type SkipReason, skippedLine } from './notesImport.ts'
import { readBatchChanges } from './readBatchChanges.ts'

export const REVIEW_ROWS_STEP = 50

export interface Message {
  text: string
  isError: boolean
}

/** The notes to choose from. */
export interface Review extends ImportCandidatesReply {
  /** Also those that don't look like lyrics. */
  isAll: boolean
  ticked: ReadonlySet<string>
  /** So many rows are drawn at most. */
  shown: number
}

interface NotesImport {
  review: Review | null
  progress: { done: number; total: number } | null
  message: Message | null
}

const NOTHING: NotesImport = { review: null, progress: null, message: null }

/** An import goes on when Settings is left, and whoever comes back there sees how it goes or went. */
const notesImport = watched(NOTHING)
let isStopped = false

const show = (news: Partial<NotesImport>) => notesImport.set({ ...notesImport.get(), ...news })
const setReview = (review: Review | null) => show({ review })
const tell = (message: Message | null) => show({ message })

const sentence = (text: string) => (/[.!?…]$/.test(text) ? text : `${text}.`)

/** Where everything has changed, the import stays one that Settings can take back with the changes. */
async function undoUnchanged(batchId: string, { editsSaved, sendEdit }: LibraryContextValue) {
  await editsSaved()
  // No edit waits for this: Notes is read for it, which may take seconds.
  const { unchanged, changed } = await readBatchChanges(batchId)
  const kept = changed.map(({ sourceId }) => sourceId)
  return keptWords(unchanged.length ? await sendEdit(() => undoImportBatch(batchId)) : { removed: [], kept })
}

/** Finds lyrics in Notes and makes tracks of them, so many at a time. */
export function useNotesImport() {
  const library = useLibrary()
  const { refresh, editsSaved, pushUndoEntry } = library
  const { review, progress, message } = useSyncExternalStore(notesImport.subscribe, notesImport.get)
  const [isFinding, setFinding] = useState(false)
  useEffect(
    () => () => {
      if (!notesImport.get().progress) notesImport.set(NOTHING)
    },
    [],
  )

  const find = async ({ all = false } = {}) => {
    setFinding(true)
    tell(null)
    try {
      // What was ticked just now comes back so.
      await editsSaved()
      const found = await fetchImportCandidates({ all })
      // "Select none" tells the app nothing, and is meant all the same.
      const before = all ? notesImport.get().review : null
      const known = new Set(before?.candidates.map(({ noteId }) => noteId))
      const ticked = found.candidates.filter((candidate) =>
        known.has(candidate.noteId) ? before?.ticked.has(candidate.noteId) : candidate.ticked,
      )
      setReview({
        ...found,
        isAll: all,
        ticked: new Set(ticked.map(({ noteId }) => noteId)),
        shown: REVIEW_ROWS_STEP,
      })
    } catch (error) {
      tell({ text: errorMessage(error), isError: true })
    }
    setFinding(false)
  }

  const importTicked = async ({ candidates, ticked, step, ...others }: Review) => {
    const wanted = candidates.map(({ noteId }) => noteId).filter((id) => ticked.has(id))
    const total = wanted.length
    let done = 0
    let batchId: string | null = null
    let failure: string | null = null
    let next = 0
    const leftOut: SkipReason[] = []
    isStopped = false
    tell(null)
    try {
      for (; next < total && !isStopped; next += step) {
        show({ progress: { done, total } })
        const ids = wanted.slice(next, next + step)
        const result = await importStep(ids, batchId)
        batchId = result.batchId
        leftOut.push(...result.skipped.map(({ reason }) => reason))
        done += ids.length - result.skipped.length
        show({ progress: { done, total } })
        await refresh({ force: true })
      }
    } catch (error) {
      failure = errorMessage(error)
    }

    const stopped = next < total
    if (batchId !== null && done > 0) {
      const batch = batchId
      const gone = new Set(wanted.slice(0, next))
      const left = candidates.filter(({ noteId }) => !gone.has(noteId))
      setReview(stopped ? { ...others, step, ticked, candidates: left } : null)
      pushUndoEntry({
        label: 'Import',
        inverse: [],
        run: () => undoUnchanged(batch, library),
      })
    }
    const outcome = done > 0 ? importDoneLine(done, total, { stopped }) : null
    const lines = [outcome, skippedLine(leftOut)].filter((line) => line !== null)
    if (failure !== null) lines.unshift(lines.length ? sentence(failure) : failure)
    show({
      progress: null,
      message: lines.length ? { text: lines.join(' '), isError: failure !== null } : null,
    })
  }

  return {
    review,
    changeReview(news: Partial<Review>) {
      const now = notesImport.get().review
      if (now) setReview({ ...now, ...news })
    },
    closeReview: () => setReview(null),
    isFinding,
    find,
    progress,
    message,
    tell,
    importTicked,
    stop: () => {
      isStopped = true
    },
  }
}
