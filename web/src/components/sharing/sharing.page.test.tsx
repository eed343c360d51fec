/*
 * Drives sharing in a browser page, partly by calling its functions and partly by clicking through
 * the whole window. The direct calls run against a stubbed fetch that gathers each POST; the
 * clicked ones have a test server whose answers can be refused or held back. Effects and the
 * states of sharing live in stores that outlast a test, so they're put back after each one. The
 * rule behind much of it is that nothing a trim or a clip leaves out may be sent, whatever fails
 * on the way.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { FLAT_EFFECTS } from '../../data/effects/effectSettings.ts'
import { sleep } from '../../lib/sleep.ts'
import { openWindow } from '../../testing/openWindow.tsx'
import { recording, wireRecording } from '../../testing/recordings.ts'
import { stubMicrophone } from '../../testing/stubMicrophone.ts'
import { recordingEffects } from '../player/recordingEffects.ts'
import { makePrivateLink, privateLinkMaking } from './privateLinks.ts'
import { shareState, shareToOther } from './share.ts'
import { type ShareTarget, shareTargetOf } from './shareTarget.ts'
import { dismissVideoSave, startAudioSave, startVideoSave, videoSaveState } from './videoSave.ts'
import { encodeWav, samplesOf } from './wav.ts'

/**
 * Has to be the rate at which soundOf counts its frames, as the frame numbers expected below are
 * worked out with it.
 */
const RATE = 48_000
const SECONDS = 12
const KEPT = { startSeconds: 4, endSeconds: 7 }
/**
 * Far enough from the 0.9 of the rest that a peak tells which part was sent: doubled by 6 dB it's
 * still only about 0.2.
 */
const SOFT = 0.1

/** A tone that is soft where it's kept, and loud where it's cut away. */
function heard() {
  const sound = new AudioBuffer({ length: SECONDS * RATE, numberOfChannels: 1, sampleRate: RATE })
  // The end is exclusive, so the kept part is exactly 3 × 48,000 frames long and has no loud
  // sample at its edge.
  const isKept = (seconds: number) => seconds >= KEPT.startSeconds && seconds < KEPT.endSeconds
  const samples = Float32Array.from(
    { length: sound.length },
    (_, at) => (isKept(at / RATE) ? SOFT : 0.9) * Math.sin(at / 8),
  )
  sound.copyToChannel(samples, 0)
  return sound
}

/**
 * Cuts from first up to but not including end, and encodes the whole file when it's given neither.
 */
const wavOf = async (file: AudioBuffer, first = 0, end = file.length) =>
  encodeWav([await samplesOf({ file, first, frames: end - first })])

/**
 * The same three seconds in two ways: here as the recording's own trim, below as a clip framed on
 * an untrimmed recording. Only isClip tells them apart.
 */
const trimmed = shareTargetOf(
  recording('A', { durationSeconds: SECONDS, trimStartSeconds: 4, trimEndSeconds: 7 }),
)
const clip = shareTargetOf(recording('A', { durationSeconds: SECONDS }), KEPT)

/**
 * Kept from before a test can put a failing one in its place. It's taken off its prototype, so it
 * has to be called on a context.
 */
const decode = OfflineAudioContext.prototype.decodeAudioData
// The stores belong to their modules and not to a test: a failed save, an error or a louder master
// would otherwise still be there in the next one. Only the effects of recording A are put back, so
// a test that sets another's has to do so itself.
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  dismissVideoSave()
  shareState.set(null)
  privateLinkMaking.set(null)
  recordingEffects.set(['A'], FLAT_EFFECTS)
})

interface Sent {
  query: URLSearchParams
  /**
   * Empty when the POST had no body, that is when the server is to make the sound from its own
   * file.
   */
  body: Blob
}

