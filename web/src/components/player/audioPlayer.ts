import {
  clampPositionToTrim,
  END_STOP_MARGIN_SECONDS,
  resolveTrimWindow,
  SEEK_EPSILON_SECONDS,
  type TrimWindow,
  trimSeekCorrection,
  trimTimeUpdate,
} from '#shared/trimWindow.ts'
import { recordingAudioUrl } from '../../data/api/library.ts'
import { sendFirstPlayback } from '../../data/api/setup.ts'
import type { UiRecording } from '../../data/types.ts'
import type { PlaybackState } from '../../state/libraryState.ts'
import { letSoundRest, wakeSound } from './audioGraph.ts'
import { sharedAudioElement } from './audioRegistry.ts'
import { heldAudio, NO_AUDIO, playbackLength } from './heldAudio.ts'
import { selectEffectsRecording } from './liveEffects.ts'
import { getPlaybackPosition, setPlaybackPosition } from './playbackPosition.ts'

const CANNOT_PLAY = 'This recording can’t be played. Its file may be damaged, or not on this Mac.'

/** By its own address the browser would have the file as it was still at hand. */
const TRIED = '&tried='

/** A time report comes every quarter of a second. This close to the end, the next one would be too late. */
const NEAR_END_SECONDS = 0.5

/** As long as nobody knows where the file ends, only its end stops it. */
function windowOf(recording: UiRecording | null): TrimWindow {
  const length = recording && playbackLength(recording)
  return length
    ? resolveTrimWindow(length, recording.trimStartSeconds, recording.trimEndSeconds)
    : { startSeconds: 0, endSeconds: Number.POSITIVE_INFINITY }
}

function pauseOtherMedia(own: HTMLMediaElement) {
  for (const media of document.querySelectorAll<HTMLMediaElement>('audio, video')) {
    if (media !== own) media.pause()
  }
}

/** Has the window's one audio element do what the library says, and keeps it within the recording's trim. */
export class AudioPlayer {
  readonly #audio = sharedAudioElement()
  /** Says when it began or stopped, whoever made it: the keyboard's own play key and the end of the file do, too. */
  readonly #tell: (isPlaying: boolean) => void
  #recording: UiRecording | null = null
  /** Where the held file was asked for. */
  #url = ''
  #corrected: number | null = null
  #nearEnd: ReturnType<typeof setTimeout> | undefined

  constructor(tell: (isPlaying: boolean) => void) {
    this.#tell = tell
  }

  /** Works until the answered function is called. */
  listen() {
    const audio = this.#audio
    const heard = {
      play: this.#hearPlay,
      pause: this.#hearPause,
      // A track that another one takes the place of stops without a word.
      emptied: letSoundRest,
      timeupdate: this.#hearTime,
      seeked: this.#hearSeeked,
      durationchange: this.#hearLength,
      error: this.#hearError,
    }
    const entries = Object.entries(heard)
    for (const [event, listener] of entries) audio.addEventListener(event, listener)
    return () => {
      for (const [event, listener] of entries) audio.removeEventListener(event, listener)
      this.#release()
    }
  }

  follow(recording: UiRecording | null, { playing, positionSeconds, speed }: PlaybackState) {
    const audio = this.#audio
    this.#recording = recording
    // Another file would begin at the usual speed.
    audio.defaultPlaybackRate = speed
    audio.playbackRate = speed
    const isHeld = heldAudio.get().id === (recording?.id ?? null)
    if (!recording || recording.audioMissing) {
      if (!isHeld) this.#release()
      audio.pause()
      if (playing) this.#tell(false)
      return
    }
    if (!isHeld) this.#hold(recording, positionSeconds)
    if (!playing) audio.pause()
    else if (audio.paused) void this.#start(recording)
  }

