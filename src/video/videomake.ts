import { existsSync, statSync } from 'node:fs'
import { dirname } from 'node:path'
import { videomakeBin } from '../runtime/binaries.ts'
import { eachLine } from '../runtime/eachLine.ts'
import { runTool } from '../runtime/runTool.ts'
import { MAX_VIDEO_SECONDS, videoTooLongMessage } from '../shared/videoJob.ts'
import { parseVideomakeLine } from './videomakeLine.ts'

export type OnProgress = (fraction: number) => void

const SAVE_AUDIO_BITRATE = 256_000

/** What the tool ends with when it refuses a long recording. */
const TOO_LONG = 2

export class VideoTooLongError extends Error {
  readonly code = 'too_long'

  constructor(seconds: number) {
    super(videoTooLongMessage(seconds))
    this.name = 'VideoTooLongError'
  }
}

interface Work {
  audioPath: string
  /** In a folder that the caller removes: after a failure part of the file may be there. */
  outputPath: string
  onProgress: OnProgress
}

async function runVideomake({ audioPath, outputPath, onProgress }: Work, options: readonly string[]) {
  const tool = videomakeBin()
  if (!existsSync(tool)) {
    throw new Error(`videomake not found at ${tool}. Run: node scripts/setup/index.js --for start`)
  }
  let tooLongSeconds: number | undefined
  const { code, stderr } = await runTool(tool, [audioPath, outputPath, ...options], {
    // What the tool leaves when it's killed then goes with the rest of the work.
    env: { ...process.env, TMPDIR: dirname(outputPath) },
    endsUnread: true,
    onStdout: eachLine((line) => {
      const event = parseVideomakeLine(line)
      if (event?.kind === 'progress') onProgress(event.fraction)
      if (event?.kind === 'too-long') tooLongSeconds = event.seconds
    }),
  })
  if (code === TOO_LONG && tooLongSeconds !== undefined) throw new VideoTooLongError(tooLongSeconds)
  if (code === 0 && statSync(outputPath, { throwIfNoEntry: false })?.size) return
  throw new Error(stderr.trim().replace(/^Error:\s*/, '') || `videomake failed (${code})`)
}

export interface VideoWords {
  title: string
  /** The first name of whoever sends it, if it's known. */
  sender: string | null
}

/** Makes an .mp4 with the sound's wave, filling in as it plays. */
export const makeVideo = (work: Work, { title, sender }: VideoWords) =>
  runVideomake(work, [
    '--title',
    // No program can be told a text that holds this character.
    title.replaceAll('\0', ' '),
    ...(sender ? ['--sender', sender] : []),
    '--max-seconds',
    String(MAX_VIDEO_SECONDS),
  ])

/** Encodes a whole recording as an .m4a. */
export const encodeForSaving = (work: Work) =>
  runVideomake(work, ['--audio-only', '--bitrate', String(SAVE_AUDIO_BITRATE)])
