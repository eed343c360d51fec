import type { MemoCategory } from '../shared/categories.ts'

/** A flat object of texts, each free or one of a few. */
export interface AnswerSchema {
  type: 'object'
  properties: Record<string, { type: 'string' } | { enum: readonly string[] }>
  required: readonly string[]
  additionalProperties: false
}

/** One question to the title model. Plain data, since the model may run in a process of its own. */
export interface TitleModelRequest {
  systemPrompt: string
  userPrompt: string
  /** What the question is about, as it stands in `userPrompt`. Its end is left out when the model can't hold it all. */
  text: string
  /** The model can't answer anything else. */
  jsonSchema: AnswerSchema
  maxTokens: number
}

export interface LocalJsonReply {
  raw: string
  latencyMs: number
}

export interface LocalTitleResult {
  title: string
  category: MemoCategory | null
  provider: string
  model: string
  /** Of the answer alone, not of loading the model. */
  latencyMs: number
  inputTokens: number
  outputTokens: number
  estimatedCostUsd: number
  rawResponse: string
}

/** A place where the title model can run. It answers one question after the other. */
export interface LocalTitleBackend {
  title(request: TitleModelRequest, signal?: AbortSignal): Promise<LocalTitleResult>
  ask(request: TitleModelRequest, signal?: AbortSignal): Promise<LocalJsonReply>
  /** Resolves once the model's memory is free. The next question loads it again. */
  unload(): Promise<void>
}

export const UNAVAILABLE_REASONS = [
  'model-missing',
  'runtime-missing',
  'load-failed',
  'worker-failed',
] as const
export type UnavailableReason = (typeof UNAVAILABLE_REASONS)[number]

/** There is no model to ask, which says nothing about the question. */
export class LocalTitleUnavailableError extends Error {
  override name = 'LocalTitleUnavailableError'
  readonly reason: UnavailableReason

  constructor(reason: UnavailableReason, message: string) {
    super(message)
    this.reason = reason
  }
}
