/*
 * Builds what the title model is asked, from a recording's transcript or from a lyric alone. Both
 * requests carry the same answer schema and token limit, and differ in their prompts and in the
 * trimmed text that goes along with them.
 */
import { MEMO_CATEGORIES } from '../shared/categories.ts'
import {
  buildLyricTitlePrompt,
  buildUserPrompt,
  LYRIC_TITLE_SYSTEM,
  systemPromptFor,
  type TitleInferenceInput,
} from './prompts.ts'
import type { AnswerSchema, TitleModelRequest } from './titleBackend.ts'

export const LOCAL_TITLE_JSON_SCHEMA: AnswerSchema = {
  type: 'object',
  properties: { title: { type: 'string' }, category: { enum: MEMO_CATEGORIES } },
  required: ['title', 'category'],
  additionalProperties: false,
}

/**
 * Spread last into both requests, so a change here reaches the two alike and nothing set before it
 * can override it.
 */
const SHARED = { jsonSchema: LOCAL_TITLE_JSON_SCHEMA, maxTokens: 64 }

export const buildLocalTitleRequest = (input: TitleInferenceInput): TitleModelRequest => ({
  systemPrompt: systemPromptFor(input.edition),
  userPrompt: buildUserPrompt(input),
  text: input.transcript.trim(),
  ...SHARED,
})

export const buildLocalLyricTitleRequest = (lyric: string): TitleModelRequest => ({
  systemPrompt: LYRIC_TITLE_SYSTEM,
  userPrompt: buildLyricTitlePrompt(lyric),
  text: lyric.trim(),
  ...SHARED,
})
