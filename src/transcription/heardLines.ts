import { type LevelProfile, windowPeakDbfs } from '../audio/levels.ts'
import { segmentAt } from './timedLines.ts'

/** What a speech model heard, in seconds of the file it was given. */
export interface HeardLine {
  text: string
  start: number
  end: number
}

/** How loud the speech band of that file is, and how loud it must be for words. */
export interface SpeechGate {
  levelsDbfs: LevelProfile
  gateDbfs: number
}

/**
 * The lines at their places in the recording, without those heard where there is next to no sound: models make words
 * up there. When the levels could not be measured every line stays.
 */
export const audibleSegments = (lines: readonly HeardLine[], sampleStartSeconds: number, gate?: SpeechGate) =>
  lines
    .filter(
      ({ start, end }) =>
        !gate?.levelsDbfs.length || windowPeakDbfs(gate.levelsDbfs, start, end) >= gate.gateDbfs,
    )
    .map(({ start, text }) => segmentAt(sampleStartSeconds + start, text))