/** A server that keeps what it's sent, and refuses it where a test says so. */
async function keepWhatIsSent({ refuses = false, hasFile = true, file = heard() } = {}) {
  const sent: Sent[] = []
  const audio = await wavOf(file)
  // The order matters: reading sound, status and effects is answered first, so those requests
  // neither count as sent nor get refused. A POST is kept before it's refused, which lets a test
  // see what was tried.
  const answer = vi.fn(async (url: string, { method, body }: RequestInit = {}) => {
    const { pathname, searchParams } = new URL(url, location.href)
    if (pathname.endsWith('/audio'))
      return new Response(hasFile ? audio : null, { status: hasFile ? 200 : 404 })
    if (pathname.endsWith('/frames')) {
      // Answers like the server does, with only the frames asked for, so a window that asks for
      // too much would really get the loud parts.
      const asked = ['first', 'end'].map((name) => Number(searchParams.get(name)))
      return new Response(await wavOf(file, ...asked))
    }
    if (pathname.endsWith('/status')) return Response.json({ state: 'done', filename: 'A.mp4' })
    if (pathname.endsWith('/recording-effects')) return Response.json({ effects: {} })
    if (method === 'POST') sent.push({ query: searchParams, body: (body as Blob | null) ?? new Blob() })
    if (refuses) return Response.json({ error: 'No space left' }, { status: 500 })
    // One answer for all roads: a job for what is saved, a link for the private one. For a share
    // its JSON type alone is what counts, as postShare takes that for the Mac's own sheet and
    // downloads nothing.
    return Response.json({ jobId: '1', link: 'https://l.example/l/1#k', lifetime: 'unlimited', copied: true })
  })
  vi.stubGlobal('fetch', answer)
  return sent
}

/** Which parts of the recording the window has read. */
const framesRead = () =>
  vi.mocked(fetch).mock.calls.flatMap(([url]) => String(url).match(/(?<=\/A\/frames\?).*/) ?? [])

const ROADS: Record<string, (target: ShareTarget) => Promise<void>> = {
  'a video': startVideoSave,
  'saved audio': startAudioSave,
  'a private link': (target) => makePrivateLink(target, 'unlimited'),
  'a share': shareToOther,
}

/**
 * Each breaks one step by replacing a method for every OfflineAudioContext, and “nothing” is the
 * run to compare with. When rendering fails the decoded sound is still at hand; when decoding
 * fails there are no samples at all.
 */
const FAILURES: Record<string, () => void> = {
  nothing: () => {},
  rendering: () => {
    vi.spyOn(OfflineAudioContext.prototype, 'startRendering').mockRejectedValue(new Error('Out of memory'))
  },
  decoding: () => {
    vi.spyOn(OfflineAudioContext.prototype, 'decodeAudioData').mockRejectedValue(new Error('Out of memory'))
  },
}

/**
 * Four roads, three failures and two targets make 24 cases. The word “clip” or “trim” is only
 * there for the test's name.
 */
const cases = Object.keys(ROADS).flatMap((road) =>
  Object.keys(FAILURES).flatMap((failure) =>
    [trimmed, clip].map((target) => [road, failure, target?.isClip ? 'clip' : 'trim', target] as const),
  ),
)

