/*
 * Runs the saver of a blank track's words on fake time, with a made-up `localStorage` and a server
 * that needs one second for each save. `sent` records the finished requests and the news of a
 * created track in one list, so their order is checked, too; `failures` gets the error messages,
 * and null after a save that worked. Calling `typeInto` again is like opening another window: it
 * has a server of its own but shares the storage, where drafts wait until they are saved.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { ApiTranscript } from '#shared/apiRecording.ts'
import { NewerWordsError } from '../../data/api/edits.ts'
import { DraftWordsSaver, readKeptDraft, saveOtherDrafts } from './draftWordsSaver.ts'

/** Its keys are those of what it holds, as in a browser. */
class MadeUpStorage {
  /**
   * The methods sit on the prototype, so the object's own keys are just the stored entries.
   */
  [key: string]: unknown
  getItem(key: string) {
    return this[key] ?? null
  }
  setItem(key: string, value: string) {
    this[key] = value
  }
  removeItem(key: string) {
    delete this[key]
  }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('localStorage', new MadeUpStorage())
  // Answers without running what it is given, so nothing that waits for a lock is done here.
  vi.stubGlobal('navigator', { locks: { request: async () => {} } })
  return () => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  }
})

/** A server that takes a second for each save. */
function typeInto() {
  const sent: string[] = []
  const failures: (string | null)[] = []
  const server = { refuses: false, hasOthers: false, isGone: false }
  const send = (how: string) => async (_: string, segments: readonly { text: string }[]) => {
    await new Promise((resolve) => setTimeout(resolve, 1000))
    // Looked up only after the second has passed, so a flag may be switched during a save. A
    // refusal hits both kinds of request; the other two flags hit just updates, and a creation
    // still works.
    if (server.refuses) throw new Error('No')
    if (server.isGone && how === 'update') throw new Error('Recording not found')
    if (server.hasOthers && how === 'update') throw new NewerWordsError('Changed', {} as ApiTranscript)
    sent.push(`${how} ${segments.map(({ text }) => text).join('/')}`)
  }
  const words = new DraftWordsSaver({
    create: send('create'),
    update: send('update'),
    onCreated: () => sent.push('created'),
    onFailed: (message) => failures.push(message),
  })
  return { words, sent, failures, server }
}

test('words are saved once the typing rests, and blank ones never', async () => {
  const { words, sent } = typeInto()
  words.type('  ')
  await vi.advanceTimersByTimeAsync(5000)
  words.type('a')
  await vi.advanceTimersByTimeAsync(1400)
  // Typing again after 1400 ms starts the rest anew, so `a` isn't sent alone. The blank line
  // becomes an empty segment, hence `a//b`.
  words.type('a\n\nb')
  await vi.advanceTimersByTimeAsync(5000)
  expect(sent).toEqual(['create a//b', 'created'])
  expect(await words.save()).toBe(true)
  expect(sent).toHaveLength(2)
})

test('a save is over only when the newest words are saved, too', async () => {
  const { words, sent } = typeInto()
  words.type('a')
  const saving = words.save()
  await vi.advanceTimersByTimeAsync(500)
  words.type('ab')
  words.type('abc')
  const isSaved = vi.fn()
  void saving.then(isSaved)
  await vi.advanceTimersByTimeAsync(1000)
  // At 1500 ms the creation is over, but the update with `abc` runs until 2000. `ab` is skipped,
  // since the next request takes the newest words.
  expect(isSaved).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  expect(isSaved).toHaveBeenCalledWith(true)
  expect(sent).toEqual(['create a', 'created', 'update abc'])
  expect(readKeptDraft()).toBeNull()
})

test('a blank track that is opened while the last one’s words are being saved has none of them', async () => {
  const first = typeInto()
  first.words.type('a')
  void first.words.save()
  const next = typeInto()
  expect(next.words.text).toBe('')
  next.words.type('b')
  void next.words.save()
  await vi.advanceTimersByTimeAsync(1000)
  expect(next.words.trackId).not.toBe(first.words.trackId)
  expect([...first.sent, ...next.sent]).toEqual(['create a', 'created', 'create b', 'created'])
})

test('what the server refuses is told, stays for the next window, and is sent again under the same id', async () => {
  const { words, failures, server } = typeInto()
  server.refuses = true
  words.type('a')
  const saving = words.save()
  await vi.advanceTimersByTimeAsync(1000)
  expect(await saving).toBe(false)
  expect(failures).toEqual(['No'])

  const next = typeInto()
  expect([next.words.id, next.words.text]).toEqual([words.id, 'a'])
  void next.words.save()
  await vi.advanceTimersByTimeAsync(1000)
  expect(next.sent).toEqual(['create a', 'created'])
  expect(next.failures).toEqual([null])
})

test('of several drafts that were left, one shows, and the others are tracks at once', async () => {
  for (const text of ['a', 'b']) {
    const { words, server } = typeInto()
    server.refuses = true
    words.type(text)
    void words.save()
  }
  await vi.advanceTimersByTimeAsync(1000)
  const { words } = typeInto()
  const saved: string[] = []
  await saveOtherDrafts(words.id, async (_, [line]) => void saved.push(line?.text ?? ''))
  // The test leaves open which of the two drafts shows, so the texts are sorted before they are
  // compared.
  expect([words.text, ...saved].sort()).toEqual(['a', 'b'])
  expect(readKeptDraft()).toEqual({ id: words.id, text: words.text })
})

test('words typed on once their track is gone make it anew', async () => {
  const { words, sent, failures, server } = typeInto()
  words.type('a')
  await vi.advanceTimersByTimeAsync(5000)
  const { trackId } = words
  server.isGone = true
  words.type('ab')
  await vi.advanceTimersByTimeAsync(5000)
  // The failed update leaves no mark here or in `failures`: the saver turns to a creation under
  // the same id by itself.
  expect(sent).toEqual(['create a', 'created', 'create ab', 'created'])
  expect(words.trackId).toBe(trackId)
  expect(failures).toEqual([null, null])
})

test('words that another window has written on the track stay, and those typed here get one of their own', async () => {
  const { words, sent, failures, server } = typeInto()
  words.type('a')
  await vi.advanceTimersByTimeAsync(5000)
  const shared = words.trackId
  server.hasOthers = true
  words.type('ab')
  await vi.advanceTimersByTimeAsync(5000)
  expect(sent).toEqual(['create a', 'created', 'create ab', 'created'])
  // Unlike a track that is gone, this one still holds the other window's words, so the creation
  // gets a new id.
  expect(words.trackId).not.toBe(shared)
  expect(failures).toEqual([null, null])
  expect(readKeptDraft()).toBeNull()
})
