import type { Microphone } from './microphone.ts'

/** About 85 ms at 48 kHz. */
const BLOCK_FRAMES = 4096
const FLUSH_WAIT_MS = 500
/** Some headsets take their time. */
const FIRST_SOUND_WAIT_MS = 10_000

/** What the browser has on its audio thread alone. */
interface ProcessorPort {
  port: MessagePort
}
declare const AudioWorkletProcessor: new () => ProcessorPort
declare function registerProcessor(name: string, processor: new (options: never) => ProcessorPort): void

/** Runs on the audio thread, as a text of its own: it knows nothing outside itself. */
function defineProcessor() {
  class TakeCaptureProcessor extends AudioWorkletProcessor {
    readonly channels: number
    readonly frames: number
    filled = 0
    block: Float32Array<ArrayBuffer>[]

    constructor({ processorOptions }: { processorOptions: { channels: number; frames: number } }) {
      super()
      this.channels = processorOptions.channels
      this.frames = processorOptions.frames
      this.block = this.emptyBlock()
      this.port.onmessage = () => {
        this.post()
        this.port.postMessage('flushed')
      }
    }

    emptyBlock() {
      return Array.from({ length: this.channels }, () => new Float32Array(this.frames))
    }

    post() {
      if (!this.filled) return
      const whole = this.filled === this.frames
      const block = whole ? this.block : this.block.map((channel) => channel.slice(0, this.filled))
      if (whole) this.block = this.emptyBlock()
      this.filled = 0
      this.port.postMessage(
        block,
        block.map(({ buffer }) => buffer),
      )
    }

    process([input]: Float32Array[][]) {
      const [first] = input ?? []
      for (let done = 0; first && done < first.length; ) {
        const end = Math.min(first.length, done + this.frames - this.filled)
        for (const [index, channel] of this.block.entries()) {
          channel.set((input?.[index] ?? first).subarray(done, end), this.filled)
        }
        this.filled += end - done
        done = end
        if (this.filled === this.frames) this.post()
      }
      // Also without any input: it may come back.
      return true
    }
  }
  registerProcessor('take-capture', TakeCaptureProcessor)
}

async function loadProcessor({ audioWorklet }: AudioContext) {
  const module = new Blob([`(${defineProcessor})()`], { type: 'text/javascript' })
  const url = URL.createObjectURL(module)
  try {
    await audioWorklet.addModule(url)
  } finally {
    URL.revokeObjectURL(url)
  }
}

/** The samples of each channel, equally many. */
export type SampleBlock = readonly Float32Array<ArrayBuffer>[]

/** Frame by frame, as a sound file has them. */
export function interleave(block: SampleBlock) {
  const [first] = block
  if (!first || block.length === 1) return first ?? new Float32Array()
  const samples = new Float32Array(first.length * block.length)
  for (const [channel, values] of block.entries()) {
    for (const [frame, value] of values.entries()) samples[frame * block.length + channel] = value
  }
  return samples
}

/** Makes ready to take what a microphone hears. Nothing is missed between `start` and `end`. */
export async function prepareCapture(microphone: Microphone, onBlock: (block: SampleBlock) => void) {
  const { context, channels } = microphone
  await loadProcessor(context)
  const node = new AudioWorkletNode(context, 'take-capture', {
    channelCount: channels,
    channelCountMode: 'explicit',
    processorOptions: { channels, frames: BLOCK_FRAMES },
  })
  let onFirstSound = () => {}
  let onFlushed = () => {}
  node.port.onmessage = ({ data }: MessageEvent<SampleBlock | 'flushed'>) => {
    if (data === 'flushed') return onFlushed()
    onFirstSound()
    onBlock(data)
  }
  return {
    /** Resolves once there's sound: a browser may keep it back, or a device never give any. */
    start: () =>
      new Promise<void>((resolve, reject) => {
        onFirstSound = resolve
        setTimeout(() => reject(new Error('The microphone gives no sound.')), FIRST_SOUND_WAIT_MS)
        microphone.hear(node)
      }),
    /** Gives out the last samples and closes the microphone. */
    async end() {
      await new Promise<void>((resolve) => {
        onFlushed = resolve
        node.port.postMessage('flush')
        setTimeout(resolve, FLUSH_WAIT_MS)
      })
      node.port.onmessage = null
      node.disconnect()
      microphone.close()
    },
  }
}
