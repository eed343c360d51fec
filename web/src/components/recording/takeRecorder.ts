import { errorMessage } from '#shared/errorMessage.ts'
import { isWordsOnlyId } from '#shared/sourceIds.ts'
import { MAX_TAKE_CHANNELS } from '#shared/takes.ts'
import { RefusedError } from '../../data/api/requests.ts'
import {
  beginNewRecording,
  beginTake,
  finishRecording,
  finishTakeOnUnload,
  sendTakeAudio,
  type TakeFormat,
} from '../../data/api/takes.ts'
import { sleep } from '../../lib/sleep.ts'
import { watched } from '../../lib/watched.ts'
import type { LibraryContextValue } from '../../state/libraryStore.ts'
import { captureFrom } from './capture.ts'
import { levelOf, PeakMeter } from './meter.ts'
import { type Microphone, type MicrophoneNeed, onceMicrophoneThere, openMicrophone } from './microphone.ts'
import { takeHoldsMicrophone } from './recordingOwner.ts'
import { type EarlyEnd, endedEarlyText, notBegunText } from './recordingTrouble.ts'
import { TakeUploader } from './takeUploader.ts'
import { takeProcessingSettled, waitForTake } from './waitForTake.ts'

export interface RecorderState {
  phase: 'idle' | 'starting' | MicrophoneNeed | 'recording' | 'saving'
  /** A take of a track, or a recording without one. Null when nothing is recorded. */
  kind: 'take' | 'new' | null
  /** What the last start was for: a track, a words-only track, or null for the blank one. */
  parentId: string | null
  takeNumber: number | null
  /** What went wrong with the last recording, until the next start. */
  trouble: string | null
  /** A take that was just saved, or a new recording, until somebody has shown it. */
  savedTakeId: string | null
  newRecordingId: string | null
}

const IDLE: RecorderState = {
  phase: 'idle',
  kind: null,
  parentId: null,
  takeNumber: null,
  trouble: null,
  savedTakeId: null,
  newRecordingId: null,
}

const SILENCE = { level: 0, elapsedSeconds: 0 }
const METER_INTERVAL_MS = 50
const FINISH_ATTEMPTS = 8
const RETRY_DELAY_MS = 500
const PLACE_ASK_AGAIN_MS = 250

/** The one recording that's under way. */
interface ActiveCapture {
  takeId: string
  uploader: TakeUploader
  bytesPerSecond: number
  /** Resolves once the last samples are with the uploader. */
  endSound: () => Promise<void>
  isStopping: boolean
}

async function begin(parentId: string | null, format: TakeFormat) {
  if (parentId !== null && !isWordsOnlyId(parentId)) return beginTake(parentId, format)
  return { ...(await beginNewRecording(format, parentId)), takeNumber: null }
}

/** Answers get lost; to ask again harms nothing. `gone` is a take that the server had no longer open. */
async function finish(takeId: string): Promise<'saved' | 'gone' | 'failed'> {
  for (let attempt = 1; attempt <= FINISH_ATTEMPTS; attempt++) {
    try {
      return (await finishRecording(takeId)) ? 'saved' : 'gone'
    } catch (error) {
      if (error instanceof RefusedError) break
      await sleep(RETRY_DELAY_MS)
    }
  }
  return 'failed'
}

/** Whether it gets its place in the library: with a family, or with the words of its track. */
const hasPlace = (takeId: string, { kind, parentId }: RecorderState) =>
  waitForTake(
    takeId,
    ({ takeOf, transcript }) =>
      kind === 'take' ? takeOf !== null : parentId === null || transcript !== null,
    PLACE_ASK_AGAIN_MS,
  )

type Library = Pick<LibraryContextValue, 'dispatch' | 'refresh'>

/** Records what the microphone hears, a take of a track or a new recording, and has the server save it. */
export class TakeRecorder {
  readonly state = watched(IDLE)
  /** Apart from the state: it changes many times a second. */
  readonly meter = watched(SILENCE)
  readonly #library: Library
  #active: ActiveCapture | null = null
  #stopWaiting = () => {}

  constructor(library: Library) {
    this.#library = library
  }

  /** A page that goes away has its recording saved, until the answered function is called. */
  listen = () => {
    const leave = () => {
      if (this.#active) finishTakeOnUnload(this.#active.takeId)
    }
    window.addEventListener('pagehide', leave)
    return () => {
      window.removeEventListener('pagehide', leave)
      this.dismiss()
      this.stop()
    }
  }

  /** `parentId` is a track, a words-only track that a recording is made on, or null for a new recording. */
  start = (parentId: string | null) => {
    if (takeHoldsMicrophone(this.state.get().phase)) return
    this.#stopWaiting()
    this.#library.dispatch({ type: 'PAUSE' })
    void this.#start(parentId)
  }

  /** Forgets a start that waits for the microphone. */
  dismiss = () => {
    this.#stopWaiting()
    if (!takeHoldsMicrophone(this.state.get().phase)) this.#set({ phase: 'idle', kind: null })
  }

  /** To be called once the window has shown the new take. */
  forgetSaved = (id: string) => {
    const { savedTakeId, newRecordingId } = this.state.get()
    if (savedTakeId === id) this.#set({ savedTakeId: null })
    if (newRecordingId === id) this.#set({ newRecordingId: null })
  }

  stop = () => void this.#end(null)

  #set(change: Partial<RecorderState>) {
    this.state.set({ ...this.state.get(), ...change })
  }

