import { errorMessage } from '../shared/errorMessage.ts'
import { isRecord } from '../shared/isRecord.ts'
import {
  type LocalJsonReply,
  type LocalTitleResult,
  LocalTitleUnavailableError,
  type TitleModelRequest,
  UNAVAILABLE_REASONS,
} from './titleBackend.ts'

export interface TitleWorkerQuestion {
  type: 'title' | 'ask'
  id: number
  request: TitleModelRequest
}

/** From the app to the title process. */
export type TitleWorkerOrder =
  | TitleWorkerQuestion
  | { type: 'abort'; id: number }
  /** Free the model's memory, then end. */
  | { type: 'unload' }

/** From the title process to the app. */
export type TitleWorkerMessage =
  | { type: 'title' | 'ask'; id: number; result: LocalTitleResult | LocalJsonReply }
  | { type: 'error'; id: number; error: SentError }
  | { type: 'unloaded' }

const MESSAGE_TYPES: readonly unknown[] = [
  'title',
  'ask',
  'error',
  'unloaded',
] satisfies TitleWorkerMessage['type'][]

/** The desktop shell may put messages of its own on the same channel. */
export const isTitleWorkerMessage = (value: unknown): value is TitleWorkerMessage =>
  isRecord(value) && MESSAGE_TYPES.includes(value.type)

/** An error as it crosses to another process, where its class is lost. */
interface SentError {
  name: string
  message: string
  reason?: string
}

export const sentError = (error: unknown): SentError => ({
  name: error instanceof Error ? error.name : 'Error',
  message: errorMessage(error),
  ...(error instanceof LocalTitleUnavailableError && { reason: error.reason }),
})

export function receivedError({ name, message, reason }: SentError) {
  const known = UNAVAILABLE_REASONS.find((one) => one === reason)
  return known ? new LocalTitleUnavailableError(known, message) : Object.assign(new Error(message), { name })
}
