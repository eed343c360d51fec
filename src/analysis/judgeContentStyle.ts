import type { ContentStyle } from '../shared/contentStyles.ts'
import type { HeardComponent } from '../shared/tags.ts'

/** What `soundclassify` hears in a few seconds of sound. */
export interface SoundFrame {
  /** Seconds from the start of what it listened to. */
  time: number
  /** How sure it is of each, from 0 to 1, under the names that macOS's own classifier gives them. */
  labels: Record<string, number>
}

/**
 * The classifier's labels by family. It hedges between the kinds of one instrument, so a family counts as much as its
 * likeliest label.
 */
export const LABEL_GROUPS = {
  singing: ['singing', 'humming', 'choir_singing', 'yodeling', 'rapping'],
  speech: ['speech'],
  music: ['music'],
  guitar: [
    'guitar',
    'acoustic_guitar',
    'electric_guitar',
    'bass_guitar',
    'steel_guitar_slide_guitar',
    'guitar_strum',
    'guitar_tapping',
    'plucked_string_instrument',
  ],
  keyboard: [
    'keyboard_musical',
    'piano',
    'electric_piano',
    'organ',
    'electronic_organ',
    'hammond_organ',
    'harpsichord',
    'synthesizer',
  ],
  drums: ['drum', 'drum_kit', 'bass_drum', 'snare_drum', 'percussion', 'mallet_percussion'],
} as const

/** A component is heard when either its mean score or its share of frames is high enough. */
const COMPONENTS = [
  { id: 'humming', label: 'Humming vocal', labels: ['humming'], minMean: 0.15, minFraction: 0.15 },
  {
    id: 'singing_vocal',
    label: 'Singing vocal',
    labels: ['singing', 'choir_singing', 'yodeling', 'rapping'],
    minMean: 0.2,
    minFraction: 0.2,
  },
  { id: 'spoken_voice', label: 'Spoken voice', labels: LABEL_GROUPS.speech, minMean: 0.2, minFraction: 0.2 },
  { id: 'guitar', label: 'Guitar', labels: LABEL_GROUPS.guitar, minMean: 0.25, minFraction: 0.2 },
  { id: 'keyboard', label: 'Keyboard', labels: LABEL_GROUPS.keyboard, minMean: 0.25, minFraction: 0.2 },
  { id: 'drums', label: 'Drums', labels: LABEL_GROUPS.drums, minMean: 0.25, minFraction: 0.2 },
  { id: 'music', label: 'Music', labels: LABEL_GROUPS.music, minMean: 0.35, minFraction: 0.25 },
] as const

type ComponentId = (typeof COMPONENTS)[number]['id']

export interface AcousticComponent extends Required<HeardComponent> {
  id: ComponentId
}

/** One number for each family that the style hangs on. */
export type FamilyScores = Record<'singing' | 'speech' | 'music' | 'guitar', number>

/** Kept with a recording's analysis. */
export interface AnalysisEvidence {
  /** Frames, not windows. */
  windowCount: number
  /** The share of frames in which a family was present. */
  fractions: FamilyScores
  meanPeaks: FamilyScores
  /** Loudest first. */
  components: AcousticComponent[]
  backgroundVoice?: true
}

export interface HeardContent {
  contentStyle: ContentStyle
  confidence: number
  evidence: AnalysisEvidence
  description: string
}

/** From this score on, something is present in a frame. */
const SIGNAL_THRESHOLD = 0.25

function measure(frames: readonly SoundFrame[], labels: readonly string[]) {
  let sum = 0
  let present = 0
  let presentSum = 0
  for (const frame of frames) {
    const score = labels.reduce((highest, label) => Math.max(highest, frame.labels[label] ?? 0), 0)
    sum += score
    if (score < SIGNAL_THRESHOLD) continue
    present++
    presentSum += score
  }
  const count = Math.max(1, frames.length)
  const mean = sum / count
  return { mean, fraction: present / count, confidence: present > 0 ? presentSum / present : mean }
}