  async #start(parentId: string | null) {
    const kind = parentId === null || isWordsOnlyId(parentId) ? 'new' : 'take'
    this.#set({ phase: 'starting', kind, parentId, takeNumber: null, trouble: null })
    const opened = await openMicrophone({ channels: MAX_TAKE_CHANNELS })
    if (opened === null) return
    if (typeof opened === 'string') {
      this.#stopWaiting = onceMicrophoneThere(opened, () => void this.#start(parentId))
      this.#set({ phase: opened })
      return
    }
    try {
      await this.#record(opened, parentId)
    } catch (error) {
      opened.close()
      const code = error instanceof RefusedError ? error.code : null
      const isFull = code === 'take_limit'
      const trouble = isFull ? null : notBegunText({ message: errorMessage(error), code })
      this.#set({ phase: 'idle', kind: null, trouble })
      // The record control then says so itself.
      if (isFull) await this.#library.refresh({ force: true })
    }
  }

  async #record(microphone: Microphone, parentId: string | null) {
    const begun = Promise.withResolvers<string>()
    const uploader = new TakeUploader(
      async (offset, body) => sendTakeAudio(await begun.promise, offset, body),
      (end) => void this.#end(end),
    )
    const peak = new PeakMeter()
    // What is sung before the server has begun the take belongs to it, too.
    const sound = captureFrom(microphone.track, (samples) => {
      peak.store(levelOf(samples))
      uploader.push(samples)
    })
    const soundFormat = await sound.format
    const format = { ...soundFormat, inputName: microphone.track.label || null }
    const take = await begin(parentId, format)
    const bytesPerSecond = format.sampleRate * format.channels * Float32Array.BYTES_PER_ELEMENT
    const timer = setInterval(() => {
      const bytes = uploader.confirmedBytes + uploader.unconfirmedBytes
      this.meter.set({ level: peak.read(), elapsedSeconds: bytes / bytesPerSecond })
    }, METER_INTERVAL_MS)
    this.#active = {
      takeId: take.id,
      uploader,
      bytesPerSecond,
      async endSound() {
        clearInterval(timer)
        await sound.end()
        microphone.close()
      },
      isStopping: false,
    }
    this.#set({ phase: 'recording', takeNumber: take.takeNumber })
    begun.resolve(take.id)
    void sound.ended.then(() => this.#end('input'))
  }

  /** `why` is null when the user stops it. */
  async #end(why: EarlyEnd | null) {
    const active = this.#active
    if (!active || active.isStopping) return
    active.isStopping = true
    this.#set({ phase: 'saving' })
    const { takeId, uploader, bytesPerSecond, endSound } = active
    await endSound()
    await uploader.flush()
    const { kind } = this.state.get()
    const savedSeconds = uploader.confirmedBytes / bytesPerSecond
    const finished = finish(takeId)
    const placed = savedSeconds ? hasPlace(takeId, this.state.get()) : Promise.resolve(false)
    // The server answers once it's encoded. Whoever has just sung for an hour records on before that.
    const outcome = await Promise.race([finished, placed.then((isPlaced) => (isPlaced ? 'saved' : finished))])
    const isCutOff = outcome === 'failed' || uploader.unconfirmedBytes > 0
    const earlyEnd = why ?? uploader.end ?? (isCutOff ? 'unsent' : null)
    // It's over for the user when the take is there to be seen.
    if (outcome === 'saved') await this.#library.refresh({ force: true })
    this.#active = null
    this.meter.set(SILENCE)
    this.#set({
      phase: 'idle',
      kind: null,
      trouble: earlyEnd && endedEarlyText(earlyEnd, savedSeconds),
    })
    if (outcome !== 'saved') {
      // A server that was restarted gave no answer, but saves the take all the same.
      if (!(await placed)) return
      await this.#library.refresh({ force: true })
    }
    await this.#follow(takeId, kind)
  }

  /** Shows a take of the library as being processed until that is done. */
  async #follow(takeId: string, kind: RecorderState['kind']) {
    const { dispatch, refresh } = this.#library
    this.#set(kind === 'new' ? { newRecordingId: takeId } : { savedTakeId: takeId })
    dispatch({ type: 'SET_ANALYZING', id: takeId })
    await waitForTake(takeId, takeProcessingSettled)
    // First, since a refresh leaves what is being processed as it is.
    dispatch({ type: 'CLEAR_PROCESSING', id: takeId })
    await refresh({ force: true })
  }
}