// There are two good outcomes: an empty body with the limits beside it, for the server to cut, or
// a body that holds the three seconds and no more.
test.each(cases)(
  '%s holds nothing of what was cut away when %s fails (%s)',
  async (road, failure, _what, target) => {
    if (!target) throw new Error('It has no sound')
    // Without an effect there would be nothing to render, and the failures would go unnoticed. 6
    // dB is a factor of about 1.995.
    recordingEffects.set(['A'], { ...FLAT_EFFECTS, masterDb: 6 })
    const sent = await keepWhatIsSent()
    FAILURES[failure]?.()
    await ROADS[road]?.(target)
    // Gives back the real audio methods before the result is decoded. The stubbed fetch has to
    // keep its calls through this, since framesRead looks at them below.
    vi.restoreAllMocks()

    expect(sent).toHaveLength(1)
    const [{ query, body } = { query: new URLSearchParams(), body: new Blob() }] = sent
    // Nothing was uploaded, so the part has to be named in the query, or the whole recording would
    // be what is shared.
    if (body.size === 0) {
      expect([query.get('startSeconds'), query.get('endSeconds')]).toEqual(['4', '7'])
      return
    }
    // A body is the part already, counted from its own beginning; limits of 4 and 7 seconds would
    // no longer fit it.
    expect(query.has('startSeconds')).toBe(false)
    // One read, from frame 192,000 to 336,000. A second one or a wider one fails here, even if its
    // samples were dropped before sending.
    expect(framesRead()).toEqual([`first=${4 * RATE}&end=${7 * RATE}`])
    // The context has the rate of the file, as decoding would otherwise resample it and the length
    // might not come out as exactly 3.
    const sound = await decode.call(new OfflineAudioContext(1, 1, RATE), await body.arrayBuffer())
    expect(sound.duration).toBe(3)
    const loudest = sound.getChannelData(0).reduce((peak, sample) => Math.max(peak, sample), 0)
    // Two digits allow for a difference below 0.005: enough for 0.1995 to pass as 0.2, while
    // anything of the 0.9 around the part would stand out. After a failure the level is the
    // untouched one.
    expect(loudest).toBeCloseTo(failure === 'nothing' ? 2 * SOFT : SOFT, 2)
  },
)

test('a part that the server can’t cut is told of, and nothing else is handed over instead', async () => {
  const download = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {})
  recordingEffects.set(['A'], { ...FLAT_EFFECTS, masterDb: 6 })
  await keepWhatIsSent({ refuses: true })
  FAILURES.decoding?.()
  for (const target of [trimmed, clip]) {
    const told: (string | null)[] = []
    // push returns the new length, which is above 0, so this tell always answers that it has shown
    // the message. The leading null in the list is shareToOther clearing the last message.
    if (target) await shareToOther(target, (error) => told.push(error) > 0)
    expect(told).toEqual([
      null,
      "Couldn't render effects — sharing the original instead. (Out of memory)",
      "Couldn't share this part of the track.",
    ])
  }
  // The message was taken by tell, so the store holds no error, and “preparing” is gone too.
  // Without a tell, as in the next call, the store is the only place left for it.
  expect(shareState.get()).toBeNull()
  if (clip) await shareToOther(clip)
  expect(shareState.get()).toEqual({ error: "Couldn't share this part of the track." })
  expect(download).not.toHaveBeenCalled()
})

test('where the share sheet fails, the track is downloaded as it’s heard', async () => {
  recordingEffects.set(['A'], { ...FLAT_EFFECTS, masterDb: 6 })
  const download = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {})
  const sent = await keepWhatIsSent({ refuses: true })
  // The refusal doesn't matter here: the rendered sound is in the window already and holds only
  // the part, so it can be handed over itself. It keeps the name it was to be uploaded with, hence
  // .wav and not .m4a.
  if (trimmed) await shareToOther(trimmed)
  expect(sent).toHaveLength(1)
  expect(download.mock.instances.map((link) => (link as HTMLAnchorElement).download)).toEqual([
    'Night drive.wav',
  ])
})

test('a trimmed track without effects is cut by the server, and nobody is told that it’s a part', async () => {
  const sent = await keepWhatIsSent()
  for (const target of [trimmed, clip]) if (target) await startAudioSave(target)
  const asked = 'filename=Night+drive.m4a&recordingId=A'
  const part = 'startSeconds=4&endSeconds=7'
  // The query is compared as text, so the order of its parameters counts as well. Only the
  // recording's own trim is marked with trim=1; a clip just has its limits.
  expect(sent.map(({ query, body }) => [String(query), body.size])).toEqual([
    [`${asked}&trim=1&${part}`, 0],
    [`${asked}&${part}`, 0],
  ])
})

