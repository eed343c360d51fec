import type { MemoCategory } from '../shared/categories.ts'
import { cutText } from '../shared/cutText.ts'
import type { Take, TakeWords } from '../transcription/take.ts'
import { shouldSkipTitleFromTranscript } from '../transcription/transcriptQuality.ts'
import { inferTitleFromTranscript, noteTitleModelActivity } from './askTitleModel.ts'
import { ensureDescriptiveTitle, isPlaceholderTitle, openingWordsTitle } from './descriptive.ts'
import { noSpeechFallbackTitle, titleDate } from './noSpeechTitle.ts'
import { LOCAL_REFRAIN_PROVIDER, REFRAIN_ALGORITHM_VERSION } from './refrain.ts'
import { sureRefrainTitle } from './refrainTitle.ts'
import { mayBeNarration, UNTITLED_SKETCH, WORK_TITLE_FALLBACK } from './reply.ts'
import type { TitleStyleExample } from './styleExamples.ts'
import { titleModelReady } from './titleModelReady.ts'

/** The longest text that the title model is given. */
const TITLE_PROMPT_MAX_CHARS = 4000

export interface ChosenTitle {
  title: string
  /** The model's word on what the take is; null where it wasn't asked or isn't believed. */
  category: MemoCategory | null
  provider: string | null
  model: string | null
}

function refrainTitle({ edition }: Take, words: TakeWords): ChosenTitle | null {
  // At work a repeated line is someone repeating themselves.
  if (edition === 'work') return null
  const title = sureRefrainTitle(words)
  return title === null
    ? null
    : { title, category: null, provider: LOCAL_REFRAIN_PROVIDER, model: REFRAIN_ALGORITHM_VERSION }
}

function promptText(text: string) {
  const words = text.trim()
  return words.length > TITLE_PROMPT_MAX_CHARS ? `${cutText(words, TITLE_PROMPT_MAX_CHARS)}\n…` : words
}

async function modelTitle(
  { hints, edition, durationSeconds }: Take,
  words: TakeWords,
  styleExamples: readonly TitleStyleExample[],
): Promise<ChosenTitle> {
  try {
    const { title, category, provider, model } = await inferTitleFromTranscript({
      transcript: promptText(words.text),
      contentHint: hints.heard,
      durationSeconds: durationSeconds ?? undefined,
      styleExamples,
      edition,
    })
    return { title, category: edition === 'work' ? null : category, provider, model }
  } finally {
    noteTitleModelActivity()
  }
}

/** Memos at work are named like notes, takes of songs so that one can tell what is in them. */
function readable(found: string, { hints, edition, recordedAt }: Take, words: TakeWords) {
  // The model may name a song with such words of its own, and `cleanTitle` takes that for talk.
  const isMistaken = found === UNTITLED_SKETCH && mayBeNarration(words.text)
  const title = (isMistaken && openingWordsTitle(words.text)) || found
  const isPlaceholder = isPlaceholderTitle(title)
  if (edition === 'work') return isPlaceholder || title === UNTITLED_SKETCH ? WORK_TITLE_FALLBACK : title
  const named = isPlaceholder
    ? (openingWordsTitle(words.text) ?? noSpeechFallbackTitle(hints.contentStyle, recordedAt))
    : title
  return ensureDescriptiveTitle(named, { heard: hints.heard, date: titleDate(recordedAt) })
}

/** The title of a take, from its words where they can be used. Null when it needs the model and that isn't there. */
export async function chooseTitle(
  take: Take,
  words: TakeWords,
  styleExamples: readonly TitleStyleExample[],
): Promise<ChosenTitle | null> {
  const { hints, edition, recordedAt } = take
  const choose = () => {
    if (shouldSkipTitleFromTranscript(words.speechKind)) {
      const title = noSpeechFallbackTitle(edition === 'work' ? 'Spoken' : hints.contentStyle, recordedAt)
      return { title, category: null, provider: null, model: null }
    }
    return refrainTitle(take, words) ?? (titleModelReady() ? modelTitle(take, words, styleExamples) : null)
  }
  const chosen = await choose()
  return chosen && { ...chosen, title: readable(chosen.title, take, words) }
}
