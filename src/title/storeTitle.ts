import { isDeepStrictEqual } from 'node:util'
import type { WritableIndex } from '../database/access.ts'
import { updateAnalysisSuggestedCategory } from '../database/analyses.ts'
import {
  getTitleSuggestion,
  isUserTitle,
  type MachineTitle,
  type TitledWords,
  updateTitledWords,
  upsertFailedTitle,
  upsertTitleSuggestion,
} from '../database/titleSuggestions.ts'
import { withTransaction } from '../database/transaction.ts'
import { isPreserveIncomingTitlesEnabled } from '../settings/switches.ts'
import { resolveSuggestedTitle, type TitleSuggestionRow } from '../shared/displayTitle.ts'
import type { Take, TakeWords } from '../transcription/take.ts'
import { cameWithName } from '../voice-memos/memoNames.ts'
import type { ChosenTitle } from './chooseTitle.ts'

/** A try at naming a take. */
export interface Titling {
  take: Take
  startedAt: number
  /** Off, only the words are wanted. */
  suggestTitle: boolean
  force: boolean
  /** The title that the user asked to have replaced. What they typed since then stands. */
  replaced: TitleSuggestionRow | null
}

export const titledWords = (words: Omit<TakeWords, 'speechKind'>): TitledWords => ({
  transcript: words.text,
  sampleStartSeconds: words.sampleStartSeconds,
  sampleSeconds: words.sampleSeconds,
  transcribeBackend: words.transcribeBackend,
  transcribeModel: words.transcribeModel,
})

const titleRow = (
  { take, startedAt }: Titling,
  words: TitledWords,
  outcome: Pick<MachineTitle, 'status'> & Partial<MachineTitle>,
): MachineTitle => ({
  sourceId: take.sourceId,
  originalTitle: take.title,
  suggestedTitle: null,
  ...words,
  llmProvider: null,
  llmModel: null,
  latencyMs: Date.now() - startedAt,
  estimatedCostUsd: 0,
  error: null,
  ...outcome,
})

/** The title that stays where none is wanted, or one is there that must; null where a new one may be stored. */
function standingTitle(index: WritableIndex, titling: Titling, words: TakeWords) {
  const { take, suggestTitle, force, replaced } = titling
  const stored = getTitleSuggestion(index, take.sourceId)
  const isUsersOwn = isUserTitle(stored) && !isDeepStrictEqual(stored, replaced)
  // Unless it's forced, a run began without one, perhaps hours ago. The user may have asked for this one since.
  const isNew = !force && resolveSuggestedTitle(stored) !== null
  if (suggestTitle && !isUsersOwn && !isNew) return null
  updateTitledWords(index, take.sourceId, titledWords(words))
  return { title: stored?.suggestedTitle ?? null }
}

/**
 * The title that stays, or null where a new one may be stored. A name worth keeping that a take came with stays, too, unless
 * somebody asks again.
 */
export const keepTitle = (index: WritableIndex, titling: Titling, words: TakeWords) =>
  withTransaction(index, () => {
    const standing = standingTitle(index, titling, words)
    if (standing) return standing
    const { take, force } = titling
    const isAskedAgain = force && getTitleSuggestion(index, take.sourceId) !== null
    if (isAskedAgain || !isPreserveIncomingTitlesEnabled() || !cameWithName(take)) return null
    upsertTitleSuggestion(index, titleRow(titling, titledWords(words), { status: 'skipped_semantic' }))
    return { title: null }
  })

/** Answers the title that stands in the way of the new one, if the user typed one while that was made. */
export const storeTitle = (index: WritableIndex, titling: Titling, words: TakeWords, chosen: ChosenTitle) =>
  withTransaction(index, () => {
    const standing = standingTitle(index, titling, words)
    if (standing) return standing
    const { title: suggestedTitle, category, provider: llmProvider, model: llmModel } = chosen
    const row = { status: 'ready', suggestedTitle, llmProvider, llmModel } as const
    upsertTitleSuggestion(index, titleRow(titling, titledWords(words), row), { force: true })
    if (category) updateAnalysisSuggestedCategory(index, titling.take.sourceId, category)
    return null
  })

export function storeFailedTitle(index: WritableIndex, titling: Titling, words: TitledWords, error: string) {
  if (titling.suggestTitle) upsertFailedTitle(index, titleRow(titling, words, { status: 'failed', error }))
}