// Both come to the same amount of sound, as 1 × 2400 and 2 × 1200 are equal. The mono one is
// refused for its length alone; for the other a single second, 48,000 frames, is read to learn
// that it has two channels.
test.each([
  ['40 minutes', 1, 2400, []],
  ['20 minutes in stereo', 2, 1200, ['first=0&end=48000']],
])('with its effects a track of %s is refused unread', async (_, numberOfChannels, durationSeconds, read) => {
  recordingEffects.set(['A'], { ...FLAT_EFFECTS, masterDb: 6 })
  // Two seconds are enough, since the length that is judged comes from the recording's
  // durationSeconds.
  const file = new AudioBuffer({ length: 2 * RATE, numberOfChannels, sampleRate: RATE })
  const sent = await keepWhatIsSent({ file })
  const long = shareTargetOf(recording('A', { durationSeconds }))
  if (long) await startAudioSave(long)
  expect(videoSaveState()).toMatchObject({ state: 'failed', error: /too long to be sent/ })
  expect([sent, framesRead()]).toEqual([[], read])
})

test('a track as it was made is saved as the file it is; one without words for its title has a name too', async () => {
  // What is set, but switched off.
  recordingEffects.set(['A'], { ...FLAT_EFFECTS, reverbMix: 80 })
  const sent = await keepWhatIsSent()
  const whole = shareTargetOf(recording('A', { durationSeconds: SECONDS, title: ' ' }))
  if (whole) await startAudioSave(whole)
  // Nothing is rendered or uploaded, and no filename is sent for the blank title. The name shown
  // afterwards is the one in the answer about the job's status.
  expect(sent.map(({ query, body }) => [String(query), body.size])).toEqual([['original=1&recordingId=A', 0]])
  expect(videoSaveState()).toEqual({ state: 'saved', kind: 'audio', filename: 'A.mp4' })
})

test('a whole track is saved as the file it is, too, when its effects can’t be rendered', async () => {
  recordingEffects.set(['A'], { ...FLAT_EFFECTS, masterDb: 6 })
  const sent = await keepWhatIsSent()
  FAILURES.rendering?.()
  const whole = shareTargetOf(recording('A', { durationSeconds: SECONDS }))
  if (whole) await startAudioSave(whole)
  // Unlike a part, a whole track has nothing to hide, so the server's own file may stand in for
  // the rendering.
  expect(sent.map(({ query, body }) => [String(query), body.size])).toEqual([['original=1&recordingId=A', 0]])
})

test('of a framed clip only what is heard is sent; a failure is told wherever the user is by then', async () => {
  const { server } = await openWindow({}, [
    wireRecording({ trimEndSeconds: 5 }),
    wireRecording({ id: 'B', suggestedTitle: 'Quay' }),
  ])
  // Opens the menu on the selection and clicks through it one name at a time, so a second name is
  // an entry of the submenu that the first one opened.
  const share = async (...names: string[]) => {
    await userEvent.click(page.getByLabelText('Move the snippet selection'), { button: 'right' })
    for (const name of names) await userEvent.click(page.getByRole('menuitem', { name }))
  }
  await userEvent.click(page.getByText('Night drive').first())
  await userEvent.click(page.getByLabelText('Select a snippet'))
  await expect.element(page.getByText('0:00–0:10')).toBeInTheDocument()
  await share('Share private link', 'One listen')
  // The selection is ten seconds long, but the trim ends the track at 5, so the clip is only what
  // both have in common.
  await expect.element(page.getByText('Night drive, 0:00–0:05 (5 s)')).toBeInTheDocument()
  await userEvent.click(page.getByRole('button', { name: 'Close' }))
  // Nor does it come back with a track that is cut out, which may be shared later.
  const asked = vi.spyOn(window, 'fetch')
  await userEvent.click(page.getByRole('button', { name: 'Create track from clip' }))
  await expect
    .poll(() => asked.mock.calls.map(([url]) => String(url)))
    .toContainEqual(expect.stringContaining('/snippet?startSeconds=0&endSeconds=5'))

  const error = "Couldn't share this part of the track."
  server.refuseNext('share')
  await share('Share to Other…')
  await expect.element(page.getByText(error)).toBeInTheDocument()
  server.replies['POST share'] = new Response(null, { status: 500 })
  // Holding the answer back makes the time in between visible: the new attempt has to clear the
  // old error at once, and there's time to go to another track before this one fails.
  const answer = server.holdNext('share')
  await share('Share to Other…')
  await expect.element(page.getByText('Preparing “Night drive” to be shared…')).toBeInTheDocument()
  expect(page.getByText(error).query()).toBeNull()
  await userEvent.click(page.getByText('Quay').first())
  answer()
  await expect.element(page.getByText(error)).toBeInTheDocument()
})