const NAMED_INSTRUMENTS: readonly ComponentId[] = ['guitar', 'keyboard', 'drums']
/** Next to a named instrument this much louder, another one is only its echo in the classifier. */
const INSTRUMENT_DOMINANCE_RATIO = 0.4

function detectComponents(frames: readonly SoundFrame[]): AcousticComponent[] {
  const heard = COMPONENTS.map((component) => ({
    ...component,
    ...measure(frames, component.labels),
  })).filter(({ mean, fraction, minMean, minFraction }) => mean >= minMean || fraction >= minFraction)
  const isNamed = ({ id }: { id: ComponentId }) => NAMED_INSTRUMENTS.includes(id)
  const loudest = Math.max(0, ...heard.filter(isNamed).map(({ mean }) => mean))
  const real = heard.filter((one) => !isNamed(one) || one.mean >= INSTRUMENT_DOMINANCE_RATIO * loudest)
  const hums = real.some(({ id }) => id === 'humming')
  const namesInstrument = real.some(isNamed)
  return real
    .filter(({ id }) => !(id === 'singing_vocal' && hums) && !(id === 'music' && namesInstrument))
    .sort((one, other) => other.mean - one.mean)
    .map(({ id, label, confidence, fraction }) => ({ id, label, confidence, frameFraction: fraction }))
}

/** What is enough to have a family in the recording at all, by either measure. */
const hasSinging = (fractions: FamilyScores, means: FamilyScores) =>
  fractions.singing >= 0.2 || means.singing >= 0.35
const hasSpeech = (fractions: FamilyScores, means: FamilyScores) =>
  fractions.speech >= 0.25 || means.speech >= 0.4
const hasMusic = (fractions: FamilyScores, means: FamilyScores) =>
  fractions.music >= 0.25 || means.music >= 0.4
const hasGuitar = (fractions: FamilyScores, means: FamilyScores) =>
  fractions.guitar >= 0.2 || means.guitar >= 0.35

/** Speech that is weaker than this beside an instrument is in the background, and the other way round. */
const SPEECH_TO_INSTRUMENT = 0.6

/** A weak speaking voice under a stronger instrument: a radio under a guitar. */
export function isBackgroundSpeech(fractions: FamilyScores, means: FamilyScores) {
  if (hasSinging(fractions, means) || !hasSpeech(fractions, means)) return false
  const instrument = Math.max(means.music, means.guitar)
  return means.speech < 0.3 && instrument > 0 && means.speech < SPEECH_TO_INSTRUMENT * instrument
}

const INSTRUMENT_STRENGTH_FLOOR = 0.4
const TRACE_SINGING = 0.1

/** Talk in which the classifier hears a little music, such as a phone call. Any trace of singing makes it a song. */
export function isIncidentalInstrument(fractions: FamilyScores, means: FamilyScores) {
  if (fractions.singing >= TRACE_SINGING || means.singing >= TRACE_SINGING) return false
  if (!hasSpeech(fractions, means)) return false
  const instrument = Math.max(means.music, means.guitar)
  return instrument < INSTRUMENT_STRENGTH_FLOOR && means.speech >= SPEECH_TO_INSTRUMENT * instrument
}

interface StyleDecision {
  contentStyle: ContentStyle
  confidence: number
  backgroundVoice?: true
  incidentalInstrument?: true
}

