/*
 * Lists, downloads and removes the models the app runs on. A download request is passed to the
 * downloader that fits its id, and progress is streamed to the client as lines until a final
 * event. Several clients can follow one running download; only the request that started it is
 * logged in the setup funnel, and only for speech models. Removal is refused while an analyze run
 * is in progress.
 */
import { existsSync } from 'node:fs'
import { logger } from '../../diagnostics/logger.ts'
import { CLAP_EMBEDDING_MODEL_KEY, downloadEmbeddingModel } from '../../grouping/embeddingModel.ts'
import { whisperCppBin } from '../../runtime/binaries.ts'
import { isDownloadInProgress, type ProgressListener } from '../../runtime/downloadJobs.ts'
import { downloadModel } from '../../runtime/modelDownload.ts'
import { modelErrorCode } from '../../runtime/modelErrorCode.ts'
import { removeModel } from '../../runtime/removeModel.ts'
import type { ModelDownloadEvent, ModelsResponse } from '../../shared/models.ts'
import { countFunnelError, markFunnelStep } from '../../telemetry/setupFunnel.ts'
import { unloadLocalTitleModel } from '../../title/askTitleModel.ts'
import { downloadLocalTitleModel, LOCAL_TITLE_MODEL_ID } from '../../title/titleModelFile.ts'
import { analyzeRunInProgress } from '../analyzeRunRegistry.ts'
import { answerFailures } from '../answerFailures.ts'
import { listApiModels } from '../listApiModels.ts'
import { streamLines } from '../ndjson.ts'
import { sendError, sendJson } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'

/** Any id that isn't another model's is taken for a speech model's, and told as unknown there. */
const isSpeechModel = (id: string) => id !== CLAP_EMBEDDING_MODEL_KEY && id !== LOCAL_TITLE_MODEL_ID

function startOrJoin(id: string, onProgress: ProgressListener) {
  if (isSpeechModel(id)) return downloadModel(id, onProgress)
  if (id === CLAP_EMBEDDING_MODEL_KEY) return downloadEmbeddingModel(onProgress)
  // The title model's progress has downloadedBytes and no id, so it is reshaped to the common
  // form: downloadedBytes 5 becomes receivedBytes 5 with modelId added, and the other fields pass
  // through.
  return downloadLocalTitleModel(({ downloadedBytes, ...progress }) =>
    onProgress({ modelId: id, receivedBytes: downloadedBytes, ...progress }),
  )
}

/** Setup stands or falls with the speech model: it's large, and comes over whatever connection there is. */
async function noteDownload(download: Promise<unknown>) {
  markFunnelStep('model.download_started')
  try {
    await download
    markFunnelStep('model.download_finished')
  } catch (error) {
    // The error ends here because nobody awaits noteDownload. The download handler awaits the same
    // promise itself, and that is how the failure gets to the client.
    markFunnelStep('model.download_failed')
    countFunnelError('model', modelErrorCode(error))
  }
}

/** The download goes on without its client, which can follow it again with `join=1`. */
const download = ({ response, url, params: { id = '' } }: ApiCall) =>
  streamLines<ModelDownloadEvent>(response, 'no-cache', async (send) => {
    // Has to be read before startOrJoin, or a download that this very request began could pass for
    // one already running and go uncounted.
    const running = isDownloadInProgress(id)
    const isJoining = url.searchParams.get('join') === '1'
    // Joining never starts anything: with no download under way the client gets idle and the
    // stream ends.
    if (isJoining && !running) return { type: 'idle', modelId: id }
    const why = url.searchParams.get('why') ?? (isJoining ? 'join' : 'unknown')
    logger.info('models.download_requested', { modelId: id, why, running })
    const model = startOrJoin(id, (progress) => send({ type: 'progress', ...progress }))
    // Those who join a download wait for the same model, which is counted once.
    if (!running && isSpeechModel(id)) noteDownload(model)
    return { type: 'done', model: await model }
  })

export const modelRoutes: Route[] = [
  {
    method: 'GET',
    path: '/api/models',
    handle: ({ response }) => {
      const path = whisperCppBin()
      const body: ModelsResponse = {
        models: listApiModels(),
        whisperCppBin: path,
        whisperCppBinPresent: existsSync(path),
      }
      sendJson(response, 200, body)
    },
  },
  { method: 'POST', path: '/api/models/:id/download', leavesProfile: true, handle: download },
  {
    method: 'DELETE',
    path: '/api/models/:id',
    handle: answerFailures(400, async ({ response, params: { id = '' } }) => {
      // Answered here with 409, because an error thrown in this handler would become a 400.
      if (analyzeRunInProgress()) {
        return sendError(response, 409, 'A run is using the models; wait for it to finish.')
      }
      await removeModel(id, unloadLocalTitleModel)
      sendJson(response, 200, { removed: id })
    }),
  },
]
