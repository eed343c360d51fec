import { recordingPath, request } from '../../data/api/requests.ts'
import { buildEffectChain, normalizingGain } from '../../data/effects/effectChain.ts'
import type { EffectSettings } from '../../data/effects/effectSettings.ts'
import { getReverbPreset } from '../../data/effects/reverbPresets.ts'
import { partOf, type ShareTarget } from './shareTarget.ts'
import type { Excerpt } from './wav.ts'

/** Not that of the loudspeaker: a headset for calls has a third of it. */
export const SAMPLE_RATE = 48_000

/** The recording's audio as the server sends it to a player. */
export async function fetchRecordingAudio(id: string, failed = 'Failed to fetch audio') {
  const reply = await request(recordingPath(id, 'audio'))
  if (!reply.ok) throw new Error(failed.replace(/\.?$/, ` (${reply.status})$&`))
  return reply.blob()
}

const wholeOf = (file: AudioBuffer): Excerpt => ({ file, first: 0, frames: file.length })

/** The sound of what is handed on. It isn't copied out of its file: the window would stand still for a long one. */
export async function decodeTarget(target: ShareTarget): Promise<Excerpt> {
  const audio = await fetchRecordingAudio(target.recordingId)
  const decoder = new OfflineAudioContext(1, 1, SAMPLE_RATE)
  const file = await decoder.decodeAudioData(await audio.arrayBuffer())
  const part = partOf(target, file.duration)
  if (!part) return wholeOf(file)
  const first = Math.min(Math.floor(part.startSeconds * SAMPLE_RATE), file.length - 1)
  const end = Math.min(Math.ceil(part.endSeconds * SAMPLE_RATE), file.length)
  return { file, first, frames: Math.max(1, end - first) }
}

/** What becomes of a sound on its way through some nodes, and how it dies away. */
async function play(
  { file, first, frames }: Excerpt,
  tailFrames: number,
  through: (source: AudioNode) => AudioNode,
) {
  const { numberOfChannels, sampleRate } = file
  const context = new OfflineAudioContext(numberOfChannels, frames + tailFrames, sampleRate)
  const source = new AudioBufferSourceNode(context, { buffer: file })
  through(source).connect(context.destination)
  source.start(0, first / sampleRate, frames / sampleRate)
  return wholeOf(await context.startRendering())
}

function peakOf({ file, first, frames }: Excerpt) {
  let peak = 0
  for (let channel = 0; channel < file.numberOfChannels; channel++) {
    const samples = file.getChannelData(channel)
    // Three times as fast as an iterator.
    for (let at = first; at < first + frames; at++) peak = Math.max(peak, Math.abs(samples[at] ?? 0))
  }
  return peak
}

/**
 * The sound through its effects, faster than it plays: first what changes its tone, then its room and its loudness. What is
 * off is left out, since it would take its time all the same. Where the player raises what is quiet moment by moment, here
 * one gain holds from beginning to end.
 */
export async function renderWithEffects(sound: Excerpt, settings: EffectSettings) {
  const { bypass, compEnabled, normalizeEnabled, reverbEnabled, reverbMix, reverbPresetId } = settings
  const toned =
    bypass && !compEnabled
      ? sound
      : await play(sound, 0, (source) => buildEffectChain(source, settings).compressor)

  const gain = normalizeEnabled ? normalizingGain(peakOf(toned)) : 1
  const hasRoom = reverbEnabled && reverbMix > 0
  const tailSeconds = hasRoom ? getReverbPreset(reverbPresetId).decay : 0
  return play(toned, Math.ceil(tailSeconds * SAMPLE_RATE), (source) => {
    const { highPass, compressor, predelay, wet, normalizer, master } = buildEffectChain(source, settings)
    source.disconnect(highPass)
    compressor.disconnect()
    source.connect(normalizer)
    if (hasRoom) source.connect(predelay)
    else wet.disconnect()
    normalizer.gain.value = gain
    return master
  })
}
