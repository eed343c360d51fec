import { SHARE_SAMPLE_RATE } from '#shared/shareBody.ts'
import { recordingPath, request, withStatus } from '../../data/api/requests.ts'
import { buildEffectChain, type EffectChain, normalizingGain } from '../../data/effects/effectChain.ts'
import type { EffectSettings } from '../../data/effects/effectSettings.ts'
import { getReverbPreset } from '../../data/effects/reverbPresets.ts'
import { sleep } from '../../lib/sleep.ts'
import { partOf, type ShareTarget } from './shareTarget.ts'
import type { Excerpt } from './wav.ts'

/** What is rendered, in frames of its recording. */
export interface Sound {
  first: number
  /** Infinite for the end of the recording, wherever that is. */
  end: number
  /** Answers less where the recording ends before. */
  read: (first: number, end: number) => Promise<AudioBuffer>
}

/** The server decodes no more of a recording than is handed on: the window has no room for a long one. */
export function soundOf(target: ShareTarget): Sound {
  const part = partOf(target)
  return {
    first: part ? Math.floor(part.startSeconds * SHARE_SAMPLE_RATE) : 0,
    end: part ? Math.ceil(part.endSeconds * SHARE_SAMPLE_RATE) : Number.POSITIVE_INFINITY,
    read: async (first, end) => {
      const query = new URLSearchParams({ first: String(first), end: String(end) })
      const reply = await request(`${recordingPath(target.recordingId, 'frames')}?${query}`)
      if (!reply.ok) throw new Error(withStatus('Failed to fetch audio', reply))
      const decoder = new OfflineAudioContext(1, 1, SHARE_SAMPLE_RATE)
      return decoder.decodeAudioData(await reply.arrayBuffer())
    },
  }
}

const PIECE_FRAMES = 60 * SHARE_SAMPLE_RATE
/** Longer than any room goes on, and than the compressor remembers. */
const LEAD_FRAMES = 10 * SHARE_SAMPLE_RATE
/** What is left at the end isn't worth a piece of its own. It also tells whether the recording goes on. */
const REST_FRAMES = SHARE_SAMPLE_RATE

interface Piece extends Excerpt {
  isLast: boolean
}

/** One minute after the other, each with the seconds before it that its effects still hear. */
async function* piecesOf({ first, end, read }: Sound): AsyncGenerator<[number, Piece]> {
  for (let at = first, index = 0; ; at += PIECE_FRAMES, index++) {
    const from = Math.max(first, at - LEAD_FRAMES)
    const to = Math.min(end, at + PIECE_FRAMES + REST_FRAMES)
    const file = await read(from, to)
    const isLast = to === end || file.length < to - from
    const lead = at - from
    yield [index, { file, first: lead, frames: isLast ? file.length - lead : PIECE_FRAMES, isLast }]
    if (isLast) return
  }
}

/** Each takes a hundred megabytes while it's worked on. */
const PIECES_AT_ONCE = 2

async function eachPiece<T>(sound: Sound, work: (piece: Piece) => Promise<T>) {
  const pieces = piecesOf(sound)
  const done: T[] = []
  const workThrough = async () => {
    for await (const [index, piece] of pieces) done[index] = await work(piece)
  }
  await Promise.all(Array.from({ length: PIECES_AT_ONCE }, workThrough))
  return done
}

/** What comes out of one place of the effects, and how it dies away. */
async function play(
  { file, first, frames }: Piece,
  settings: EffectSettings,
  tailFrames: number,
  outOf: (chain: EffectChain) => AudioNode,
): Promise<Excerpt> {
  // Building the effects takes its time. The window goes on between them.
  await sleep(0)
  const length = frames + tailFrames
  const context = new OfflineAudioContext(file.numberOfChannels, first + length, SHARE_SAMPLE_RATE)
  const source = new AudioBufferSourceNode(context, { buffer: file })
  const chain = buildEffectChain(source, settings)
  // Effects that are off would be computed all the same, so they're left out.
  if (settings.bypass) {
    source.disconnect()
    source.connect(chain.compressor)
  }
  if (!settings.reverbEnabled) chain.wet.disconnect()
  outOf(chain).connect(context.destination)
  source.start()
  return { file: await context.startRendering(), first, frames: length }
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
 * The sound through its effects, faster than it plays. Each piece is made into something smaller at once. Where the player
 * raises what is quiet moment by moment, here one gain holds from beginning to end.
 */
export async function renderWithEffects<T>(
  sound: Sound,
  settings: EffectSettings,
  make: (piece: Excerpt) => Promise<T>,
) {
  const { normalizeEnabled, reverbEnabled, reverbMix, reverbPresetId } = settings
  let gain = 1
  if (normalizeEnabled) {
    const dry = { ...settings, reverbEnabled: false }
    const peaks = await eachPiece(sound, async (piece) =>
      peakOf(await play(piece, dry, 0, ({ compressor }) => compressor)),
    )
    gain = normalizingGain(Math.max(...peaks))
  }
  const tailSeconds = reverbEnabled && reverbMix > 0 ? getReverbPreset(reverbPresetId).decay : 0
  const tailFrames = Math.ceil(tailSeconds * SHARE_SAMPLE_RATE)
  return eachPiece(sound, async (piece) =>
    make(
      await play(piece, settings, piece.isLast ? tailFrames : 0, ({ normalizer, master }) => {
        normalizer.gain.value = gain
        return master
      }),
    ),
  )
}
