import { useRef, useState } from 'react'
import { errorMessage } from '#shared/errorMessage.ts'
import type { ImportCandidatesReply } from '#shared/notesImport.ts'
import { fetchImportCandidates, importStep, undoImportBatch } from '../../data/api/notesImport.ts'
import { useLibrary } from '../../state/library.tsx'
import { importDoneLine } from './notesImport.ts'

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

const sentence = (text: string) => (/[.!?…]$/.test(text) ? text : `${text}.`)

/** Finds lyrics in Notes and makes tracks of them, so many at a time. */
export function useNotesImport(tell: (message: Message | null) => void) {
  const { refresh, editsSaved, pushUndoEntry } = useLibrary()
  const [review, setReview] = useState<Review | null>(null)
  const [isFinding, setFinding] = useState(false)
  const [progress, setProgress] = useState<{ done: number; total: number } | null>(null)
  const isStopped = useRef(false)

  const find = async ({ all = false } = {}) => {
    setFinding(true)
    tell(null)
    try {
      // What was ticked just now comes back so.
      await editsSaved()
      const found = await fetchImportCandidates({ all })
      const ticked = found.candidates.filter((candidate) => candidate.ticked)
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
    const here = new Set<string>()
    let batchId: string | null = null
    let failure: string | null = null
    let next = 0
    isStopped.current = false
    tell(null)
    try {
      for (; next < total && !isStopped.current; next += step) {
        setProgress({ done: here.size, total })
        const ids = wanted.slice(next, next + step)
        const result = await importStep(ids, batchId)
        batchId = result.batchId
        const skipped = new Set(result.skipped.map(({ noteId }) => noteId))
        for (const id of ids) if (!skipped.has(id)) here.add(id)
        setProgress({ done: here.size, total })
        await refresh({ force: true })
      }
    } catch (error) {
      failure = errorMessage(error)
    }
    setProgress(null)

    const stopped = next < total
    const done = here.size
    if (batchId !== null && done > 0) {
      const batch = batchId
      pushUndoEntry({ label: 'Import', inverse: [], run: () => undoImportBatch(batch) })
      const left = candidates.filter(({ noteId }) => !here.has(noteId))
      setReview(stopped ? { ...others, step, ticked, candidates: left } : null)
      const line = importDoneLine(done, total, { stopped })
      tell({ text: failure === null ? line : `${sentence(failure)} ${line}`, isError: failure !== null })
    } else if (failure !== null) tell({ text: failure, isError: true })
  }

  return {
    review,
    changeReview: (news: Partial<Review>) => setReview((now) => now && { ...now, ...news }),
    closeReview: () => setReview(null),
    isFinding,
    find,
    progress,
    importTicked,
    stop: () => {
      isStopped.current = true
    },
  }
}
