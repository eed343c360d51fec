/*
 * Plays generated tones through the real audio element and effect chain, and checks position,
 * loudness and what the player reports. openPlayer takes the library's place: follow passes on a
 * wanted state, and told collects the answers. The audio element and the graph belong to the
 * window and outlast a test, so each player is released when its test ends.
 */
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { recordingAudioUrl } from '../../data/api/library.ts'
import { gainToDb } from '../../data/effects/decibels.ts'
import type { UiRecording } from '../../data/types.ts'
import type { PlaybackState } from '../../state/libraryState.ts'
import { madeUpServer } from '../../testing/madeUpServer.ts'
import { recording } from '../../testing/recordings.ts'
import { toneUrl } from '../../testing/tone.ts'
import { buildAudioGraph } from './audioGraph.ts'
import { AudioPlayer } from './audioPlayer.ts'
import { sharedAudioElement } from './audioRegistry.ts'
import { heldAudio, playbackLength } from './heldAudio.ts'
import { changeEffects } from './liveEffects.ts'
import { loudestSample } from './loudestSample.ts'
import { getPlaybackPosition } from './playbackPosition.ts'

// Keeps the real functions but lets a test replace an answer, here the address of a recording's
// file.
vi.mock('../../data/api/library.ts', { spy: true })

// A browser plays nothing in a page that nobody has touched.
beforeAll(() => userEvent.click(document.documentElement))

/** A window's player, and what it told the library. */
function openPlayer(url: string) {
  // Every recording gets this one address, whatever its id.
  vi.mocked(recordingAudioUrl).mockReturnValue(url)
  const told: boolean[] = []
  const player = new AudioPlayer((isPlaying) => told.push(isPlaying))
  // listen is called at once. What's left for the end is the function it answers, which removes
  // the listeners and lets go of the file.
  onTestFinished(player.listen())
  const follow = (track: UiRecording, known: Partial<PlaybackState> = {}) =>
    player.follow(track, { recordingId: track.id, playing: true, positionSeconds: 0, speed: 1, ...known })
  return { follow, told, stops: () => expect.poll(() => told.at(-1)).toBe(false) }
}

test('it plays from its trim’s start to the trim’s end, and from the start again', async () => {
  const server = madeUpServer([])
  const { follow, stops, told } = openPlayer(toneUrl(3))
  const track = recording('A', { durationSeconds: 3, trimStartSeconds: 1, trimEndSeconds: 1.6 })
  follow(track)
  // Already true before the file has loaded: the wanted position 0 is clamped to the trim, 1 to
  // 1.6.
  expect(getPlaybackPosition()).toBe(1)
  await stops()
  expect([getPlaybackPosition(), sharedAudioElement().paused]).toEqual([1.6, true])
  // Stands for the library's wish to play again. Without it, the next stops() would find the old
  // false and return at once.
  told.push(true)
  follow(track)
  // The position was still 1.6, the trim's end, so starting goes back to 1.
  expect(getPlaybackPosition()).toBe(1)
  await stops()
  // Played twice, reported once.
  expect(server.edits).toEqual([['funnel', { step: 'play.first' }]])
})

test('a recording whose length isn’t known plays to its end', async () => {
  const { follow, stops } = openPlayer(toneUrl(0.75))
  // A length of 0 counts as unknown. The trim then has no end, until the file itself tells its
  // length.
  const track = recording('A', { durationSeconds: 0 })
  follow(track)
  await stops()
  expect(playbackLength(track)).toBe(0.75)
  expect(getPlaybackPosition()).toBeCloseTo(0.75, 1)
})

test('a track that is chosen while another begins goes on playing, until the keyboard’s own key stops it', async () => {
  const { follow, stops, told } = openPlayer(toneUrl(60))
  follow(recording('A'))
  follow(recording('B'))
  await expect.poll(getPlaybackPosition).toBeGreaterThan(0.3)
  // B's file makes the play() begun for A fail. By then B has been started, so the element isn't
  // paused and the failure isn't reported.
  expect(told).not.toContain(false)
  sharedAudioElement().pause()
  await stops()
})

