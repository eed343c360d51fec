/*
 * Checks how adoptNotes hands a typed track's words, title, labels and saved texts over to the
 * recording that was made on it. Each test starts from a fresh folder and database with one note,
 * one recording that names it, and two typed lines. The note's sidecar file goes away at the end
 * of a takeover, so several tests put it back to imitate a run that was cut off just before that,
 * and then run adoptNotes again. The result must be the same as after a single run, without
 * undoing what the user did in between.
 */
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Database } from 'better-sqlite3'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { indexIn, leftByKills } from '../../test/killed.ts'
import { getRecordingLabelsByIds, setRecordingLabels } from '../database/labels.ts'
import { type MachineTranscript, upsertTranscript } from '../database/machineTranscripts.ts'
import { countOutboxOps, listOutboxOps } from '../database/outbox.ts'
import { clearRecordingState, setRecordingState } from '../database/recordingState.ts'
import { listSavedTexts, saveText } from '../database/savedTexts.ts'
import { getTitleSuggestion, updateUserTitle } from '../database/titleSuggestions.ts'
import { getTranscript } from '../database/transcripts.ts'
import { getTypedWords } from '../database/typedWords.ts'
import { clearUserTranscript, updateUserTranscript } from '../database/userTranscripts.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { adoptNotes } from './adoptNotes.ts'
import { writeTakeSidecar } from './sidecar.ts'

const NOTE = 'note:0a'
const RECORDING = 'rec:0b'

let home: string
let index: Database

const heard = (text: string): MachineTranscript => ({
  sourceId: RECORDING,
  text,
  segments: [{ t: 3.2, text }],
  sampleStartSeconds: 0,
  sampleSeconds: 9,
  isPartial: false,
  transcribeBackend: 'whisper',
  transcribeModel: 'small',
  status: 'ready',
  error: null,
})

beforeEach(() => {
  home = makeTempFolder('pellucrane-notes-')
  index = indexIn(home)
  // Registered here so that it runs after each test, failed ones too. The database is closed
  // before its folder is removed.
  onTestFinished(() => {
    index.close()
    removeFolder(home)
  })
  const sidecar = {
    parentSourceId: null,
    recordedAt: '2026-10-22T10:00:00.000Z',
    inputName: null,
    sampleRate: 48_000,
    channels: 1,
    durationSeconds: null,
    title: 'Typed',
    takeNumber: null,
  }
  writeTakeSidecar(home, NOTE, { ...sidecar, kind: 'typed' })
  // This link is what ties the two together: the recording names the note, while the note knows
  // nothing of the recording.
  writeTakeSidecar(home, RECORDING, { ...sidecar, kind: null, fromNote: NOTE })
  writeFileSync(join(home, 'rec-0b.m4a'), 'audio')
  updateUserTranscript(index, NOTE, [
    { t: 0, text: 'typed one' },
    { t: 0, text: 'typed two' },
  ])
})

const textIn = (from: Database) => getTranscript(from, RECORDING)?.text
/**
 * The file name is the id with its colon turned into a hyphen. Whether the file exists tells if
 * the takeover has reached its end.
 */
const noteIn = (folder: string) => existsSync(join(folder, 'note-0a.meta.json'))

test('typed words become those of the recording made on them, with what is heard below', () => {
  expect(adoptNotes(index, home)).toEqual([NOTE])
  expect(getTranscript(index, RECORDING)).toMatchObject({
    text: 'typed one\ntyped two',
    userEdited: true,
    transcribeBackend: 'user',
    speechKind: 'lyrics',
  })
  expect(noteIn(home)).toBe(false)
  expect(adoptNotes(index, home)).toEqual([])
  // A forced transcription replaces only the heard part. The typed lines stay on top, parted from
  // it by a blank line.
  upsertTranscript(index, heard('sung'), { force: true })
  expect(textIn(index)).toBe('typed one\ntyped two\n\nsung')
})

