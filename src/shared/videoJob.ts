import { nearestClock } from './clock.ts'

/** How far a file is that the app makes for the Downloads folder, be it a video or sound alone. */
export type VideoJob =
  | { state: 'running'; progress: number }
  | { state: 'done'; path: string; filename: string }
  | { state: 'failed'; error: string; code?: 'too_long' }

export const MAX_VIDEO_SECONDS = 600

export const videoTooLongMessage = (seconds: number) =>
  `This is ${nearestClock(seconds)} long. A video can be up to ${MAX_VIDEO_SECONDS / 60} minutes: frame the part you want on the waveform and save the clip as a video.`