test('a track that is trimmed in Voice Memos plays on, and is what it is now when it next starts', async () => {
  const { follow } = openPlayer(toneUrl(60))
  const track = recording('A')
  follow(track)
  const audio = sharedAudioElement()
  const isFile = (url: string) => expect.poll(() => [audio.src, audio.paused]).toEqual([url, false])
  // The second is the keyboard's own key.
  const starts = [() => follow(track), () => void audio.play().catch(() => {})]
  for (const start of starts) {
    // Read anew in each round, since the second begins with the file the first one ended on.
    const before = audio.src
    const now = toneUrl(50)
    vi.mocked(recordingAudioUrl).mockReturnValue(now)
    // The address is a new one now, but a track that's already playing isn't started again and
    // keeps its file.
    follow(track)
    await isFile(before)
    follow(track, { playing: false })
    start()
    await isFile(now)
  }
})

/** What comes out, in dB. */
function loudness() {
  const output = buildAudioGraph()?.output
  return Math.round(gainToDb(output ? loudestSample(output) : 0))
}

test('a change of the effects is heard while the track plays', async () => {
  const { follow } = openPlayer(toneUrl(60))
  follow(recording('A'))
  await expect.poll(loudness).toBe(-9)
  changeEffects({ masterDb: -20 })
  // The tone's -9 dB and the master's -20 dB add up to -29.
  await expect.poll(loudness).toBe(-29)
  changeEffects({ masterDb: 0, normalizeEnabled: true })
  // With the master back at 0, the normalizer lifts -9 dB by 8.
  await expect.poll(loudness).toBe(-1)
})

test('sound that was put to rest is woken by the keyboard’s own key, with the effects of the track it plays', async () => {
  const { follow } = openPlayer(toneUrl(60))
  follow(recording('C'))
  // Belongs to C, the track selected last. D is later heard at -9 again, not at -29.
  changeEffects({ masterDb: -20 })
  await expect.poll(loudness).toBe(-29)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  follow(recording('D'), { playing: false })
  const stateLater = () => {
    // Each poll skips another ten seconds, because the events that start the rest timer arrive
    // only after follow has returned.
    vi.advanceTimersByTime(10_000)
    return buildAudioGraph()?.context.state
  }
  await expect.poll(stateLater).toBe('suspended')
  await sharedAudioElement().play()
  await expect.poll(loudness).toBe(-9)
})

test('where the effects can’t be built, the track plays without them', async () => {
  onTestFinished(() => void vi.unstubAllGlobals())
  // Puts aside the registry that holds the graph of earlier tests, which buildAudioGraph would
  // otherwise return.
  vi.stubGlobal('__kplAudioRegistry', undefined)
  vi.stubGlobal('ConvolverNode', undefined)
  // Taken before the stub below replaces the global, which still needs the real one.
  const Context = AudioContext
  // As in a page that nobody has touched yet.
  vi.stubGlobal('AudioContext', function rest() {
    const context = new Context()
    void context.suspend()
    return context
  })
  expect(buildAudioGraph()).toBeNull()
  openPlayer(toneUrl(60)).follow(recording('A'))
  // Time moves on although the context is suspended, because the element is tied to it only after
  // the chain has been built.
  await expect.poll(() => sharedAudioElement().currentTime).toBeGreaterThan(0.1)
})

test('a file that can’t be played says so', async () => {
  // Text instead of sound fails to decode, which isn't a network error, so the player doesn't ask
  // for the file again.
  const { follow, stops } = openPlayer(URL.createObjectURL(new Blob(['no sound'])))
  follow(recording('A'))
  await stops()
  expect(heldAudio.get().error).toMatch(/can’t be played/)
})