test('what counts for a video is the length that is heard', async () => {
  const sent = await keepWhatIsSent()
  // 720 seconds are 12:00 and too long for a video; with the trim below, 540 are left and the same
  // recording passes. The first one is refused before anything is sent.
  const long = { durationSeconds: 720, trimStartSeconds: null, trimEndSeconds: null }
  const whole = shareTargetOf(recording('A', long))
  if (whole) await startVideoSave(whole)
  expect([sent.length, videoSaveState()]).toEqual([
    0,
    {
      state: 'failed',
      kind: 'video',
      error:
        'This is 12:00 long. A video can be up to 10 minutes: frame the part you want on the waveform and save the clip as a video.',
    },
  ])
  const part = shareTargetOf(recording('A', { ...long, trimEndSeconds: 540 }))
  if (part) await startVideoSave(part)
  expect(videoSaveState().state).toBe('saved')
})

/**
 * Takes the words of the menu entry, not the key of the lifetime.
 */
async function shareLink(lifetime: string) {
  await userEvent.click(page.getByLabelText('Memo actions'))
  await userEvent.click(page.getByRole('menuitem', { name: 'Share private link' }))
  await userEvent.click(page.getByRole('menuitem', { name: lifetime }))
}

test('the window goes on while a link is made, one at a time; then its dialog shows it', async () => {
  const titled = wireRecording({
    id: 'A',
    suggestedTitle: 'The night we left the porch light burning '.repeat(5),
  })
  const { server } = await openWindow({ profile: { firstName: 'Ada' } }, [titled])
  const link = 'https://listen.example/l/token#key'
  const answer = server.holdNext('share-link')
  await shareLink('Unlimited listens for 24 hours')
  const dialog = page.getByRole('dialog', { name: 'Share private link' })
  await expect.element(dialog.getByRole('status')).toHaveTextContent('Encrypting and uploading…')
  // While the link is being made Escape doesn't close the dialog; once it's there, a single one
  // does.
  await userEvent.keyboard('{Escape}{Escape}')
  await expect.element(dialog).toBeInTheDocument()
  await userEvent.click(page.getByLabelText('Memo actions'))
  const another = page.getByRole('menuitem', { name: 'Share private link' })
  await expect.element(another).toHaveAttribute('aria-disabled', 'true')
  await userEvent.keyboard('{Escape}')
  answer()
  const field = dialog.getByLabelText('Private link')
  await expect.element(field).toHaveValue(link)
  const leftOf = (part: typeof dialog) => part.element().getBoundingClientRect().left
  expect(leftOf(field), 'beside a long title').toBeGreaterThan(leftOf(dialog))
  await userEvent.keyboard('{Escape}')
  await expect.element(dialog).not.toBeInTheDocument()
})

