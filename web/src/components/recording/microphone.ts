import type { MicrophoneStatus } from '#shared/microphoneStatus.ts'
import { fetchMicrophoneStatus, requestMicrophone } from '../../data/api/microphone.ts'

/** What the user has to see to before the window can listen: a permission, or an input. */
export type MicrophoneNeed = 'needs-microphone' | 'needs-input'

export interface Microphone {
  track: MediaStreamTrack
  /** For whoever only looks at the sound. It isn't what the microphone gave, sample for sample: it keeps another time. */
  readonly context: AudioContext
  /** Has a node of the context get what is heard. Nothing comes out of the loudspeakers for it. */
  hear: (node: AudioNode) => void
  /** Calls when the input goes away by itself, as when it's unplugged; at once if it has gone already. */
  onEnd: (listener: () => void) => void
  close: () => void
}

interface Opening {
  /** As many as the input has, if it can, up to this. */
  channels: number
  /** Once it's aborted nothing is opened any more, and what was opened just then is closed again. */
  signal?: AbortSignal
}

const ASK_AGAIN_MS = 2000

const REFUSED: readonly MicrophoneStatus[] = ['denied', 'restricted']

const isRefusal = (error: unknown) =>
  error instanceof DOMException && ['NotAllowedError', 'SecurityError'].includes(error.name)

/** Where the list can't be read, opening the input tells. */
async function hasAudioInput() {
  try {
    const devices = await navigator.mediaDevices.enumerateDevices()
    return devices.some(({ kind }) => kind === 'audioinput')
  } catch {
    return true
  }
}

/** Off a Mac the browser alone knows. */
async function isAllowed() {
  const status = await fetchMicrophoneStatus()
  if (status !== 'unknown') return status === 'granted'
  try {
    return (await navigator.permissions.query({ name: 'microphone' })).state === 'granted'
  } catch {
    return false
  }
}

/** An input may be faster, but then a low note would take more samples than whoever looks at them has. */
const FASTEST_RATE = 96_000

/** At the input's own rate nothing is converted on the way. */
function contextFor({ sampleRate }: MediaTrackSettings) {
  try {
    return new AudioContext(sampleRate ? { sampleRate: Math.min(sampleRate, FASTEST_RATE) } : {})
  } catch {
    return new AudioContext()
  }
}

function microphoneOf(stream: MediaStream): Microphone {
  const [track] = stream.getAudioTracks()
  if (!track) throw new Error('The input has no sound')
  let context: AudioContext | null = null
  const microphone: Microphone = {
    track,
    get context() {
      context ??= contextFor(track.getSettings())
      return context
    },
    hear(node) {
      const { context } = microphone
      // A node that leads nowhere would get nothing.
      const silence = new GainNode(context, { gain: 0 })
      context.createMediaStreamSource(stream).connect(node).connect(silence).connect(context.destination)
      if (context.state === 'suspended') context.resume().catch(() => {})
    },
    onEnd(listener) {
      if (track.readyState === 'ended') listener()
      else track.addEventListener('ended', listener, { once: true })
    },
    close() {
      track.stop()
      context?.close().catch(() => {})
    },
  }
  return microphone
}

async function findNeed(): Promise<MicrophoneNeed | null> {
  const status = await fetchMicrophoneStatus()
  const isAllowed = status === 'not-determined' ? await requestMicrophone() : !REFUSED.includes(status)
  if (!isAllowed) return 'needs-microphone'
  return (await hasAudioInput()) ? null : 'needs-input'
}

/** Opens the system's own input, with its sound as it is. Null when that is no longer wanted. */
export async function openMicrophone({
  channels,
  signal,
}: Opening): Promise<Microphone | MicrophoneNeed | null> {
  let need = await findNeed()
  if (need || signal?.aborted) return signal?.aborted ? null : need
  let stream: MediaStream | undefined
  try {
    stream = await navigator.mediaDevices.getUserMedia({
      audio: {
        echoCancellation: false,
        noiseSuppression: false,
        autoGainControl: false,
        channelCount: { ideal: channels },
      },
    })
    if (!signal?.aborted) return microphoneOf(stream)
  } catch (error) {
    need = isRefusal(error) ? 'needs-microphone' : 'needs-input'
  }
  for (const track of stream?.getTracks() ?? []) track.stop()
  return signal?.aborted ? null : need
}

/**
 * Calls once what was missing is there, so that the user need not ask again. Looks whenever they come back to the window.
 * The answered function ends it.
 */
export function onceMicrophoneThere(need: MicrophoneNeed, listener: () => void) {
  const isPermission = need === 'needs-microphone'
  const isThere = isPermission ? isAllowed : hasAudioInput
  let isOver = false
  const look = async () => {
    if (!(await isThere()) || isOver) return
    stop()
    listener()
  }
  const stop = () => {
    isOver = true
    clearInterval(timer)
    window.removeEventListener('focus', look)
    navigator.mediaDevices.removeEventListener('devicechange', look)
  }
  const timer = isPermission ? setInterval(look, ASK_AGAIN_MS) : undefined
  window.addEventListener('focus', look)
  if (!isPermission) navigator.mediaDevices.addEventListener('devicechange', look)
  return stop
}
