/*
 * Builds what a language model is sent to get a title: a system prompt that fixes the shape of the
 * answer, and a user prompt with the facts of one take. Both are chosen by edition, so a caller
 * has to pass the same one to systemPromptFor and buildUserPrompt. Written lyrics have a pair of
 * their own, without editions. The titles for takes without words come from reply.ts, so that
 * prompt and reply use the same ones.
 */
import { MEMO_CATEGORIES } from '../shared/categories.ts'
import type { Edition } from '../shared/edition.ts'
import { UNTITLED_SKETCH, WORK_TITLE_FALLBACK } from './reply.ts'
import { formatTitleStyleExamples, type TitleStyleExample } from './styleExamples.ts'

/** What a title is asked for with. */
export interface TitleInferenceInput {
  /**
   * May be blank; the prompt then says "(empty)", which the system prompts have a rule for.
   */
  transcript: string
  /** What was heard, such as "sung with guitar". */
  contentHint?: string | null | undefined
  /**
   * Left out, there is no line for it, but 0 still gives "Duration: 0s".
   */
  durationSeconds?: number | undefined
  styleExamples?: readonly TitleStyleExample[] | undefined
  /**
   * Music if left out, here as in systemPromptFor.
   */
  edition?: Edition | undefined
}

/**
 * All three system prompts list these. The guide in SYSTEM is written by hand, so a new category
 * needs a line there as well.
 */
const CATEGORIES = MEMO_CATEGORIES.join(', ')

/** For the takes of a songwriter. It shows no example titles: a small model would copy them. */
export const SYSTEM = `You label short iPhone Voice Memo recordings for a songwriter, so they can tell what is in each one without playing it.
Return ONLY a JSON object with exactly two keys:
  "title": 5 to 10 words that give a peek inside the recording. Build it from the recording's own words: take its most telling line or phrase and keep the speaker's wording. If the recording has only a few words, use them. Do not interpret it, do not name a theme or a feeling, and do not say what kind of recording it is. It is a peek inside, not a song title. No quotes fluff, no explanation.
  "category": exactly one of: ${CATEGORIES}.
Category guide:
  Lyric — sung vocal / lyric fragment
  Song Sketch — verse+chorus or mixed sung/spoken song idea
  Guitar Riff — guitar-focused take
  Instrumental — non-guitar instrumental
  Spoken Idea — spoken notes / concepts / errands
  Production Note — short production / mix reference
  Other — anything else
If the transcript is empty, gibberish, or pure instrumental noise, use title "${UNTITLED_SKETCH}" and the best-fit category.`

/** For memos at work. They share the shape of the answer, though nobody uses their category. */
export const WORK_SYSTEM = `You name short spoken voice memos recorded during someone's working day: reminders, to-dos, meeting notes, ideas, follow-ups, dictated messages.
Return ONLY a JSON object with exactly two keys:
  "title": a concise title (2–7 words) naming the subject and the action or decision, as a note heading would. Use the names, projects, amounts and dates the speaker says. No quotes fluff, no explanation.
  "category": exactly one of: ${CATEGORIES}. Use "Spoken Idea" for any spoken memo; "Other" only if there are no words.
Examples of good titles: "Send Acme the revised invoice", "Q3 budget: cut travel 10%", "Call Velka about the demo Friday", "Hiring: schedule Tamsel's second interview".
If the transcript is empty or gibberish, use title "${WORK_TITLE_FALLBACK}" and category "Other".`

/** For a lyric that was written down. */
export const LYRIC_TITLE_SYSTEM = `You name a songwriter's lyric or poem.
Return ONLY a JSON object with exactly two keys:
  "title": a concise title (2–7 words). Prefer the hook line, or the phrase the song keeps coming back to. No quotes fluff, no explanation.
  "category": exactly one of: ${CATEGORIES}.
If the text is empty or gibberish, use title "Untitled lyric".`

export const systemPromptFor = (edition: Edition | undefined) => (edition === 'work' ? WORK_SYSTEM : SYSTEM)

/**
 * Because of "satisfies", a new edition without an entry here doesn't compile.
 */
const ASKED = {
  music: {
    task: 'Label this voice memo with 5 to 10 of its own words, and give its category.',
    words: 'Transcript (may be partial / sung / noisy):',
  },
  work: {
    task: 'Propose a short title for this work voice memo.',
    words: 'Transcript (spoken, may be partial / noisy):',
  },
} as const satisfies Record<Edition, object>

/**
 * Text of nothing but white space counts as none, so the label above it is never left with nothing
 * below.
 */
const wordsOrNone = (text: string) => text.trim() || '(empty)'

export function buildUserPrompt(input: TitleInferenceInput) {
  // These defaults replace undefined only. A hint may also be null, which the check for a truthy
  // hint below leaves out, as it does an empty one.
  const { transcript, contentHint, durationSeconds, styleExamples = [], edition = 'music' } = input
  const { task, words } = ASKED[edition]
  // The order matters: the label has to stand right before the transcript. Null marks a line to
  // leave out; an empty string would pass the filter and leave a blank line.
  return [
    task,
    durationSeconds === undefined ? null : `Duration: ${Math.round(durationSeconds)}s`,
    contentHint && edition === 'music' ? `Acoustic hint: ${contentHint}` : null,
    words,
    wordsOrNone(transcript),
    formatTitleStyleExamples(styleExamples),
  ]
    .filter((line) => line !== null)
    .join('\n')
}

export const buildLyricTitlePrompt = (lyric: string) =>
  `Propose a short title for this lyric.\nLyric:\n${wordsOrNone(lyric)}`