test('the name, labels and saved words of the track come along', () => {
  updateUserTitle(index, NOTE, 'Harbour Lights')
  setRecordingLabels(index, [{ sourceId: NOTE, tags: ['Waltz'], note: 'capo 3', rating: 8 }])
  saveText(index, NOTE, 'first draft', [{ t: 0, text: 'first draft' }])
  adoptNotes(index, home)
  expect(getTitleSuggestion(index, RECORDING)?.suggestedTitle).toBe('Harbour Lights')
  expect(getRecordingLabelsByIds(index, [RECORDING]).get(RECORDING)).toMatchObject({
    tags: ['Waltz'],
    note: 'capo 3',
    rating: 8,
  })
  expect(listSavedTexts(index, RECORDING)).toMatchObject([{ n: 1, text: 'first draft' }])
})

test('what the user has given the recording itself stays, here and on the phone', () => {
  updateUserTitle(index, NOTE, 'Harbour Lights')
  updateUserTitle(index, RECORDING, 'Night ferry')
  const own = {
    category: 'Lyric',
    rating: 3,
    reviewed: true,
    trimStartSeconds: 2,
    trimEndSeconds: 8,
  }
  // Both sides hold values here, so each rule shows. "Waltz" is already there as "waltz", since
  // case doesn't count, and "Hold" doesn't join a recording that has "Keepers", so only "slow"
  // comes along. Category, rating and the title stay the recording's own, while the notes are
  // joined, its own first.
  setRecordingLabels(index, [
    { sourceId: NOTE, tags: ['Waltz', 'Hold', 'slow'], category: 'Other', note: 'capo 3', rating: 8 },
    { sourceId: RECORDING, tags: ['waltz', 'Keepers', 'sung'], note: 'too fast', ...own },
  ])
  // Counted after the setup, so that the slice below holds just the ops that the takeover itself
  // added. Values that stayed as they were must add none.
  const known = countOutboxOps(index)
  adoptNotes(index, home)
  expect(getTitleSuggestion(index, RECORDING)?.suggestedTitle).toBe('Night ferry')
  expect(getRecordingLabelsByIds(index, [RECORDING]).get(RECORDING)).toEqual({
    ...own,
    tags: ['waltz', 'Keepers', 'slow', 'sung'],
    note: 'too fast\ncapo 3',
  })
  const told = listOutboxOps(index).slice(known)
  expect(told.map(({ type, payload }) => [type, Object.values(payload)[0]])).toEqual([
    ['tag.add', 'slow'],
    ['note.set', 'too fast\ncapo 3'],
    ['transcript.set', 'typed one\ntyped two'],
  ])
})

test('a short note is neither lost in a word of the other one nor taken over twice', () => {
  clearUserTranscript(index, NOTE)
  // "C" also occurs inside "Capo 2", so looking for it as a mere part of the text would drop it.
  // The second run must find it as a line of its own and not add it again.
  setRecordingLabels(index, [
    { sourceId: NOTE, note: 'C' },
    { sourceId: RECORDING, note: 'Capo 2' },
  ])
  const sidecar = readFileSync(join(home, 'note-0a.meta.json'))
  adoptNotes(index, home)
  writeFileSync(join(home, 'note-0a.meta.json'), sidecar)
  adoptNotes(index, home)
  expect(getRecordingLabelsByIds(index, [RECORDING]).get(RECORDING)?.note).toBe('Capo 2\nC')
})

test.each(['deleted', 'trashed'] as const)('a track whose recording was %s meanwhile stays', (state) => {
  // The takeover is put off, not given up: nothing moves while the state is set, and once it is
  // cleared the same call succeeds.
  setRecordingState(index, RECORDING, state)
  expect(adoptNotes(index, home)).toEqual([])
  expect([noteIn(home), textIn(index)]).toEqual([true, undefined])
  clearRecordingState(index, RECORDING)
  expect(adoptNotes(index, home)).toEqual([NOTE])
})