  #hold(recording: UiRecording, positionSeconds: number) {
    selectEffectsRecording(recording.id)
    this.#ask(recording)
    this.#moveTo(clampPositionToTrim(positionSeconds, windowOf(recording)))
  }

  #ask(recording: UiRecording, again = '') {
    heldAudio.set({ ...NO_AUDIO, id: recording.id })
    this.#url = recordingAudioUrl(recording)
    this.#audio.src = `${this.#url}${again}`
  }

  #release() {
    this.#audio.removeAttribute('src')
    this.#audio.load()
    heldAudio.set(NO_AUDIO)
    setPlaybackPosition(0)
  }

  /** Voice Memos has written another file since, as when it trims one. */
  #isOutdated(recording: UiRecording) {
    return recordingAudioUrl(recording) !== this.#url
  }

  async #start(recording: UiRecording) {
    const audio = this.#audio
    pauseOtherMedia(audio)
    // The effects of another track may have been opened since.
    selectEffectsRecording(recording.id)
    if (audio.error) this.#ask(recording, `${TRIED}${Date.now()}`)
    else if (this.#isOutdated(recording)) this.#ask(recording)
    const window = windowOf(recording)
    const position = clampPositionToTrim(audio.currentTime || getPlaybackPosition(), window)
    const isOver = audio.ended || position >= window.endSeconds - END_STOP_MARGIN_SECONDS
    this.#moveTo(isOver ? window.startSeconds : position)
    try {
      await audio.play()
      sendFirstPlayback()
    } catch {
      // Also when another recording was chosen meanwhile, which then plays.
      if (audio.paused) this.#tell(false)
    }
  }

  #moveTo(seconds: number) {
    // Before anything is known of the file, that's where it will begin.
    if (Math.abs(this.#audio.currentTime - seconds) > SEEK_EPSILON_SECONDS) this.#audio.currentTime = seconds
    setPlaybackPosition(seconds)
  }

  #hearPlay = () => {
    if (this.#audio.paused) return
    // Begun by the keyboard's own key.
    if (this.#recording && this.#isOutdated(this.#recording)) return void this.#start(this.#recording)
    wakeSound()
    this.#tell(true)
  }

  #hearTime = () => {
    const audio = this.#audio
    const window = windowOf(this.#recording)
    const { stop, seekTo, position } = trimTimeUpdate(audio.currentTime, audio.paused, window)
    if (stop) audio.pause()
    if (seekTo !== null) audio.currentTime = seekTo
    setPlaybackPosition(position)
    if (stop) this.#tell(false)

    clearTimeout(this.#nearEnd)
    const left = (window.endSeconds - position) / audio.playbackRate
    if (audio.paused || left > NEAR_END_SECONDS) return
    this.#nearEnd = setTimeout(this.#hearTime, (left - END_STOP_MARGIN_SECONDS) * 1000)
  }

  #hearSeeked = () => {
    const { currentTime } = this.#audio
    const window = windowOf(this.#recording)
    this.#corrected = trimSeekCorrection(currentTime, window, this.#corrected)
    if (this.#corrected !== null) this.#audio.currentTime = this.#corrected
    setPlaybackPosition(clampPositionToTrim(currentTime, window))
  }

  #hearPause = () => {
    const { ended, paused, currentTime } = this.#audio
    const { endSeconds } = windowOf(this.#recording)
    if (ended) setPlaybackPosition(Number.isFinite(endSeconds) ? endSeconds : currentTime)
    if (!paused) return
    letSoundRest()
    this.#tell(false)
  }

  #hearLength = () => {
    const { duration } = this.#audio
    heldAudio.set({ ...heldAudio.get(), lengthSeconds: Number.isFinite(duration) ? duration : 0 })
  }

  #hearError = () => {
    const { error, src, paused } = this.#audio
    // The server gives no more of a file that another one has taken the place of.
    if (this.#recording && error?.code === MediaError.MEDIA_ERR_NETWORK && !src.includes(TRIED)) {
      if (!paused) void this.#start(this.#recording)
      return
    }
    heldAudio.set({ ...heldAudio.get(), error: CANNOT_PLAY })
    this.#tell(false)
  }
}
