import { randomBytes } from 'node:crypto'
import { basename, join } from 'node:path'
import { shownMessage } from '../filesystem/shownMessage.ts'
import { discardFolder } from '../filesystem/tempFolder.ts'
import type { VideoJob } from '../shared/videoJob.ts'
import { moveToDownloads } from './downloads.ts'
import { writeTrackM4a } from './trackM4a.ts'
import { encodeForSaving, makeVideo, type OnProgress, VideoTooLongError } from './videomake.ts'

/** Kept for as long as the process lives: whoever asks late still gets an answer. */
const jobs = new Map<string, VideoJob>()

export const videoJob = (id: string) => jobs.get(id) ?? null

export interface SaveRequest {
  audioPath: string
  title: string
  /** The job's own from now on: it's removed when the job ends. */
  workFolder: string
  /** Shows the saved file where it lies. */
  reveal?: ((path: string) => void) | undefined
}

function failureOf(error: unknown, failure: string): VideoJob {
  if (error instanceof VideoTooLongError) return { state: 'failed', error: error.message, code: error.code }
  return { state: 'failed', error: `${failure} (${shownMessage(error)})` }
}

/** Makes a file in the work folder and saves it under its title, while the caller goes on with the job's id. */
function startJob(
  { title, workFolder, reveal }: SaveRequest,
  failure: string,
  name: string,
  make: (outputPath: string, onProgress: OnProgress) => Promise<void>,
) {
  const id = randomBytes(8).toString('hex')
  const onProgress = (progress: number) => void jobs.set(id, { state: 'running', progress })
  const work = async () => {
    try {
      const outputPath = join(workFolder, name)
      await make(outputPath, onProgress)
      return await moveToDownloads(outputPath, title)
    } finally {
      discardFolder(workFolder)
    }
  }
  onProgress(0)
  work().then(
    (path) => {
      jobs.set(id, { state: 'done', path, filename: basename(path) })
      try {
        reveal?.(path)
      } catch {
        // It's saved all the same.
      }
    },
    (error) => void jobs.set(id, failureOf(error, failure)),
  )
  return id
}

// The sound may lie in the same folder, but no sound that was sent there has a name with a dot in front.
const VIDEO_NAME = '.video.mp4'
const AUDIO_NAME = '.audio.m4a'

export const startVideoJob = (request: SaveRequest, sender: string | null) =>
  startJob(request, "Couldn't make the video.", VIDEO_NAME, (outputPath, onProgress) =>
    makeVideo({ audioPath: request.audioPath, outputPath, onProgress }, { title: request.title, sender }),
  )

/** `asIs` saves the sound unchanged where an .m4a can hold it; else it's encoded from what the window made. */
export const startAudioSaveJob = (request: SaveRequest, { asIs }: { asIs: boolean }) =>
  startJob(request, "Couldn't save the audio.", AUDIO_NAME, (outputPath, onProgress) =>
    asIs
      ? writeTrackM4a(request.audioPath, outputPath, onProgress)
      : encodeForSaving({ audioPath: request.audioPath, outputPath, onProgress }),
  )
