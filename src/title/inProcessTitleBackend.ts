/*
 * Answers title requests and free questions with a model held in this process. Both go through
 * `answer`, which loads the model on first use and keeps it in `runtime` for the next request,
 * until `unload` releases it. Loading, asking and releasing share one queue.
 */
import { basename } from 'node:path'
import { takeTurns } from '../runtime/takeTurns.ts'
import { type LlamaReply, type LlamaRuntime, loadLlamaRuntime } from './llamaRuntime.ts'
import { parseTitleInferenceResponse } from './reply.ts'
import { type LocalTitleBackend, LocalTitleUnavailableError, type TitleModelRequest } from './titleBackend.ts'
import { LOCAL_TITLE_MODEL_ID, localTitleModelStatus } from './titleModelFile.ts'

export const LOCAL_TITLE_PROVIDER = 'local'

let runtime: LlamaRuntime | null = null

/** Whatever touches the model waits here for its turn, its release included: nobody finds it half gone. */
const inTurn = takeTurns()

function load() {
  const { downloaded, path } = localTitleModelStatus()
  if (downloaded) return loadLlamaRuntime(path)
  throw new LocalTitleUnavailableError(
    'model-missing',
    `The title model isn't downloaded (${basename(path)}).`,
  )
}

const answer = (request: TitleModelRequest, signal?: AbortSignal): Promise<LlamaReply> =>
  inTurn(async () => {
    // A request cancelled while it waited for its turn ends here, before it loads a model for
    // nothing.
    signal?.throwIfAborted()
    // When loading fails, `runtime` stays null and the next request tries again.
    runtime ??= await load()
    return runtime.ask(request, signal)
  })

/** Runs the model in this process, which stands still for seconds while it loads. */
export const inProcessTitleBackend: LocalTitleBackend = {
  async title(request, signal) {
    const { raw, ...usage } = await answer(request, signal)
    return {
      ...parseTitleInferenceResponse(raw),
      provider: LOCAL_TITLE_PROVIDER,
      model: LOCAL_TITLE_MODEL_ID,
      ...usage,
      estimatedCostUsd: 0,
      rawResponse: raw,
    }
  },

  async ask(request, signal) {
    const { raw, latencyMs } = await answer(request, signal)
    return { raw, latencyMs }
  },

  unload: () =>
    inTurn(async () => {
      const loaded = runtime
      // Forgotten before it is released, so that even after a failed release the next request
      // loads a new one.
      runtime = null
      await loaded?.release()
    }),
}
