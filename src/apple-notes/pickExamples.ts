import type { JudgedNote } from './lyricJudge.ts'
import { type LyricSignals, lyricSignals } from './lyricSignals.ts'

const EXAMPLES_PER_SIDE = 2

/** What makes two notes alike, each with the difference that counts as a whole one. */
const SCALES = {
  shortLineRatio: 1,
  breakDensity: 3,
  medianWordsPerLine: 10,
  functionWordShare: 1,
  pronounLineShare: 1,
  repeatedLineShare: 1,
  bulletShare: 1,
  longLineShare: 1,
  digitShare: 1,
} satisfies Partial<Record<keyof LyricSignals, number>>

type ComparedSignal = keyof typeof SCALES

const COMPARED = Object.keys(SCALES) as ComparedSignal[]

const signalDistance = (a: Pick<LyricSignals, ComparedSignal>, b: Pick<LyricSignals, ComparedSignal>) =>
  Math.hypot(...COMPARED.map((name) => (a[name] - b[name]) / SCALES[name]))

export interface LyricExample extends JudgedNote {
  signals: LyricSignals
}

/** The user's verdicts on the notes that are most like this one, a few of each kind and the closest first. */
export function pickExamples(text: string, judged: readonly LyricExample[]) {
  const signals = lyricSignals(text)
  const closest = judged
    .map((example) => ({ example, distance: signalDistance(signals, example.signals) }))
    .sort((a, b) => a.distance - b.distance)
    .map(({ example }) => example)
  const ofKind = (kind: JudgedNote['verdict']) =>
    closest.filter(({ verdict }) => verdict === kind).slice(0, EXAMPLES_PER_SIDE)
  const picked = new Set([...ofKind('lyrics'), ...ofKind('not')])
  return closest.filter((example) => picked.has(example))
}
