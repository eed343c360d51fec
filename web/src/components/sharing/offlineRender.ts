import { request, withStatus } from '../../data/api/requests.ts'
import { buildEffectChain, type EffectChain, normalizingGain } from '../../data/effects/effectChain.ts'
import type { EffectSettings } from '../../data/effects/effectSettings.ts'
import { getReverbPreset } from '../../data/effects/reverbPresets.ts'
import { sleep } from '../../lib/sleep.ts'
import { partOf, type ShareTarget } from './shareTarget.ts'
import type { Excerpt } from './wav.ts'

/** Not that of the loudspeaker: a headset for calls has a third of it. */
export const SAMPLE_RATE = 48_000

/** The recording's audio as the server sends it to a player. */
export async function fetchRecordingAudio({ audioPath }: ShareTarget, failed = 'Failed to fetch audio') {
  const reply = await request(audioPath)
  if (!reply.ok) throw new Error(withStatus(failed, reply))
  return reply.blob()
}

/** The sound of what is handed on. It isn't copied out of its file: the window would stand still for a long one. */
export async function decodeTarget(target: ShareTarget): Promise<Excerpt> {
  const audio = await fetchRecordingAudio(target)
  const decoder = new OfflineAudioContext(1, 1, SAMPLE_RATE)
  const file = await decoder.decodeAudioData(await audio.arrayBuffer())
  const part = partOf(target, file.duration)
  if (!part) return { file, first: 0, frames: file.length }
  const first = Math.min(Math.floor(part.startSeconds * SAMPLE_RATE), file.length - 1)
  const end = Math.min(Math.ceil(part.endSeconds * SAMPLE_RATE), file.length)
  return { file, first, frames: Math.max(1, end - first) }
}

const PIECE_FRAMES = 60 * SAMPLE_RATE
/** Longer than any room goes on, and than the compressor remembers. */
const LEAD_FRAMES = 10 * SAMPLE_RATE

/**
 * What comes out of one place of the effects, and how it dies away. Each minute is worked on by a thread of its own, which
 * begins some seconds earlier: by then it's where a single one would be.
 */
function play(
  { file, first, frames }: Excerpt,
  settings: EffectSettings,
  tailFrames: number,
  outOf: (chain: EffectChain) => AudioNode,
): Promise<Excerpt[]> {
  const { numberOfChannels } = file
  const length = frames + tailFrames
  const pieces = Array.from({ length: Math.ceil(length / PIECE_FRAMES) }, async (_, at) => {
    // Building one takes its time. The window goes on between them.
    await sleep(0)
    const from = at * PIECE_FRAMES
    const lead = Math.min(from, LEAD_FRAMES)
    const pieceFrames = Math.min(PIECE_FRAMES, length - from)
    const context = new OfflineAudioContext(numberOfChannels, lead + pieceFrames, SAMPLE_RATE)
    const source = new AudioBufferSourceNode(context, { buffer: file })
    const chain = buildEffectChain(source, settings)
    // What is off would take its time all the same.
    if (settings.bypass) {
      source.disconnect()
      source.connect(chain.compressor)
    }
    if (!settings.reverbEnabled) chain.wet.disconnect()
    outOf(chain).connect(context.destination)
    const skipped = from - lead
    source.start(0, (first + skipped) / SAMPLE_RATE, (frames - skipped) / SAMPLE_RATE)
    return { file: await context.startRendering(), first: lead, frames: pieceFrames }
  })
  return Promise.all(pieces)
}

async function peakOf({ file, first, frames }: Excerpt) {
  await sleep(0)
  let peak = 0
  for (let channel = 0; channel < file.numberOfChannels; channel++) {
    const samples = file.getChannelData(channel)
    // Three times as fast as an iterator.
    for (let at = first; at < first + frames; at++) peak = Math.max(peak, Math.abs(samples[at] ?? 0))
  }
  return peak
}

/**
 * The sound through its effects, faster than it plays. Where the player raises what is quiet moment by moment, here one gain
 * holds from beginning to end.
 */
export async function renderWithEffects(sound: Excerpt, settings: EffectSettings) {
  const { normalizeEnabled, reverbEnabled, reverbMix, reverbPresetId } = settings
  let gain = 1
  if (normalizeEnabled) {
    const dry = await play(sound, { ...settings, reverbEnabled: false }, 0, ({ compressor }) => compressor)
    gain = normalizingGain(Math.max(...(await Promise.all(dry.map(peakOf)))))
  }
  const tailSeconds = reverbEnabled && reverbMix > 0 ? getReverbPreset(reverbPresetId).decay : 0
  return play(sound, settings, Math.ceil(tailSeconds * SAMPLE_RATE), ({ normalizer, master }) => {
    normalizer.gain.value = gain
    return master
  })
}
