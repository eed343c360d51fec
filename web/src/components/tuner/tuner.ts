import { readStored, writeStored } from '../../lib/storage.ts'
import { watched } from '../../lib/watched.ts'
import { type MicrophoneNeed, onceMicrophoneThere, openMicrophone } from '../recording/microphone.ts'
import { NoteKeeper } from './noteKeeper.ts'
import { sameTunerReading, type TunerReading, TunerSmoother } from './tunerSmoother.ts'
import { tuningById } from './tunings.ts'

const TUNING_KEY = 'pellucrane.tuner.tuning'

const TUNER_FFT_SIZE = 4096
const TUNER_POLL_MS = 50

export interface TunerState {
  phase: 'closed' | 'starting' | MicrophoneNeed | 'listening'
  reading: TunerReading | null
  /** The id of the chosen one. */
  tuning: string
  /** The string that is being tuned whatever is heard. Null finds the nearest. */
  locked: number | null
}

/** Listens to the microphone and reads a guitar's strings from it. */
export class Tuner {
  readonly state = watched<TunerState>({
    phase: 'closed',
    reading: null,
    tuning: tuningById(readStored(TUNING_KEY)).id,
    locked: null,
  })
  readonly #smoother = new TunerSmoother(tuningById(this.state.get().tuning))
  /** Aborted when another listening, or none, takes the place of the last. */
  #listening = new AbortController()

  /** Ends the tuning when the window is covered or left. Works until the answered function is called. */
  watchPage = () => {
    const hide = () => {
      const { phase } = this.state.get()
      // System Settings, where the microphone is allowed, may cover the window.
      if (document.hidden && (phase === 'starting' || phase === 'listening')) this.close()
    }
    document.addEventListener('visibilitychange', hide)
    window.addEventListener('pagehide', this.close)
    return () => {
      document.removeEventListener('visibilitychange', hide)
      window.removeEventListener('pagehide', this.close)
      this.close()
    }
  }

  listen = async () => {
    const { signal } = this.#begin()
    this.#set({ phase: 'starting', reading: null })
    const opened = await openMicrophone({ channels: 1, signal })
    if (opened === null) return
    if (typeof opened === 'string') {
      signal.addEventListener('abort', onceMicrophoneThere(opened, this.listen))
      this.#set({ phase: opened })
      return
    }
    signal.addEventListener('abort', opened.close)
    const analyser = new AnalyserNode(opened.context, { fftSize: TUNER_FFT_SIZE })
    opened.hear(analyser)
    const samples = new Float32Array(TUNER_FFT_SIZE)
    const notes = new NoteKeeper()
    const timer = setInterval(() => {
      analyser.getFloatTimeDomainData(samples)
      this.#read(notes.hear(samples, opened.context.sampleRate))
    }, TUNER_POLL_MS)
    signal.addEventListener('abort', () => clearInterval(timer))
    this.#set({ phase: 'listening' })
    // The system may have another input now.
    navigator.mediaDevices.addEventListener('devicechange', this.listen, { signal })
    opened.onEnd(this.listen)
  }

  close = () => {
    this.#begin()
    this.#set({ phase: 'closed', reading: null })
  }

  setTuning = (id: string) => {
    writeStored(TUNING_KEY, id)
    this.#choose({ tuning: id, locked: null })
  }

  setLocked = (locked: number | null) => this.#choose({ locked })

  /** Ends whatever listening there is. */
  #begin() {
    this.#listening.abort()
    this.#smoother.reset()
    this.#listening = new AbortController()
    return this.#listening
  }

  #choose(choice: Partial<TunerState>) {
    this.#set(choice)
    const { tuning, locked } = this.state.get()
    this.#smoother.configure(tuningById(tuning), locked)
  }

  #read(frequency: number | null) {
    const reading = this.#smoother.push(frequency, performance.now())
    if (!sameTunerReading(reading, this.state.get().reading)) this.#set({ reading })
  }

  #set(change: Partial<TunerState>) {
    this.state.set({ ...this.state.get(), ...change })
  }
}
