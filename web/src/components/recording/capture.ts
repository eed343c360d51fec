import { MAX_TAKE_CHANNELS } from '#shared/takes.ts'
import { sleep } from '../../lib/sleep.ts'

/** About 85 ms at 48 kHz. */
const BLOCK_FRAMES = 4096
const FIRST_SOUND_WAIT_MS = 10_000
/** For moments when the window is busy: what doesn't fit in would be lost. Some inputs give less than 3 ms at a time. */
const PIECES_KEPT = 10_000
const LAST_SOUND_WAIT_MS = 250
/** Ends a recording also where the input's clock is not the window's. */
const LAST_SOUND_MOST_WAITS = 20

/**
 * The browser's own way to a track's sound as the microphone gave it. An audio graph keeps the time of the loudspeakers
 * instead, and fills in or leaves out what doesn't fit that.
 */
declare class MediaStreamTrackProcessor {
  constructor(options: { track: MediaStreamTrack; maxBufferSize: number })
  readonly readable: ReadableStream<AudioData>
}

export interface SoundFormat {
  /** Per channel. */
  sampleRate: number
  channels: number
}

type Samples = Float32Array<ArrayBuffer>

/** Of an interface with many inputs every other one goes to the same side, so that none is missed. */
function mixDown(samples: Samples, channels: number): Samples {
  if (channels <= MAX_TAKE_CHANNELS) return samples
  const mixed = new Float32Array((samples.length / channels) * MAX_TAKE_CHANNELS)
  for (const [at, sample] of samples.entries()) {
    const side = (at % channels) % MAX_TAKE_CHANNELS
    const place = Math.floor(at / channels) * MAX_TAKE_CHANNELS + side
    mixed[place] = (mixed[place] ?? 0) + sample
  }
  return mixed
}

/** Frame by frame, as a sound file has them. */
function samplesOf(sound: AudioData) {
  const samples = new Float32Array(sound.numberOfFrames * sound.numberOfChannels)
  sound.copyTo(samples, { planeIndex: 0, format: 'f32' })
  return mixDown(samples, sound.numberOfChannels)
}

function joined(pieces: readonly Samples[]) {
  const block = new Float32Array(pieces.reduce((length, piece) => length + piece.length, 0))
  let at = 0
  for (const piece of pieces) {
    block.set(piece, at)
    at += piece.length
  }
  return block
}

/**
 * Takes every sample of a track, from the first one on. `format` is known with that; `ended` resolves once there's nothing
 * more, because the input is gone or `end` was called.
 */
export function captureFrom(track: MediaStreamTrack, onBlock: (samples: Samples) => void) {
  const { promise: format, resolve, reject } = Promise.withResolvers<SoundFormat>()
  const giveUp = () => reject(new Error('The microphone gives no sound.'))
  let endAt = Number.POSITIVE_INFINITY
  let heard = 0

  /**
   * Over once nothing more comes: with the track goes what is still on its way to a busy window. After such a time the
   * first wait is over at once, and says nothing.
   */
  async function lastSound() {
    await sleep(LAST_SOUND_WAIT_MS)
    for (let waits = 1; waits < LAST_SOUND_MOST_WAITS; waits++) {
      const before = heard
      await sleep(LAST_SOUND_WAIT_MS)
      if (heard === before) return
    }
  }

  async function read() {
    const { readable } = new MediaStreamTrackProcessor({ track, maxBufferSize: PIECES_KEPT })
    let known: string | null = null
    let pieces: Samples[] = []
    let frames = 0
    const send = () => {
      if (frames) onBlock(joined(pieces))
      pieces = []
      frames = 0
    }
    for await (const sound of readable) {
      heard += 1
      const { sampleRate, numberOfChannels, numberOfFrames } = sound
      const heardUntil = (sound.timestamp + sound.duration) / 1000
      const layout = `${sampleRate} ${numberOfChannels}`
      known ??= layout
      if (layout === known) pieces.push(samplesOf(sound))
      sound.close()
      // In one file, the sound of another input would be too fast or too slow.
      if (layout !== known) break
      resolve({ sampleRate, channels: Math.min(numberOfChannels, MAX_TAKE_CHANNELS) })
      frames += numberOfFrames
      if (frames >= BLOCK_FRAMES) send()
      if (heardUntil >= endAt) break
    }
    send()
  }

  setTimeout(giveUp, FIRST_SOUND_WAIT_MS)
  const ended = read().then(giveUp, giveUp)
  return {
    format,
    ended,
    /** Lets in what was heard until now, and stops the track. */
    async end() {
      endAt = performance.now()
      await Promise.race([ended, lastSound()])
      track.stop()
      // An input that hangs gives its last samples only now.
      await ended
    },
  }
}
