/*
 * Tests private links from end to end: a test server makes them, a test control plane holds them,
 * and helpers open them as a listener would. The sounds are short sine tones made with ffmpeg, so
 * lengths are what tell a whole take from a part. startSharing sets up the server, the control
 * plane and one recording, and has to run before a test makes links with its share and links
 * helpers. Several tests also check that the temporary share folder is empty afterwards, whether
 * the link was made or refused.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { embedTranscript } from '../../../scripts/sample-library/memoFile.ts'
import {
  openServerIndex,
  recordingOf,
  startTestServer,
  type TestServerOptions,
} from '../../../test/apiServer.ts'
import { startTestControlPlane } from '../../../test/controlPlane.ts'
import { startMirror } from '../../../test/mirror.ts'
import { listenToPrivateLink, lookAtPrivateLink } from '../../../test/openPrivateLink.ts'
import { stopClock } from '../../../test/stoppedClock.ts'
import { probeFileFacts } from '../../audio/fileFacts.ts'
import { runFfmpeg } from '../../audio/runFfmpeg.ts'
import { updateUserTitle } from '../../database/titleSuggestions.ts'
import { WORKBENCH_HOME } from '../../filesystem/paths.ts'
import { withTempFolder } from '../../filesystem/tempFolder.ts'
import { writeSettings } from '../../settings/settings.ts'
import { shareTempDir } from '../../share/shareTempDir.ts'
import type { CreatedPrivateLink, PrivateLinkView } from '../../shared/privateShare.ts'
import { readFunnelState } from '../../telemetry/funnelState.ts'

// Keeps the share key inside the tests' own home folder. The function that is returned runs after
// each test and also clears the stubs that tests set themselves, such as the address of the
// control plane.
beforeEach(() => {
  vi.stubEnv('PELLUCRANE_SHARE_KEY_FILE', join(WORKBENCH_HOME, 'share-key'))
  return () => vi.unstubAllEnvs()
})

/**
 * The -y lets a later call replace a file of the same name. One test uses this to put tags into
 * take.m4a after the recording already points at it.
 */
async function makeSound(name: string, seconds: number, ...tags: string[]) {
  mkdirSync(WORKBENCH_HOME, { recursive: true })
  const path = join(WORKBENCH_HOME, name)
  await runFfmpeg(['-y', '-f', 'lavfi', '-i', `sine=d=${seconds}`, ...tags, path])
  return path
}

/**
 * The length is probed from a file, so the bytes are written to a temporary folder first.
 */
const lengthOf = (sound: Buffer) =>
  withTempFolder('pellucrane-heard-', async (folder) => {
    const path = join(folder, 'heard.m4a')
    writeFileSync(path, sound)
    return (await probeFileFacts(path)).durationSeconds
  })

/** A library with one recording of 8 seconds, beside a control plane. */
async function startSharing(options: TestServerOptions = {}) {
  stopClock()
  const { origin } = await startTestControlPlane()
  vi.stubEnv('PELLUCRANE_API_BASE', origin)
  const resolvedBackupPath = await makeSound('take.m4a', 8)
  const recordings = [recordingOf('harbour-take', { durationSeconds: 8, resolvedBackupPath })]
  const server = await startTestServer({ recordings, ...options })
  updateUserTitle(openServerIndex(), 'harbour-take', 'Over the quay 🎸')
  return {
    ...server,
    // Goes through ask rather than send because the body is raw sound, not JSON. Without a body
    // the server has to cut the sound from the recording itself.
    share: async (query: string, body?: Buffer) => {
      const reply = await server.ask(`/api/share-link?${query}`, { method: 'POST', ...(body && { body }) })
      return { status: reply.status, body: (await reply.json()) as CreatedPrivateLink & { copied: boolean } }
    },
    links: async () => {
      const { body } = await server.send('GET', '/api/private-links?recordingId=harbour-take')
      return (body as { links: PrivateLinkView[] }).links
    },
  }
}

