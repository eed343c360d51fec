import { createTitleModelIdleScheduler } from './idleScheduler.ts'
import { inProcessTitleBackend, LOCAL_TITLE_PROVIDER } from './inProcessTitleBackend.ts'
import type { TitleInferenceInput } from './prompts.ts'
import type { LocalTitleBackend, TitleModelRequest } from './titleBackend.ts'
import { localTitleModelStatus } from './titleModelFile.ts'
import { buildLocalLyricTitleRequest, buildLocalTitleRequest } from './titleRequests.ts'

export const TITLE_PROVIDERS = [LOCAL_TITLE_PROVIDER] as const
export type TitleProvider = (typeof TITLE_PROVIDERS)[number]

export class TitleModelMissingError extends Error {
  override name = 'TitleModelMissingError'

  constructor() {
    super('The title model is not downloaded. Download it in Settings › General.')
  }
}

let backend = inProcessTitleBackend
/** Questions that have no answer yet, wherever they wait for it. */
let inFlight = 0

const idle = createTitleModelIdleScheduler({ onIdle: unloadLocalTitleModel, isBusy: () => inFlight > 0 })

/** Where the model runs from now on; null stands for this process. */
export function setLocalTitleBackend(other: LocalTitleBackend | null) {
  backend = other ?? inProcessTitleBackend
}

async function inFlightUntil<Answer>(answer: Promise<Answer>) {
  inFlight++
  try {
    return await answer
  } finally {
    inFlight--
  }
}

export const availableTitleProviders = (): readonly TitleProvider[] =>
  localTitleModelStatus().downloaded ? TITLE_PROVIDERS : []

/** A title for what was said or sung. Whoever asks calls `noteTitleModelActivity` afterwards, also when it failed. */
export async function inferTitleFromTranscript(
  input: TitleInferenceInput,
  { provider = availableTitleProviders()[0] }: { provider?: TitleProvider } = {},
) {
  if (!provider) throw new TitleModelMissingError()
  return inFlightUntil(backend.title(buildLocalTitleRequest(input)))
}

/** A title for a lyric that was written down. As above, the caller tells that the model was used. */
export const inferLyricTitleLocally = (
  lyric: string,
  { signal }: { signal?: AbortSignal | undefined } = {},
) => inFlightUntil(backend.title(buildLocalLyricTitleRequest(lyric), signal))

/** Any other question. It leaves the countdown to the model's release as it is. */
export const askLocalJson = (
  request: TitleModelRequest,
  { signal }: { signal?: AbortSignal | undefined } = {},
) => inFlightUntil(backend.ask(request, signal))

/** Keeps the model in memory for a minute from now. */
export const noteTitleModelActivity = idle.noteActivity
export const titleModelUnloadDeadline = idle.deadline

/** Frees the model's memory once everything asked so far is answered. Then its file may be removed, too. */
export async function unloadLocalTitleModel() {
  idle.cancel()
  await backend.unload()
}

export async function unloadLocalTitleModelIfIdle() {
  if (idle.isIdle() && inFlight === 0) await unloadLocalTitleModel()
}