test('a link that comes while somebody types or records takes no letter and no Stop from them', async () => {
  stubMicrophone()
  const { server } = await openWindow()
  const search = page.getByLabelText('Search recordings')
  const link = page.getByLabelText('Private link', { exact: true })
  let answer = server.holdNext('share-link')
  await shareLink('One listen')
  await userEvent.type(search, 'night ')
  answer()
  await expect.element(link).toBeInTheDocument()
  // Typed to whatever has the focus, without clicking the field again: had the dialog taken the
  // focus, “drive” would be missing from the search.
  await userEvent.keyboard('drive')
  await expect.element(search).toHaveValue('night drive')

  await userEvent.click(page.getByRole('button', { name: 'Record a Take' }))
  answer = server.holdNext('share-link')
  await shareLink('One listen')
  // Making another link replaces the finished one in the store, so the old field has to go before
  // the new link can be waited for.
  await expect.element(link).not.toBeInTheDocument()
  answer()
  await expect.element(link).toBeInTheDocument()
  // The dialog is open at this point, and the recording must still be within reach of a click.
  await userEvent.click(page.getByRole('button', { name: 'Stop recording' }))
  await userEvent.click(page.getByRole('button', { name: 'Close' }))
  await expect.element(link).not.toBeInTheDocument()
})

test('a link without an end brings the list of its track’s links, where it’s revoked', async () => {
  const made = { link: '', createdAt: '2026-03-06T20:15:00.000Z', expiresAt: null, status: 'open', log: [] }
  const { server } = await openWindow()
  const list = page.getByText('Private links (')
  const open = async (id: string, ...lifetimes: string[]) => {
    // Each link's lifetime serves as its token too, which keeps the tokens apart.
    const links = lifetimes.map((lifetime) => ({ ...made, lifetime, token: lifetime, listens: 0 }))
    // Set before the click, so that the list is there when choosing the track asks for it.
    server.replies['GET private-links'] = { links }
    await userEvent.click(document.querySelector(`[data-id="${id}"]`) as HTMLElement)
  }
  await open('B', 'once', 'unlimited')
  await userEvent.click(list)
  await userEvent.click(page.getByRole('button', { name: 'Revoke' }).last())
  await userEvent.click(page.getByRole('button', { name: 'Revoke for good' }))
  await expect.element(list).toHaveTextContent('Private links (1)')
  expect(server.edits).toContainEqual(['private-links/revoke', null])
  // This track has only a link for one listen, which isn't enough to bring up the list.
  await open('A', 'once')
  // It would be there by then.
  await sleep(200)
  expect(list.query()).toBeNull()
})

test('for Reddit a video is made, then the page opens on which it’s posted', async () => {
  // Keeps the test from really opening a page. With noopener the browser's own open returns null
  // as well.
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  const { server } = await openWindow()
  await userEvent.click(page.getByLabelText('Memo actions'))
  await userEvent.click(page.getByRole('menuitem', { name: 'Share to Reddit…' }))
  const post = page.getByRole('button', { name: 'Post to Reddit' })
  // A space can't be part of a subreddit's name, so normalizeSubreddit gives null for this;
  // “r/folk” is cut down to “folk”.
  await userEvent.fill(page.getByLabelText('Subreddit'), 'my songs')
  await expect.element(post).toBeDisabled()
  await userEvent.fill(page.getByLabelText('Subreddit'), 'r/folk')
  const answer = server.holdNext('video')
  await userEvent.click(post)
  await expect.element(page.getByText('Making the video… 0%')).toBeInTheDocument()
  // The video is still held back here. Reddit's page may open only once there's a file to post,
  // and just once.
  expect(open).not.toHaveBeenCalled()
  answer()
  await expect.element(page.getByText('Saved to Downloads.', { exact: true })).toBeInTheDocument()
  expect(open.mock.calls).toEqual([
    ['https://www.reddit.com/r/folk/submit?title=This+is+a+new+song+I%27m+working+on', '_blank', 'noopener'],
  ])
  await userEvent.click(page.getByRole('button', { name: 'Done' }))
})