/** What the app asks of anyone but itself, as it leaves. */
function watchRequests(own: string) {
  // The spy only records; the requests still go out, so the link is really made.
  const fetch = vi.spyOn(globalThis, 'fetch')
  onTestFinished(() => fetch.mockRestore())
  // Reads the calls when it is invoked, not when it is created, so the moment of the call decides
  // which requests are seen. Requests to the test server itself are left out, as those never leave
  // the app.
  return () =>
    fetch.mock.calls
      .filter(([address]) => !String(address).startsWith(own))
      .map(([address, request]) => Buffer.from(JSON.stringify([address, request])))
}

test('a link plays what was sent, once and only with its key; nobody on the way can read or hear it', async () => {
  const { origin, share } = await startSharing()
  writeSettings({ profile: { firstName: 'Augusta', lastName: 'Kingsley', links: ['augusta.example'] } })
  // Two seconds against the recording's eight, so the length in the header shows which of the two
  // was measured.
  const rendered = readFileSync(await makeSound('rendered.wav', 2))
  const sent = watchRequests(origin)
  const { status, body } = await share(
    'lifetime=once&recordingId=harbour-take&filename=Over%20the%20quay.wav',
    rendered,
  )
  expect({ status, body }).toEqual({
    status: 200,
    body: {
      link: expect.stringMatching(/\/l\/[\w-]{22}#[\w-]{43}$/),
      token: expect.stringMatching(/^[\w-]{22}$/),
      lifetime: 'once',
      expiresAt: expect.any(String),
      copied: false,
    },
  })
  // Taken before the link is opened, so that the requests of the listening helpers don't mix with
  // those of the app.
  const requests = sent()
  expect(readdirSync(shareTempDir())).toEqual([])

  const { link } = body
  expect(await lookAtPrivateLink(link)).toEqual({
    open: true,
    header: {
      title: 'Over the quay 🎸',
      contentType: 'audio/mp4',
      // The length of what is heard, not that of the recording.
      durationSeconds: expect.closeTo(2, 1),
      senderName: 'Augusta Kingsley',
      senderUrl: 'https://augusta.example/',
    },
  })
  // Changes the first character of the key to one that surely differs: A becomes B, and anything
  // else becomes A. The token stays right, so only the key can be the reason for the failure.
  const otherKey = link.replace(/#./, (start) => (start === '#A' ? '#B' : '#A'))
  await expect(lookAtPrivateLink(otherKey)).rejects.toThrow()
  // Looking at the link above didn't use it up; the first listen does, and the second gets a 410.
  const { stored, sound } = await listenToPrivateLink(link)
  expect(await lengthOf(sound)).toBeCloseTo(2, 1)
  expect((await listenToPrivateLink(link)).status).toBe(410)

  // This Mac's key was registered, and the share announced.
  expect(requests).toHaveLength(2)
  const [, key = ''] = link.split('#')
  const texts = ['the quay', 'Augusta', 'Kingsley', 'augusta', 'harbour-take', key]
  // The key is looked for both as text and as raw bytes, and 20 bytes of the sound stand for the
  // recording. Each is searched for in the requests and in what was stored, and the filter leaves
  // only those that contain it, so a failure shows where it leaked.
  const secrets = [...texts, Buffer.from(key, 'base64url'), sound.subarray(100, 120)]
  for (const secret of secrets) {
    expect([...requests, stored].filter((leaving) => leaving.includes(secret))).toEqual([])
  }
})

test('a part is cut from the recording itself, and listed with its listens until it is revoked', async () => {
  const handedOff: string[] = []
  const { send, share, links } = await startSharing({
    copyToClipboard: (text) => handedOff.push(`copied ${text}`),
    async shareHandler(path, text) {
      handedOff.push(`offered ${path} ${text}`)
      // A share sheet that fails mustn't cost the user the link: the reply below is still a
      // success, with copied set to true.
      throw new Error('No window')
    },
  })
  // The end lies far past the recording. Eight seconds cut from 5 leave 3, which is the length
  // expected below, while the list keeps the 600 that was asked for.
  const part = 'recordingId=harbour-take&startSeconds=5&endSeconds=600'
  // These bytes are no sound. The link works only because a request with a range takes its sound
  // from the recording and ignores the body.
  const { body: first } = await share(`lifetime=unlimited&${part}`, Buffer.from('of no use'))
  const { link, token, copied } = first
  expect({ copied, handedOff }).toEqual({
    copied: true,
    handedOff: [`copied ${link}`, `offered null ${link}`],
  })
  expect((await lookAtPrivateLink(link)).header).toMatchObject({
    title: 'Over the quay 🎸 (part)',
    durationSeconds: expect.closeTo(3, 1),
  })
  expect(await lengthOf((await listenToPrivateLink(link)).sound)).toBeCloseTo(3, 1)

  // A link for one listen that has been used up is missing from the list below, which holds only
  // the other two, newest first.
  const { body: spent } = await share(`lifetime=once&${part}`)
  await listenToPrivateLink(spent.link)
  const { body: latest } = await share(`lifetime=24h&${part}`)
  const range = { startSeconds: 5, endSeconds: 600 }
  const made = { createdAt: expect.any(String), range, status: 'open' }
  const listen = { at: expect.any(String), ip: '127.0.0.1' }
  const { link: latestLink, token: latestToken, expiresAt } = latest
  const newest = {
    link: latestLink,
    token: latestToken,
    lifetime: '24h',
    expiresAt,
    ...made,
    listens: 0,
    log: [],
  }
  expect(await links()).toEqual([
    newest,
    { link, token, lifetime: 'unlimited', expiresAt: null, ...made, listens: 1, log: [listen] },
  ])

  const revoke = (which: string) => send('POST', `/api/private-links/revoke?token=${which}`)
  // Revoking makes the link answer 404 and takes it off the list. A second revoke of the same
  // token succeeds too, so a repeated click does no harm.
  expect(await revoke(token)).toEqual({ status: 200, body: { ok: true } })
  expect((await listenToPrivateLink(link)).status).toBe(404)
  expect(await links()).toEqual([newest])
  expect(await revoke(token)).toEqual({ status: 200, body: { ok: true } })
  // One character short of the 22 that a token has, so it is refused by its form, before the
  // control plane is asked.
  expect(await revoke(token.slice(1))).toEqual({ status: 400, body: { error: 'token is required' } })

  // The same range, but marked as a trim: the title loses its '(part)' and the list entry has no
  // range, so the link passes for the whole take.
  const { body: ofTrimmed } = await share(`lifetime=24h&${part}&trim=1`)
  expect((await lookAtPrivateLink(ofTrimmed.link)).header?.title).toBe('Over the quay 🎸')
  expect((await links())[0]).not.toHaveProperty('range')
})

test('a link tells none of the words, names and places that are in the recording’s file', async () => {
  const { share } = await startSharing()
  const told = ['title=Harbour Street 12', 'location=+54.1234-003.2345/', 'date=2026-10-19']
  const tags = told.flatMap((tag) => ['-metadata', tag])
  // Overwrites the file that the recording points at, so the two cases below that cut a part also
  // start from a sound with tags and words in it.
  const memo = await makeSound('take.m4a', 8, ...tags)
  embedTranscript(memo, [{ text: 'lanterns', start: 0, end: 1 }], 0, 'inline')
  const song = await makeSound('song.mp3', 8, ...tags)
  const part = 'startSeconds=1&endSeconds=4'
  // Two sounds sent as whole files in different formats, and two parts cut on the server, so both
  // ways to a link are covered.
  for (const [query, body, seconds] of [
    ['filename=take.m4a', readFileSync(memo), 8],
    ['filename=song.mp3', readFileSync(song), 8],
    [part, undefined, 3],
    [`${part}&trim=1`, undefined, 3],
  ] as const) {
    const { body: made } = await share(`lifetime=24h&recordingId=harbour-take&${query}`, body)
    const { sound } = await listenToPrivateLink(made.link)
    const secrets = ['Street', '54.1234', '2026', 'lanterns', 'tsrp']
    // The query stands on both sides, so a failure names the case as well as the words that got
    // through.
    expect([query, ...secrets.filter((secret) => sound.includes(secret))]).toEqual([query])
    expect(await lengthOf(sound)).toBeCloseTo(seconds, 0)
    expect((await lookAtPrivateLink(made.link)).header?.durationSeconds).toBeCloseTo(seconds, 0)
  }
})

test('while the control plane is away, links are neither made nor forgotten, and the user is told', async () => {
  const { send, share, links } = await startSharing()
  const { body } = await share('lifetime=24h&recordingId=harbour-take&startSeconds=1&endSeconds=3')
  // Swapped only after the first link was made, so there is one to list and revoke while the
  // control plane can't be reached.
  vi.stubEnv('PELLUCRANE_API_BASE', 'http://127.0.0.1:9')
  const error = expect.stringContaining('Check your internet connection')
  expect(await share('lifetime=24h', readFileSync(join(WORKBENCH_HOME, 'take.m4a')))).toEqual({
    status: 502,
    body: { error },
  })
  expect(await send('POST', `/api/private-links/revoke?token=${body.token}`)).toEqual({
    status: 502,
    body: { error },
  })
  // The failed revoke left the link on the list. Its state can't be known now, so listens is null
  // rather than 0, which would claim that nobody had listened.
  expect(await links()).toMatchObject([
    { token: body.token, status: 'unknown', listens: null, log: [], error },
  ])
  expect(readdirSync(shareTempDir())).toEqual([])
  // Just the failed attempt to make a link is counted; the failed revoke adds nothing. The step
  // for a first share stems from the link made earlier.
  expect(readFunnelState()).toMatchObject({
    steps: { 'share.first': expect.any(Number) },
    errors: { share: { link_failed: 1 } },
  })
})

// Each row gets one thing further than the row before: lifetime, body, both ends of the range,
// recording id, recording, and at last its audio file. The id 'tak' shows that the start of an id
// isn't enough to find 'take'.
test.each([
  ['lifetime=forever', 400, 'lifetime must be "once", "24h" or "unlimited"'],
  ['lifetime=once', 400, 'Empty share body'],
  ['lifetime=once&startSeconds=1', 400, 'startSeconds and endSeconds must be given together'],
  ['lifetime=once&startSeconds=1&endSeconds=3', 400, 'recordingId is required to share part of a take'],
  ['lifetime=once&startSeconds=1&endSeconds=3&recordingId=tak', 404, 'Recording not found'],
  ['lifetime=once&startSeconds=1&endSeconds=3&recordingId=silent', 404, 'Audio file missing'],
])('a link for %s is answered with %i', async (query, status, error) => {
  const { send } = await startTestServer({ recordings: [recordingOf('take'), recordingOf('silent')] })
  expect(await send('POST', `/api/share-link?${query}`)).toEqual({ status, body: { error } })
  // Most of these are refused before a temporary folder is needed, so the parent folder may not
  // exist at all.
  expect(existsSync(shareTempDir()) ? readdirSync(shareTempDir()) : []).toEqual([])
})

test('a long take that goes out on a slow line keeps nobody from starting over', async () => {
  const { share, send } = await startSharing({ restorePauseTimeoutMs: 0 })
  let end = () => {}
  // Takes the place of the control plane and holds its answer back until end is called, like an
  // upload that is still under way.
  const { origin, requests } = await startMirror(Buffer.alloc(0), (response) => {
    end = () => response.end()
  })
  vi.stubEnv('PELLUCRANE_API_BASE', origin)
  // Not awaited, since it can't finish before end is called. The poll below waits until the
  // request has arrived, so that starting over really happens in the middle of it.
  const sharing = share('lifetime=once&recordingId=harbour-take&startSeconds=1&endSeconds=3')
  await expect.poll(() => requests.length).toBe(1)
  expect((await send('POST', '/api/profile/start-over')).status).toBe(200)
  end()
  await sharing
})
