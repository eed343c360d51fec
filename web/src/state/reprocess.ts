import { useSyncExternalStore } from 'react'
import { errorMessage } from '#shared/errorMessage.ts'
import type { ProcessProgress } from '#shared/processing.ts'
import { processRecording } from '../data/api/processing.ts'
import { normalizeContentStyle } from '../data/uiRecording.ts'
import { watched } from '../lib/watched.ts'
import type { LibraryContextValue } from './libraryStore.ts'

type Step = Pick<ProcessProgress, 'phase' | 'percent'>

/** What the user wants heard, written down and named anew. It's done one after another. */
export interface Reprocessing {
  /** All that were asked for since there was last nothing to do. */
  ids: readonly string[]
  /** How many of these are over. */
  done: number
  /** How far the next one is; null as long as it only waits. */
  step: Step | null
  /** Why the last try failed, by recording. */
  errors: ReadonlyMap<string, string>
}

export const reprocessing = watched<Reprocessing>({ ids: [], done: 0, step: null, errors: new Map() })

export const useReprocessing = () => useSyncExternalStore(reprocessing.subscribe, reprocessing.get)

/** By recording. What was asked for at once is one step for an undo. */
const requests = new Map<string, symbol>()

/** The user has seen how it went. */
export const dismissReprocessed = () => reprocessing.set({ ...reprocessing.get(), ids: [], done: 0 })

/** The recording is being processed, or waits for it. */
export const isReprocessing = (id: string, { ids, done } = reprocessing.get()) => ids.indexOf(id, done) >= 0

const INCOMPLETE = 'Title/transcript did not complete. Analysis was saved — try again.'

/** Answers why there's no good title, or null. */
async function reprocessOne(id: string, dispatch: LibraryContextValue['dispatch']) {
  dispatch({ type: 'SET_ANALYZING', id })
  try {
    const result = await processRecording(id, (step) => reprocessing.set({ ...reprocessing.get(), step }))
    const { analysis, suggestedTitle, titleOk, titleError } = result
    const { contentStyle, description, status, error, confidence, components, backgroundVoice } = analysis
    dispatch({
      type: 'APPLY_ANALYSIS',
      id,
      status,
      error,
      contentStyle: normalizeContentStyle(contentStyle),
      description: description ?? `Detected content style: ${contentStyle}`,
      confidence,
      components,
      backgroundVoice,
    })
    // One that was typed in another window meanwhile comes with the next refresh, and isn't what an undo takes back.
    if (!result.titleUserEdited) {
      dispatch({ type: 'APPLY_TITLE_SUGGESTION', id, title: suggestedTitle, request: requests.get(id) })
    }
    return titleOk ? null : (titleError ?? INCOMPLETE)
  } catch (failure) {
    const error = errorMessage(failure)
    const nothing = { contentStyle: 'Unknown', confidence: 0, components: [] } as const
    dispatch({ type: 'APPLY_ANALYSIS', id, status: 'failed', error, description: error, ...nothing })
    return error
  }
}

/** Takes up recordings, after those that are being done already. */
export async function reprocess(
  asked: readonly string[],
  { dispatch, refresh, editsSaved }: Pick<LibraryContextValue, 'dispatch' | 'refresh' | 'editsSaved'>,
) {
  const before = reprocessing.get()
  const isBusy = before.done < before.ids.length
  const added = asked.filter((id) => !isReprocessing(id))
  const request = Symbol('Re-process')
  for (const id of added) requests.set(id, request)
  const errors = new Map([...before.errors].filter(([id]) => !added.includes(id)))
  reprocessing.set(
    isBusy
      ? { ...before, ids: [...before.ids, ...added], errors }
      : { ids: added, done: 0, step: null, errors },
  )
  if (isBusy) return

  for (;;) {
    const { ids, done } = reprocessing.get()
    const id = ids[done]
    if (id === undefined) break
    // What was typed until now is kept before new words take its place.
    await editsSaved()
    const error = await reprocessOne(id, dispatch)
    const now = reprocessing.get()
    reprocessing.set({
      ...now,
      done: done + 1,
      step: null,
      errors: error === null ? now.errors : new Map(now.errors).set(id, error),
    })
  }
  await refresh({ force: true })
}