/** The first rule that fits wins: the two kinds of bleed stand before the mixed recordings that they look like. */
function decideStyle(fractions: FamilyScores, means: FamilyScores): StyleDecision {
  const sings = hasSinging(fractions, means)
  const speaks = hasSpeech(fractions, means)
  const guitar = hasGuitar(fractions, means)
  const instrument = guitar || hasMusic(fractions, means)
  const voice = sings || speaks
  const asGuitar = { contentStyle: 'Guitar', confidence: 0.5 + 0.4 * means.guitar } as const
  const asInstrumental = { contentStyle: 'Instrumental', confidence: 0.45 + 0.4 * means.music } as const
  const asSpoken = {
    contentStyle: 'Spoken',
    confidence: 0.5 + 0.4 * means.speech + 0.1 * fractions.speech,
  } as const
  const isGuitarForward = guitar && means.guitar >= 0.3

  if (instrument && isBackgroundSpeech(fractions, means)) {
    return { ...(isGuitarForward ? asGuitar : asInstrumental), backgroundVoice: true }
  }
  if (instrument && isIncidentalInstrument(fractions, means)) {
    return { ...asSpoken, incidentalInstrument: true }
  }
  if (voice && instrument) {
    const weaker = (scores: FamilyScores) =>
      Math.min(Math.max(scores.singing, scores.speech), Math.max(scores.music, scores.guitar))
    return { contentStyle: 'Mixed', confidence: 0.45 + 0.35 * weaker(means) + 0.15 * weaker(fractions) }
  }
  if (sings && means.singing >= means.speech) {
    return { contentStyle: 'Sung', confidence: 0.45 + 0.4 * means.singing + 0.15 * fractions.singing }
  }
  if (speaks && !sings) return asSpoken
  if (isGuitarForward) return asGuitar
  if (instrument) return asInstrumental
  if (sings && speaks)
    return { contentStyle: 'Mixed', confidence: 0.4 + 0.35 * Math.max(means.singing, means.speech) }
  return { contentStyle: 'Unknown', confidence: 0.15 }
}

const WITHOUT_COMPONENTS: Record<Exclude<ContentStyle, 'Unknown'>, string> = {
  Sung: 'Sung vocal',
  Spoken: 'Spoken voice',
  Guitar: 'Guitar-forward instrumental',
  Instrumental: 'Instrumental music',
  Mixed: 'Mixed voice and instrumental audio',
}

function describe(style: ContentStyle, components: readonly AcousticComponent[], backgroundVoice: boolean) {
  if (style === 'Unknown') return 'Uncertain acoustic content'
  const summary = components.map(({ label }) => label).join(' + ')
  if (style === 'Mixed' && summary) return `Mixed: ${summary}`
  return (summary || WITHOUT_COMPONENTS[style]) + (backgroundVoice ? ' (background voice detected)' : '')
}

/** What a recording is, from what the classifier heard in each of its frames. */
export function aggregateContentStyle(frames: readonly SoundFrame[]): HeardContent {
  const heard = {
    singing: measure(frames, LABEL_GROUPS.singing),
    speech: measure(frames, LABEL_GROUPS.speech),
    music: measure(frames, LABEL_GROUPS.music),
    guitar: measure(frames, LABEL_GROUPS.guitar),
  }
  const each = (number: 'mean' | 'fraction'): FamilyScores => ({
    singing: heard.singing[number],
    speech: heard.speech[number],
    music: heard.music[number],
    guitar: heard.guitar[number],
  })
  const fractions = each('fraction')
  const meanPeaks = each('mean')
  const evidence = { windowCount: frames.length, fractions, meanPeaks }
  if (frames.length === 0) {
    return {
      contentStyle: 'Unknown',
      confidence: 0,
      evidence: { ...evidence, components: [] },
      description: 'No acoustic evidence',
    }
  }
  const { contentStyle, confidence, backgroundVoice, incidentalInstrument } = decideStyle(
    fractions,
    meanPeaks,
  )
  const bleed = backgroundVoice ? 'spoken_voice' : incidentalInstrument ? 'music' : null
  const components = detectComponents(frames).filter(({ id }) => id !== bleed)
  return {
    contentStyle,
    confidence: Math.min(1, Math.max(0, confidence)),
    evidence: { ...evidence, components, ...(backgroundVoice && { backgroundVoice }) },
    description: describe(contentStyle, components, backgroundVoice === true),
  }
}
