/*
 * Runs the API functions against a stubbed fetch, to pin down what callers see: the words of each
 * failure, the exact request that goes out, and which library object comes back. The real request
 * and accept code runs in between. The library's remembered list lives in its module and outlasts
 * a test, so the stub is undone after each one but that list isn't.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createSnippet } from './clips.ts'
import { NewerWordsError, saveRecordingLabels, saveRecordingTitle, saveTranscript } from './edits.ts'
import { confirmSongGroup } from './groups.ts'
import { fetchRecordings, recordingAudioUrl, saveRecordingStates } from './library.ts'
import { fetchSettings, saveSettings } from './settings.ts'
import { fetchEdition, requestLibraryAccess } from './startup.ts'
import { createWordsOnlyTrack } from './takes.ts'

afterEach(() => void vi.unstubAllGlobals())

/**
 * Makes a new Response for each call, as a body can be read only once and some tests ask
 * repeatedly.
 */
function answering(body: string, status = 200) {
  const ask = vi.fn(async (_url: string, _init?: RequestInit) => new Response(body, { status }))
  vi.stubGlobal('fetch', ask)
  return ask
}

/**
 * These words come from the JSON parser of the runtime, so only the part that matters is matched.
 */
const NOT_JSON = expect.stringMatching(/JSON/)

// A reason from the server wins; an empty one falls back to the function's own words with the
// status, set before a closing full stop. A blank success reads as no server at all, and a 200
// still fails where the answer lacks what it must hold, such as the title in {}.
test.each([
  [fetchSettings, 200, ' ', expect.stringMatching(/^Can't reach Pellucrane's local API\. /)],
  [fetchSettings, 500, '', 'API request failed (500)'],
  [fetchSettings, 404, 'Not Found', 'API request failed (404)'],
  [fetchSettings, 200, '<html>', 'Invalid response from the local API'],
  [fetchSettings, 500, '{"error": ""}', 'Failed to load settings (500)'],
  [() => saveSettings({}), 200, '', NOT_JSON],
  [() => saveSettings({}), 400, '{"error": "No such model"}', 'No such model'],
  [fetchRecordings, 503, '{"error": "No sources"}', '{"error": "No sources"}'],
  [fetchRecordings, 500, '', 'Failed to load recordings (500)'],
  [() => saveRecordingTitle('A', 'Harbour'), 200, '{}', 'Save title failed (200)'],
  [() => saveRecordingStates(['A'], 'trashed'), 200, '{"ok": false}', 'Set recording state failed (200)'],
  [
    () => createSnippet('A', { startSeconds: 0, endSeconds: 2 }),
    500,
    'Internal error',
    "Couldn't make the snippet (500).",
  ],
  [() => confirmSongGroup('g'), 200, 'null', 'Failed to confirm group (200)'],
  [fetchEdition, 200, '{"edition": "jazz"}', 'Edition check failed (200)'],
])('%o answered with %i %j tells why it failed', async (ask, status, body, message) => {
  answering(body, status)
  await expect(ask()).rejects.toMatchObject({ message })
})

test.each([
  ['{"error": "Changed", "transcript": {"text": "Low tide"}}', true],
  ['{"error": "A snapshot is being restored.", "code": "busy"}', false],
])('words refused with %s', async (body, areNewerThere) => {
  answering(body, 409)
  // Both ways of saving words must tell the two kinds of 409 apart: only one that brings a
  // transcript becomes a NewerWordsError, and the server's message is kept either way.
  for (const save of [saveTranscript, createWordsOnlyTrack]) {
    const failure = await save('note:1', []).catch((error) => error)
    expect(failure.message).toBe(JSON.parse(body).error)
    expect(failure instanceof NewerWordsError).toBe(areNewerThere)
  }
})

test("without a server the user reads plain words, not the browser's", async () => {
  // A rejected fetch, unlike a reply with an error status, means that no answer came; request then
  // replaces the browser's TypeError.
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  await expect(fetchRecordings()).rejects.toThrow("Can't reach Pellucrane's local API.")
  expect(await requestLibraryAccess()).toEqual({ attempted: false, readable: false })
})

test('an id travels as one part of the path, and no labels make no request', async () => {
  const ask = answering('{"transcript": null}')
  expect(await saveTranscript('take:1/2', [])).toBeNull()
  // The undefined fields, such as knownSegments, vanish in JSON.stringify. The short body is below
  // the limit for keepalive, so the flag is true.
  expect(ask).toHaveBeenCalledWith('/api/recordings/take%3A1%2F2/transcript', {
    method: 'PUT',
    headers: { 'Content-Type': 'application/json' },
    body: '{"segments":[]}',
    keepalive: true,
  })
  expect(recordingAudioUrl({ id: 'take:1', fileSizeBytes: 900, durationSeconds: 2.5 })).toBe(
    '/api/recordings/take%3A1/audio?fileSizeBytes=900&durationSeconds=2.5',
  )
  await saveRecordingLabels([])
  // The one call is that of saveTranscript: building an audio address asks for nothing, and an
  // empty list of labels returns early.
  expect(ask).toHaveBeenCalledTimes(1)
})

test('a list that says nothing new is the very same, whether it is sent again or not', async () => {
  const ask = answering('{"recordings": []}')
  const before = await fetchRecordings()
  // The same text with a tag: the old object is kept, but the tag is remembered for the next
  // request.
  ask.mockResolvedValueOnce(new Response('{"recordings": []}', { headers: { ETag: '"1"' } }))
  expect(await fetchRecordings()).toBe(before)
  // A 304 has no body, so the list can only come from what was remembered.
  ask.mockResolvedValueOnce(new Response(null, { status: 304 }))
  expect(await fetchRecordings()).toBe(before)
  expect(ask.mock.lastCall?.[1]).toMatchObject({ headers: { 'If-None-Match': '"1"' } })
  // Other text must be parsed anew, or the window would go on showing the old library.
  answering('{"recordings": [{}]}')
  expect(await fetchRecordings()).toEqual({ recordings: [{}] })
})
