/*
 * Feeds made-up frames to aggregateContentStyle and checks the style, confidence, description and
 * components that come out. Each case gives a label's share of frames and its mean score, and
 * framesOf turns these into frames that measure back to the same two numbers. The table covers the
 * order of the style rules, and the tests after it cover the choice of components and empty input.
 */
import { describe, expect, it } from 'vitest'
import { aggregateContentStyle, type SoundFrame } from './judgeContentStyle.ts'

/**
 * Shares in the cases must be multiples of 1/20, or rounding would shift them.
 */
const FRAMES = 20

/** Frames in which a label is present in that share of them, and has that score on average over all. */
function framesOf(heard: Record<string, readonly [fraction: number, mean: number]>): SoundFrame[] {
  return Array.from({ length: FRAMES }, (_, index) => ({
    time: index,
    labels: Object.fromEntries(
      Object.entries(heard).map(([label, [fraction, mean]]) => {
        // For [0.8, 0.5], 16 frames score 0.625 and 4 score 0. The present score must reach 0.25,
        // or the frames would not count as present.
        const present = Math.min(1, mean / fraction)
        // A score stops at 1, so the other frames carry the rest: [0.25, 0.3] gives 5 frames of 1
        // and 15 of about 0.067. With a share of 1 there are no others, and the division would be
        // by zero.
        const absent = fraction < 1 ? (mean - present * fraction) / (1 - fraction) : 0
        return [label, index < Math.round(fraction * FRAMES) ? present : absent]
      }),
    ),
  }))
}

describe('aggregateContentStyle', () => {
  // Confidences follow from the formula of the rule that wins: the first case is 0.5 + 0.4 × 0.5 +
  // 0.1 × 0.8 = 0.78.
  it.each([
    {
      what: 'talk with a trace of music is talk',
      heard: { speech: [0.8, 0.5], music: [0.5, 0.2] },
      verdict: ['Spoken', 0.78, 'Spoken voice'],
    },
    {
      what: 'a radio behind a guitar is a guitar',
      heard: { speech: [0.3, 0.1], guitar: [0.9, 0.5], music: [0.6, 0.3] },
      verdict: ['Guitar', 0.7, 'Guitar (background voice detected)'],
    },
    {
      what: 'a radio behind anything else is music',
      heard: { speech: [0.3, 0.1], music: [0.9, 0.5] },
      verdict: ['Instrumental', 0.65, 'Music (background voice detected)'],
    },
    {
      what: 'weak speech with nothing in front of it is speech',
      heard: { speech: [0.3, 0.08], music: [0.1, 0.15] },
      verdict: ['Spoken', 0.562, 'Spoken voice'],
    },
    {
      what: 'a strong voice over a strong guitar is mixed',
      heard: { singing: [0.6, 0.5], electric_guitar: [0.7, 0.6] },
      verdict: ['Mixed', 0.715, 'Mixed: Guitar + Singing vocal'],
    },
    {
      what: 'half sung and half spoken counts as sung',
      heard: { singing: [0.3, 0.3], speech: [0.3, 0.3] },
      verdict: ['Sung', 0.615, 'Singing vocal + Spoken voice'],
    },
    {
      what: 'mostly spoken with some singing is mixed',
      heard: { singing: [0.25, 0.3], speech: [0.6, 0.45] },
      verdict: ['Mixed', 0.5575, 'Mixed: Spoken voice + Singing vocal'],
    },
    {
      what: 'a little singing beside less speech than counts is nothing sure',
      heard: { singing: [0.2, 0.05], speech: [0.2, 0.1] },
      verdict: ['Unknown', 0.15, 'Uncertain acoustic content'],
    },
    {
      what: 'faint labels are nothing',
      heard: { singing: [0.1, 0.05], wind: [1, 0.9] },
      verdict: ['Unknown', 0.15, 'Uncertain acoustic content'],
    },
  ] as const)('$what', ({ heard, verdict: [style, confidence, description] }) => {
    const result = aggregateContentStyle(framesOf(heard))
    expect([result.contentStyle, result.description]).toEqual([style, description])
    expect(result.confidence).toBeCloseTo(confidence, 10)
    // The flag is left out rather than false, and must agree with the description.
    expect(result.evidence.backgroundVoice).toBe(description.includes('background') || undefined)
  })

  it('names one instrument, not its echoes, and a hum rather than singing', () => {
    // Piano passes by its share of frames, but its mean of 0.15 is below 0.4 × 0.8 = 0.32. Music
    // gives way to the named instrument.
    const guitar = framesOf({ guitar: [1, 0.8], music: [1, 0.5], piano: [0.5, 0.15] })
    expect(aggregateContentStyle(guitar).evidence.components).toEqual([
      { id: 'guitar', label: 'Guitar', confidence: expect.closeTo(0.8), frameFraction: 1 },
    ])
    // Singing is twice as loud here and still yields to the hum.
    const hum = framesOf({ humming: [0.5, 0.3], singing: [1, 0.6] })
    expect(aggregateContentStyle(hum).evidence.components.map(({ id }) => id)).toEqual(['humming'])
  })

  it('knows nothing of a recording without frames', () => {
    const none = { singing: 0, speech: 0, music: 0, guitar: 0 }
    expect(aggregateContentStyle([])).toEqual({
      contentStyle: 'Unknown',
      confidence: 0,
      evidence: { windowCount: 0, fractions: none, meanPeaks: none, components: [] },
      description: 'No acoustic evidence',
    })
  })
})
