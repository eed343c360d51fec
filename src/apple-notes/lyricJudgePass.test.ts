/*
 * Runs whole passes on a test index, with a model file written for the test or with a backend that
 * answers from a table. The tests follow what is stored and which notes are asked about, often
 * over several passes on the same index: a verdict that holds, a note that changes, a failure and
 * a stop halfway. The backend is shared by all of them, so it is taken away after each test.
 */
import { mkdirSync, rmSync } from 'node:fs'
import { dirname } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { writeTitleModel } from '../../test/models/titleModel.ts'
import { openTestIndex } from '../../test/testIndex.ts'
import { getAppleNote, setAppleNoteLyricOverride, upsertAppleNote } from '../database/appleNotes.ts'
import type { WithIndex } from '../database/withIndex.ts'
import { setLocalTitleBackend, unloadLocalTitleModel } from '../title/askTitleModel.ts'
import { LocalTitleUnavailableError, type TitleModelRequest } from '../title/titleBackend.ts'
import { localTitleModelStatus } from '../title/titleModelFile.ts'
import { runLyricJudgePass } from './lyricJudgePass.ts'

const { path } = localTitleModelStatus()
const NOTHING = { judged: 0, lyrics: 0, poems: 0, not: 0, undecided: 0, skippedReason: null }

// A pass looks for the model file before it lists any notes, so the tests that set their own
// backend need it too.
beforeEach(() => {
  mkdirSync(dirname(path), { recursive: true })
  writeTitleModel(path, ['poem'])
})
afterEach(async () => {
  setLocalTitleBackend(null)
  await unloadLocalTitleModel()
})

/** An index with notes that the detector was unsure of, the first one the latest. */
function unsure(...texts: string[]) {
  const index = openTestIndex()
  const withIndex: WithIndex = (work) => work(index)
  // The id is the text unless given, so a test can look a note up by its words. Writing new text
  // under an old id is how a note changes.
  const write = (text: string, at: number, noteId = text) =>
    upsertAppleNote(index, {
      noteId,
      title: null,
      bodyText: text,
      folder: 'iCloud / Notes',
      createdAt: null,
      modifiedAt: `2026-01-0${9 - at}`,
      syncedAt: '2026-01-09',
      lyricVerdict: 'maybe',
    })
  for (const [at, text] of texts.entries()) write(text, at)
  const verdictOn = (noteId: string) => getAppleNote(index, noteId)?.lyricModelVerdict
  return { index, withIndex, write, verdictOn }
}

/** Answers by the note; a function takes the place of the answer. */
function answerWith(answers: Record<string, string | (() => Promise<string>)>) {
  // Grows in the order of the questions. A note without an entry is answered with 'other', which
  // counts as 'not'.
  const asked: string[] = []
  setLocalTitleBackend({
    title: () => Promise.reject(new Error('Nobody asked for a title')),
    unload: async () => {},
    async ask({ text }: TitleModelRequest) {
      asked.push(text)
      const answer = answers[text] ?? 'other'
      return {
        raw: JSON.stringify({ kind: typeof answer === 'string' ? answer : await answer() }),
        latencyMs: 1,
      }
    },
  })
  return asked
}

test('the model on this Mac gives its word once, and not on what the user decided', async () => {
  const { index, withIndex, verdictOn } = unsure('a poem', 'decided')
  setAppleNoteLyricOverride(index, 'decided', 'lyrics')
  expect(await runLyricJudgePass(withIndex)).toEqual({ ...NOTHING, judged: 1, poems: 1 })
  expect([verdictOn('a poem'), verdictOn('decided')]).toEqual(['poem', null])
  // The hash stored with the poem still fits its text, so nothing is left to ask and the counts
  // stay at zero.
  expect(await runLyricJudgePass(withIndex)).toEqual(NOTHING)
  // Nothing is due any more, yet the missing file is reported: that check comes before the list of
  // notes.
  rmSync(path)
  expect(await runLyricJudgePass(withIndex)).toEqual({ ...NOTHING, skippedReason: 'model-missing' })
})

test('a note that got no answer, or changed while it was judged, is asked about again', async () => {
  const { withIndex, write, verdictOn } = unsure('song', 'riddle', 'draft')
  const asked = answerWith({
    song: 'song lyrics',
    riddle: 'a riddle',
    // The outer pass is still waiting for this answer. Meanwhile the note gets new text under its
    // old id, and a second pass is turned away.
    draft: async () => {
      write('draft, finished', 2, 'draft')
      expect(await runLyricJudgePass(withIndex)).toEqual({ ...NOTHING, skippedReason: 'already-running' })
      return 'poem'
    },
  })
  // The draft counts as a poem here, although that verdict belongs to the text it had before.
  expect(await runLyricJudgePass(withIndex)).toEqual({
    ...NOTHING,
    judged: 3,
    lyrics: 1,
    poems: 1,
    undecided: 1,
  })
  expect(verdictOn('riddle')).toBeNull()
  await runLyricJudgePass(withIndex)
  // The second pass leaves out the song. It asks about the riddle because no verdict was stored,
  // and about the draft because the stored hash is of its old text.
  expect(asked).toEqual(['song', 'riddle', 'draft', 'riddle', 'draft, finished'])
  expect(verdictOn('draft')).toBe('not')
})

test.each([
  ['model-missing', new LocalTitleUnavailableError('worker-failed', 'gone')],
  ['The disk is full', new Error('The disk is full')],
])('what was judged before a failure stays: %s', async (reason, failure) => {
  // The failure comes at the second of three notes, so the last one isn't reached.
  const { withIndex, verdictOn } = unsure('song', 'draft', 'later')
  const asked = answerWith({ song: 'song lyrics', draft: () => Promise.reject(failure) })
  // A model that is unavailable ends the pass with a result, while any other error rejects. The
  // catch gives both the same shape.
  const outcome = await runLyricJudgePass(withIndex).catch((error: Error) => ({
    skippedReason: error.message,
  }))
  expect(outcome.skippedReason).toBe(reason)
  expect(verdictOn('song')).toBe('lyrics')
  // This replaces the backend, so the earlier list stops growing. The two notes left are both
  // answered with 'other', and that the pass runs at all shows that the failed one gave up its
  // claim.
  answerWith({})
  expect(await runLyricJudgePass(withIndex)).toMatchObject({ judged: 2, not: 2 })
  expect(asked).toEqual(['song', 'draft'])
})

test('a pass ends after the note at which it was stopped', async () => {
  const { withIndex, verdictOn } = unsure('song', 'later')
  const control = new AbortController()
  answerWith({
    // The answer under way is still given and stored, because this backend ignores the signal; the
    // pass looks at it again before the next note.
    song: async () => {
      control.abort()
      return 'song lyrics'
    },
  })
  expect(await runLyricJudgePass(withIndex, { signal: control.signal })).toMatchObject({ judged: 1 })
  expect([verdictOn('song'), verdictOn('later')]).toEqual(['lyrics', null])
})
