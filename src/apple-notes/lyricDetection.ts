import type { LyricVerdict } from '../shared/appleNote.ts'
import { CHORD_LINE_RE } from './linePatterns.ts'
import { type LyricSignals, lyricSignals, wordSignals } from './lyricSignals.ts'

export interface LyricAssessment {
  verdict: LyricVerdict
  /** Sorts notes by how much like lyrics they look, 0 to 1. The verdict doesn't follow from it. */
  score: number
  signals: LyricSignals
}

function traitsOf(signals: LyricSignals) {
  const { medianWordsPerLine, functionWordShare, pronounLineShare } = signals
  return {
    /** Lines end where their writer wanted. */
    hasForm: signals.lines >= 4 && signals.shortLineRatio >= 0.8 && signals.breakDensity >= 1.5,
    /** They are sentences, and somebody speaks in them. */
    hasLanguage:
      medianWordsPerLine >= 3 &&
      medianWordsPerLine <= 11 &&
      functionWordShare >= 0.3 &&
      pronounLineShare >= 0.1,
    hasStructure: signals.markerLines > 0 || signals.chordLines > 0 || signals.repeatedLineShare >= 0.15,
    isList: medianWordsPerLine <= 2 || (functionWordShare < 0.2 && pronounLineShare === 0),
    isProse: medianWordsPerLine >= 12 || signals.longLineShare >= 0.5,
    isVetoed:
      signals.lines < 3 ||
      signals.urls > 0 ||
      signals.digitShare > 0.15 ||
      signals.bulletShare >= 0.3 ||
      signals.phoneLineShare >= 0.2 ||
      signals.addressLineShare >= 0.2 ||
      signals.receiptLineShare >= 0.2,
  }
}

type Traits = ReturnType<typeof traitsOf>

function scoreOf({ functionWordShare, pronounLineShare, stanzas }: LyricSignals, traits: Traits) {
  const score =
    0.35 * (traits.hasForm ? 1 : 0.4) +
    0.25 * Math.min(1, functionWordShare / 0.4) +
    0.2 * Math.min(1, pronounLineShare / 0.4) +
    (stanzas >= 2 ? 0.1 : 0) +
    (traits.hasStructure ? 0.1 : 0) -
    (traits.isList ? 0.5 : 0) -
    (traits.isProse ? 0.5 : 0) -
    (traits.isVetoed ? 0.3 : 0)
  return Math.min(1, Math.max(0, score))
}

function verdictOf({ functionWordShare, pronounLineShare }: LyricSignals, traits: Traits): LyricVerdict {
  const { hasForm, hasLanguage, hasStructure, isList, isProse, isVetoed } = traits
  // A link or a price is no matter in what has a chorus.
  if ((isVetoed && !hasStructure) || isList || isProse) return 'not'
  if (hasForm && hasLanguage) return 'lyrics'
  const speaks = functionWordShare >= 0.25 || pronounLineShare >= 0.1
  return (hasForm || hasStructure) && speaks ? 'maybe' : 'not'
}

/** In a chord sheet every other line would look like an entry of a list, so only the words between them count as words. */
function readWords(text: string, signals: LyricSignals): LyricSignals {
  if (signals.chordLines === 0) return signals
  const lines = text.split('\n').map((line) => line.trim())
  return { ...signals, ...wordSignals(lines.filter((line) => line && !CHORD_LINE_RE.test(line))) }
}

/**
 * Does a note's text hold lyrics? Those are written in short lines that are sentences nevertheless. Whoever knows better,
 * the user first, overrules this.
 */
export function assessLyrics(text: string): LyricAssessment {
  const signals = lyricSignals(text)
  const read = readWords(text, signals)
  const traits = traitsOf(read)
  return { verdict: verdictOf(read, traits), score: scoreOf(read, traits), signals }
}
