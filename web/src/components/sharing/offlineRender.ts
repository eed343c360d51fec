import { recordingPath, request } from '../../data/api/requests.ts'
import { buildEffectChain, type EffectChain, normalizingGain } from '../../data/effects/effectChain.ts'
import type { EffectSettings } from '../../data/effects/effectSettings.ts'
import { getReverbPreset } from '../../data/effects/reverbPresets.ts'
import { partOf, type ShareTarget } from './shareTarget.ts'

/** Not that of the loudspeaker: a headset for calls has a third of it. */
const SAMPLE_RATE = 48_000

/** The recording's audio as the server sends it to a player. */
export async function fetchRecordingAudio(id: string, failed = 'Failed to fetch audio') {
  const reply = await request(recordingPath(id, 'audio'))
  if (!reply.ok) throw new Error(failed.replace(/\.?$/, ` (${reply.status})$&`))
  return reply.blob()
}

function sliceAudioBuffer(sound: AudioBuffer, startSeconds: number, endSeconds: number) {
  const { sampleRate, numberOfChannels } = sound
  const first = Math.min(Math.floor(startSeconds * sampleRate), sound.length - 1)
  const end = Math.max(first + 1, Math.min(Math.ceil(endSeconds * sampleRate), sound.length))
  const part = new AudioBuffer({ length: end - first, numberOfChannels, sampleRate })
  for (let channel = 0; channel < numberOfChannels; channel++) {
    part.copyToChannel(sound.getChannelData(channel).subarray(first, end), channel)
  }
  return part
}

/** The sound of what is handed on, and nothing of what was cut away. */
export async function decodeTarget(target: ShareTarget) {
  const file = await fetchRecordingAudio(target.recordingId)
  const decoder = new OfflineAudioContext(1, 1, SAMPLE_RATE)
  const sound = await decoder.decodeAudioData(await file.arrayBuffer())
  const part = partOf(target, sound.duration)
  return part ? sliceAudioBuffer(sound, part.startSeconds, part.endSeconds) : sound
}

/** What comes out of one place of the effects, and how it dies away. */
function play(
  sound: AudioBuffer,
  settings: EffectSettings,
  tailFrames: number,
  outOf: (chain: EffectChain) => AudioNode,
) {
  const { numberOfChannels, length, sampleRate } = sound
  const context = new OfflineAudioContext(numberOfChannels, length + tailFrames, sampleRate)
  const source = new AudioBufferSourceNode(context, { buffer: sound })
  outOf(buildEffectChain(source, settings)).connect(context.destination)
  source.start()
  return context.startRendering()
}

function peakOf(sound: AudioBuffer) {
  let peak = 0
  for (let channel = 0; channel < sound.numberOfChannels; channel++) {
    for (const sample of sound.getChannelData(channel)) peak = Math.max(peak, Math.abs(sample))
  }
  return peak
}

/**
 * The sound through its effects, faster than it plays. What is quiet gets one gain from its beginning to its end, where the
 * player follows it moment by moment.
 */
export async function renderWithEffects(sound: AudioBuffer, settings: EffectSettings) {
  const { normalizeEnabled, reverbEnabled, reverbMix, reverbPresetId } = settings
  const gain = normalizeEnabled
    ? normalizingGain(peakOf(await play(sound, settings, 0, ({ compressor }) => compressor)))
    : 1
  const tailSeconds = reverbEnabled && reverbMix > 0 ? getReverbPreset(reverbPresetId).decay : 0
  return play(sound, settings, Math.ceil(tailSeconds * sound.sampleRate), ({ normalizer, master }) => {
    normalizer.gain.value = gain
    return master
  })
}
