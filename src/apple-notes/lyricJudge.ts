/*
 * Turns a note and the user's earlier decisions into one question for the local model, and the
 * JSON it answers into a verdict. The note is cut first, and its hash is taken of that same cut,
 * so a later comparison tells whether the model would read anything new. One map supplies both the
 * kinds that the schema allows and the verdicts they are read as.
 */
import { createHash } from 'node:crypto'
import type { LyricModelVerdict, LyricOverride } from '../shared/appleNote.ts'
import { cutText } from '../shared/cutText.ts'
import { askLocalJson } from '../title/askTitleModel.ts'
import type { AnswerSchema, TitleModelRequest } from '../title/titleBackend.ts'

/**
 * Lines are cut before characters. Changing either limit also changes the hash of the notes it
 * cuts differently, which makes them due to be judged again.
 */
const JUDGE_MAX_LINES = 40
const JUDGE_MAX_CHARS = 2500
const EXAMPLE_MAX_CHARS = 400

/**
 * The quoted kinds must match the keys of VERDICTS word for word, since an answer with any other
 * is read as null.
 */
const LYRIC_JUDGE_SYSTEM = `You classify a short text from someone's notes app. Answer with JSON only.
"song lyrics": verses or a chorus meant to be sung, including drafts and fragments with a refrain.
"poem": verse not meant to be sung.
"notes or prose": meeting notes, to-do lists, plans, messages, journal entries, business or technical writing, recipes, addresses.
"other": anything else.`

const VERDICTS = new Map<unknown, LyricModelVerdict>([
  ['song lyrics', 'lyrics'],
  ['poem', 'poem'],
  ['notes or prose', 'not'],
  ['other', 'not'],
])

const LYRIC_JUDGE_SCHEMA: AnswerSchema = {
  type: 'object',
  properties: { kind: { enum: [...VERDICTS.keys()].map(String) } },
  required: ['kind'],
  additionalProperties: false,
}

/** What the user said of one of their notes. */
export interface JudgedNote {
  text: string
  verdict: LyricOverride
}

/** The part of a note that the model reads. */
const excerptForJudge = (text: string) =>
  cutText(text.split('\n').slice(0, JUDGE_MAX_LINES).join('\n'), JUDGE_MAX_CHARS)

/** Stays the same as long as the model would read the same. */
export const judgedTextHash = (text: string) =>
  createHash('sha256').update(excerptForJudge(text)).digest('hex').slice(0, 16)

export function buildLyricJudgeRequest(text: string, examples: readonly JudgedNote[]): TitleModelRequest {
  const excerpt = excerptForJudge(text)
  // An example is cut like the note itself and then once more, to 400 characters, so that long
  // ones don't crowd out the note in question.
  const shown = examples.flatMap((example) => [
    '---',
    cutText(excerptForJudge(example.text), EXAMPLE_MAX_CHARS),
    `--- they said: ${example.verdict === 'not' ? 'not lyrics' : 'lyrics'}`,
  ])
  const decided = shown.length
    ? ['This person has already decided about some of their notes:', ...shown, '']
    : []
  return {
    systemPrompt: LYRIC_JUDGE_SYSTEM,
    userPrompt: [...decided, 'Text:', '"""', excerpt, '"""', 'What is it?'].join('\n'),
    text: excerpt,
    jsonSchema: LYRIC_JUDGE_SCHEMA,
    maxTokens: 40,
  }
}

/** Null for an answer that says nothing. */
export function parseLyricJudgeReply(raw: string): LyricModelVerdict | null {
  // A half-finished answer makes JSON.parse throw. The text null parses well, hence the optional
  // access to its kind.
  try {
    const reply: { kind?: unknown } | null = JSON.parse(raw)
    return VERDICTS.get(reply?.kind) ?? null
  } catch {
    return null
  }
}

/** What the model on this Mac takes a note for. */
export async function judgeLyricsLocally(
  text: string,
  examples: readonly JudgedNote[],
  options: { signal?: AbortSignal | undefined } = {},
) {
  const { raw } = await askLocalJson(buildLyricJudgeRequest(text, examples), options)
  return parseLyricJudgeReply(raw)
}