test('saved words come along once, however often the takeover is cut off', () => {
  clearUserTranscript(index, NOTE)
  saveText(index, NOTE, 'first draft', [])
  const note = readFileSync(join(home, 'note-0a.meta.json'))
  adoptNotes(index, home)
  writeFileSync(join(home, 'note-0a.meta.json'), note)
  expect(adoptNotes(index, home)).toEqual([NOTE])
  expect(listSavedTexts(index, RECORDING)).toHaveLength(1)
})

test('a takeover that was cut off at its end does not undo what the user changed since', () => {
  const note = readFileSync(join(home, 'note-0a.meta.json'))
  adoptNotes(index, home)
  // The user drops "typed two" after the takeover. The repeated run must not bring it back from
  // the note, and the later transcription has to go below the shortened words.
  updateUserTranscript(index, RECORDING, [{ t: 0, text: 'typed one' }])
  upsertTranscript(index, heard('sung'))
  writeFileSync(join(home, 'note-0a.meta.json'), note)
  expect(adoptNotes(index, home)).toEqual([NOTE])
  upsertTranscript(index, heard('sung again'), { force: true })
  expect(textIn(index)).toBe('typed one\n\nsung again')
})

test('words that were written on a track whose place was taken already can be had back', () => {
  const note = readFileSync(join(home, 'note-0a.meta.json'))
  adoptNotes(index, home)
  // The recording already has the first words, so these can't take their place. They go to its
  // saved texts instead of getting lost with the note.
  updateUserTranscript(index, NOTE, [{ t: 0, text: 'typed late' }])
  writeFileSync(join(home, 'note-0a.meta.json'), note)
  expect(adoptNotes(index, home)).toEqual([NOTE])
  expect(textIn(index)).toBe('typed one\ntyped two')
  expect(listSavedTexts(index, RECORDING)).toMatchObject([{ text: 'typed late' }])
})

test('typed words are taken over also where a snapshot holds their track no longer', () => {
  // The note's words are still in the database and the recording still names the note, which is
  // enough. The second run returns nothing, so the takeover also ends without a sidecar to remove.
  rmSync(join(home, 'note-0a.meta.json'))
  expect(adoptNotes(index, home)).toEqual([NOTE])
  expect(textIn(index)).toBe('typed one\ntyped two')
  expect(adoptNotes(index, home)).toEqual([])
})

test('what was heard before goes below them too', () => {
  upsertTranscript(index, heard('sung'))
  adoptNotes(index, home)
  expect(textIn(index)).toBe('typed one\ntyped two\n\nsung')
})

test('words that the user wrote on the recording itself stay, and the typed ones can be had back', () => {
  updateUserTranscript(index, RECORDING, [{ t: 0, text: 'my own' }])
  expect(adoptNotes(index, home)).toEqual([NOTE])
  expect(textIn(index)).toBe('my own')
  // The two typed lines are saved as one text, and they are also kept as two segments of typed
  // words, apart from the transcript that the user's own text holds.
  expect(listSavedTexts(index, RECORDING)).toMatchObject([{ text: 'typed one\ntyped two' }])
  expect(getTypedWords(index, RECORDING)?.segments).toHaveLength(2)
})

test('wherever the process is killed, the words are in the library and the next run ends the takeover', async () => {
  upsertTranscript(index, heard('sung'))
  const left = await leftByKills(home, (watched) => adoptNotes(watched, home))
  // Keeps the loop from passing with few or no folders to look at.
  expect(left.length).toBeGreaterThan(5)
  for (const folder of left) {
    const next = indexIn(folder)
    expect(noteIn(folder)).toBe(true)
    // In each folder left behind, the recording still shows only what was heard and the note is
    // still there. No half-finished mixture is visible, and the next run starts from the note and
    // gets to the full text.
    expect(textIn(next)).toBe('sung')
    expect(adoptNotes(next, folder)).toEqual([NOTE])
    expect(textIn(next)).toBe('typed one\ntyped two\n\nsung')
    next.close()
  }
})
