/*
 * Starts background jobs that save a recording as a video or an audio file, and tells how a job
 * stands. The POST handlers check their request first, then go through answerWithJob, which makes
 * a work folder, lets a callback fill it and start the job, and replies 202 with the job's id. A
 * callback that returns a status and an error, or throws, leaves no job behind, and its folder is
 * discarded. The status path looks a job up by that id.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { logger } from '../../diagnostics/logger.ts'
import { discardFolder, makeTempFolder } from '../../filesystem/tempFolder.ts'
import { readSettings } from '../../settings/settings.ts'
import { shareTempDir } from '../../share/shareTempDir.ts'
import { cutText } from '../../shared/cutText.ts'
import { errorMessage } from '../../shared/errorMessage.ts'
import { startAudioSaveJob, startVideoJob, videoJob } from '../../video/jobs.ts'
import { answerFailures } from '../answerFailures.ts'
import { NO_AUDIO, RECORDING_NOT_FOUND } from '../forRecording.ts'
import { prepareShareAudio } from '../prepareShareAudio.ts'
import { readShareRequest } from '../readShareRequest.ts'
import { sendError, sendJson } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'
import type { ServerState } from '../serverState.ts'
import { titleToShare } from '../titleToShare.ts'

/**
 * The limit applies to a title sent in the query. One that comes from the library isn't cut here.
 */
const MAX_TITLE_CHARS = 300

/** A file is saved, whatever becomes of its title. */
async function savedFileTitle(server: ServerState, recordingId: string, isPart: boolean) {
  // The await has to stay inside the try: a bare returned promise would reject after the block was
  // left, and the fallback title would never be used.
  try {
    return (await titleToShare(server, recordingId, isPart)) ?? 'Untitled'
  } catch (error) {
    logger.warn('save.no_title', { message: errorMessage(error) })
    return 'Untitled'
  }
}

/**
 * A callback can hand back a failed result of prepareShareAudio as it is, since its status and
 * error go straight into the reply.
 */
interface Refusal {
  status: number
  error: string
}

/** Answers with the id of a job that has a folder of its own. When none starts, nothing of the request stays. */
async function answerWithJob(
  { response }: ApiCall,
  prefix: string,
  start: (workFolder: string) => Promise<string | Refusal>,
) {
  const workFolder = makeTempFolder(`${prefix}-${Date.now()}-`, shareTempDir())
  // Stays undefined until a job has started, which is how the finally block tells a refusal or a
  // thrown error from success. Once it is set the folder must stay, because the job was given it
  // to work in.
  let jobId: string | undefined
  try {
    const started = await start(workFolder)
    if (typeof started !== 'string') return sendError(response, started.status, started.error)
    jobId = started
  } finally {
    if (jobId === undefined) discardFolder(workFolder)
  }
  sendJson(response, 202, { jobId })
}

async function saveVideo(call: ApiCall) {
  const { server } = call
  const query = call.url.searchParams
  const asked = await readShareRequest(call, 'video')
  // Returns before answerWithJob is reached, so there is no folder to clear away yet.
  if (!asked) return
  await answerWithJob(call, 'video', async (workFolder) => {
    const audio = await prepareShareAudio(server.library, workFolder, asked)
    if (!audio.ok) return audio
    const isPart = audio.ranged || query.get('part') === '1'
    // A blank title counts as none: '  ' is trimmed to '', and || (unlike ??) then goes on to the
    // title from the library.
    const title =
      cutText(query.get('title')?.trim() ?? '', MAX_TITLE_CHARS) ||
      (await savedFileTitle(server, asked.recordingId, isPart))
    // Only an exact '0' turns this off. When the parameter is absent the hook is passed on.
    const reveal = query.get('reveal') === '0' ? undefined : server.hooks.revealFile
    // Strangers may see a video, so it has the first name only.
    const sender = readSettings().profile?.firstName.trim() || null
    return startVideoJob({ audioPath: audio.path, title, workFolder, reveal }, sender)
  })
}

/** Saves the very file that the recording is. */
async function saveOriginal(call: ApiCall) {
  const { server, response, url } = call
  const recordingId = url.searchParams.get('recordingId')?.trim()
  if (!recordingId) return sendError(response, 400, 'recordingId is required')
  // The recording and its audio are looked up before a job folder exists, so both 404 replies
  // leave nothing on disk.
  const recording = await server.library.findWhole(recordingId)
  if (!recording) return sendError(response, 404, RECORDING_NOT_FOUND)
  const audioPath = await server.library.resolveAudio(recording)
  if (!audioPath) return sendError(response, 404, NO_AUDIO)
  await answerWithJob(call, 'audio', async (workFolder) => {
    const title = await savedFileTitle(server, recordingId, false)
    return startAudioSaveJob(
      { audioPath, title, workFolder, reveal: server.hooks.revealFile },
      { asIs: true },
    )
  })
}

async function saveSent(call: ApiCall) {
  const { server, url } = call
  const asked = await readShareRequest(call, 'audio')
  if (!asked) return
  await answerWithJob(call, 'audio', async (workFolder) => {
    let audioPath = join(workFolder, asked.filename)
    let isPart = url.searchParams.get('part') === '1'
    // With a range the sound is cut from the library's own file, and cut.ranged replaces what the
    // query said about being a part. Without one the sent body is written to the work folder, and
    // only part=1 marks it as a part.
    if (asked.range) {
      const cut = await prepareShareAudio(server.library, workFolder, asked)
      if (!cut.ok) return cut
      audioPath = cut.path
      isPart = cut.ranged
    } else {
      // Encoded once, by the job: it keeps more of the sound than what is sent in messages.
      await writeFile(audioPath, asked.body)
    }
    const title = await savedFileTitle(server, asked.recordingId, isPart)
    // A cut is saved as it stands, while a sent body is left for the job to encode.
    return startAudioSaveJob(
      { audioPath, title, workFolder, reveal: server.hooks.revealFile },
      { asIs: asked.range !== null },
    )
  })
}

const saveAudio = (call: ApiCall) =>
  call.url.searchParams.get('original') === '1' ? saveOriginal(call) : saveSent(call)

function sendJob({ response, url }: ApiCall) {
  const job = videoJob(url.searchParams.get('id') ?? '')
  if (job) sendJson(response, 200, job)
  else sendError(response, 404, 'No such video')
}

/** What is saved to the Downloads folder, made in the background. */
export const saveRoutes: Route[] = [
  { method: 'POST', path: '/api/video', handle: answerFailures(500, saveVideo) },
  { method: 'POST', path: '/api/audio-save', handle: answerFailures(500, saveAudio) },
  { method: 'GET', path: '/api/video/status', handle: sendJob },
]
