import { resolveEdition } from '../app/edition.ts'
import type { ReadableIndex, WritableIndex } from '../database/access.ts'
import type { MachineTranscript } from '../database/machineTranscripts.ts'
import { listTitleCorrections } from '../database/titleCorrections.ts'
import { forgetStopgapName } from '../database/titleSuggestions.ts'
import { getTranscript } from '../database/transcripts.ts'
import { getTypedWords } from '../database/typedWords.ts'
import type { WithIndex } from '../database/withIndex.ts'
import { isAbortError, RunCancelledError, type RunControl } from '../runtime/runControl.ts'
import { whisperModel } from '../settings/env.ts'
import type { TitleSuggestionRow } from '../shared/displayTitle.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { readAcousticHints } from '../transcription/acousticHints.ts'
import { findWords } from '../transcription/findWords.ts'
import { heardWindow } from '../transcription/hearWords.ts'
import { storeFailedWords } from '../transcription/storedWords.ts'
import type { RecordingWithSound, Take, TakeWords } from '../transcription/take.ts'
import { syncTitleToPhoneIfEnabled, type TitlePushOutcome } from '../voice-memos/renaming/titleSync.ts'
import { chooseTitle } from './chooseTitle.ts'
import { keepTitle, storeFailedTitle, storeTitle, type Titling, titledWords } from './storeTitle.ts'
import {
  MAX_TITLE_STYLE_EXAMPLES,
  type TitleStyleExample,
  titleStyleExamplesEnabled,
} from './styleExamples.ts'

const TITLE_MODEL_MISSING_MESSAGE = "The title model isn't downloaded yet."

/** What a take is at: its sound is made ready, its words are written down, or its title is found. */
export interface TitleItemStep {
  step: 'preparing' | 'transcribing' | 'titling'
  sourceId: string
}

/** How each take of a run is worked on. */
export interface TitleItemOptions {
  /** Hears whole takes. Otherwise one window of each has to do. */
  fullTranscript?: boolean | undefined
  /** Off, only words are written down. */
  suggestTitle?: boolean | undefined
  /** Works again on takes that are done, and hears them anew. */
  force?: boolean | undefined
  /** Takes the new title of a forced run from words that are there already. */
  reuseTranscript?: boolean | undefined
  /** What the take was called when the user asked for another title. Their own gives way only while it's still this one. */
  replacedTitle?: TitleSuggestionRow | null | undefined
  onItemStep?: ((step: TitleItemStep) => void) | undefined
  control?: RunControl | undefined
}

export interface TitleItemResult {
  ok: boolean
  title: string | null
  /** Why the take failed. */
  error?: string
  phoneSync?: TitlePushOutcome
}

/** Where the user renamed other takes: how this one should read. */
function titleStyleExamplesFor(index: ReadableIndex, sourceId: string): TitleStyleExample[] {
  if (!titleStyleExamplesEnabled()) return []
  const corrections = listTitleCorrections(index, {
    limit: MAX_TITLE_STYLE_EXAMPLES,
    excludeSourceId: sourceId,
  })
  return corrections.map(({ machineTitle, userTitle, transcriptExcerpt }) => ({
    machineTitle,
    userTitle,
    excerpt: transcriptExcerpt,
  }))
}

async function nameTake(
  titling: Titling,
  words: TakeWords,
  styleExamples: readonly TitleStyleExample[],
  { onTitling, withIndex }: { onTitling: () => void; withIndex: WithIndex },
): Promise<TitleItemResult> {
  const kept = withIndex((index) => keepTitle(index, titling, words))
  if (kept) return { ok: true, ...kept }
  onTitling()
  const { take } = titling
  const chosen = await chooseTitle(take, words, styleExamples)
  if (!chosen) {
    withIndex((index) => forgetStopgapName(index, take.sourceId))
    return { ok: false, title: null, error: TITLE_MODEL_MISSING_MESSAGE }
  }
  const typed = withIndex((index) => storeTitle(index, titling, words, chosen))
  if (typed) return { ok: true, ...typed }
  const { deviceId, sourceId, title: currentAppleTitle } = take
  const { title } = chosen
  const push = { deviceId, sourceId, currentAppleTitle, newTitle: title, fromBatch: true }
  return { ok: true, title, phoneSync: syncTitleToPhoneIfEnabled(push) }
}

/** What is stored of a take that couldn't be heard. */
const failedWords = (take: Take, error: string): MachineTranscript => ({
  sourceId: take.sourceId,
  text: '',
  segments: [],
  speechKind: 'empty',
  ...heardWindow(take),
  isPartial: !take.fullTranscript,
  transcribeBackend: 'whisper_local',
  transcribeModel: whisperModel(),
  status: 'failed',
  error,
})

/** Gives one recording its words and, if asked, its title. A cancelled run makes it throw, and leaves no failure behind. */
export async function suggestOne(
  recording: RecordingWithSound,
  options: TitleItemOptions,
  withIndex: WithIndex,
): Promise<TitleItemResult> {
  const { fullTranscript = false, suggestTitle = true, force = false, reuseTranscript = false } = options
  const { sourceId } = recording
  const startedAt = Date.now()
  const { hints, before, styleExamples } = withIndex((index) => ({
    hints: readAcousticHints(index, sourceId),
    // What is heard goes below words typed before the recording, so those don't stand for it.
    before: getTypedWords(index, sourceId) ? null : getTranscript(index, sourceId),
    styleExamples: titleStyleExamplesFor(index, sourceId),
  }))
  const take: Take = { ...recording, fullTranscript, hints, edition: resolveEdition() }
  const titling: Titling = { take, startedAt, suggestTitle, force, replaced: options.replacedTitle ?? null }

  const report = (step: TitleItemStep['step']) => options.onItemStep?.({ step, sourceId })
  const fail = (error: unknown, store: (index: WritableIndex, message: string) => void) => {
    if (isAbortError(error)) throw new RunCancelledError()
    const message = errorMessage(error)
    withIndex((index) => store(index, message))
    return { ok: false, title: null, error: message }
  }

  report('preparing')
  let words: TakeWords
  try {
    const onTranscribing = () => report('transcribing')
    const signal = options.control?.signal
    words = await findWords(take, { before, force, reuseTranscript, onTranscribing, signal }, withIndex)
  } catch (error) {
    return fail(error, (index, message) => {
      const failed = failedWords(take, message)
      storeFailedWords(index, failed, before)
      storeFailedTitle(index, titling, { ...titledWords(failed), transcript: null }, message)
    })
  }
  try {
    return await nameTake(titling, words, styleExamples, { onTitling: () => report('titling'), withIndex })
  } catch (error) {
    return fail(error, (index, message) => storeFailedTitle(index, titling, titledWords(words), message))
  }
}
