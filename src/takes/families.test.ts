/*
 * Checks how takes join the family of the track they were recorded from, get numbers and names,
 * follow a changed title, and are marked deleted when their audio leaves the folder. Each test
 * writes sidecars and dummy audio into a temporary folder, runs joinFamilies over it, then
 * compares two records of the same facts: the rows in the index and the sidecars beside the audio.
 * Most tests change one side only, by removing audio, wiping a sidecar or opening another index,
 * and run the join again to see the other side restore it.
 */
import { mkdirSync, renameSync, rmdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Database } from 'better-sqlite3'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { indexIn, leftByKills } from '../../test/killed.ts'
import { listOutboxOps } from '../database/outbox.ts'
import { getRecordingState, setRecordingState } from '../database/recordingState.ts'
import { getTake, listTakes, liveTakeCount, liveTakeCounts, setTakeFamilyName } from '../database/takes.ts'
import { getTitleSuggestion, updateUserTitle } from '../database/titleSuggestions.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { followFamilyTitles, followFamilyTitlesIn } from '../library/followTitles.ts'
import { familyHasRoom } from '../shared/takes.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { markTrashedTakesDeleted, republishTakeDeletions } from './deletedTakes.ts'
import { joinFamilies } from './families.ts'
import { changeTakeSidecar } from './folder.ts'
import { readTakeSidecar, writeTakeSidecar } from './sidecar.ts'

/**
 * Serves both as the takes folder and as the place of the index, so a copy of this one folder
 * holds a complete state to resume from.
 */
let home: string
let index: Database

beforeEach(() => {
  home = makeTempFolder('pellucrane-families-')
  index = indexIn(home)
  onTestFinished(() => {
    index.close()
    removeFolder(home)
  })
})

const audioOf = (id: string, folder = home) => join(folder, `take-${id}.m4a`)

/** A finished take as the recorder leaves it. */
function record(id: string, parentSourceId: string, minute: number) {
  // The minute must be a single digit, since the zero before it is fixed and joining sorts these
  // times as strings. Title and number are null because the take has not joined yet; a number here
  // would be handed to registerTake as the one it had before.
  writeTakeSidecar(home, `take:${id}`, {
    parentSourceId,
    recordedAt: `2026-10-22T10:0${minute}:00.000Z`,
    inputName: null,
    sampleRate: 48_000,
    channels: 1,
    durationSeconds: 12,
    title: null,
    takeNumber: null,
    kind: null,
  })
  writeFileSync(audioOf(id), 'audio')
}

/**
 * Answers the same title for whichever family asks. Null stands for a first track that has gone.
 */
const joinAs = (title: string | null, into = index, folder = home) =>
  joinFamilies(into, folder, async () => title)

const titleOf = (id: string, from = index) => getTitleSuggestion(from, `take:${id}`)?.suggestedTitle

const sidecarOf = (id: string, folder = home) => {
  const sidecar = readTakeSidecar(folder, `take:${id}`)
  return [sidecar?.title, sidecar?.takeNumber]
}

test('takes that join together are numbered as they were recorded, and those of a take join its family', async () => {
  record('a', 'memo-1', 2)
  record('b', 'memo-1', 0)
  record('c', 'take:b', 1)
  writeFileSync(join(home, 'take-d.wav'), 'a take whose sidecar is lost')
  const joined = await joinAs(' My Old ')
  // The first track counts as number 1, so takes start at 2. By time the order is b (minute 0), c
  // (1), a (2), which gives 2, 3 and 4. The WAV without a sidecar names no parent and is passed
  // over.
  expect(joined.map(({ sourceId, takeNumber }) => [sourceId, takeNumber])).toEqual([
    ['take:b', 2],
    ['take:c', 3],
    ['take:a', 4],
  ])
  expect(getTake(index, 'take:c')).toMatchObject({ familySourceId: 'memo-1', recordedFromSourceId: 'take:b' })
  expect(titleOf('c')).toBe('My Old — Take 3')
  expect(sidecarOf('c')).toEqual(['My Old — Take 3', 3])

  rmSync(audioOf('a'))
  expect(markTrashedTakesDeleted(index, home)).toEqual(['take:a'])
  record('e', 'memo-1', 5)
  // Take c is already in the index, so the next join doesn't number it again but writes its title
  // and number back from there.
  changeTakeSidecar(home, 'take:c', { title: null, takeNumber: null })
  // Number 4 belonged to the deleted take a and is not given out again. Without a family title the
  // name is the bare "Take 5".
  expect(await joinAs(null)).toMatchObject([{ sourceId: 'take:e', takeNumber: 5, familyName: 'Take 5' }])
  expect(sidecarOf('c')).toEqual(['My Old — Take 3', 3])
  expect(await joinAs('My Old')).toEqual([])
})

test('a take that the user named before it joined keeps that name', async () => {
  record('a', 'memo-1', 0)
  updateUserTitle(index, 'take:a', 'Chorus idea')
  await joinAs('My Old')
  expect(titleOf('a')).toBe('Chorus idea')
  // The family name is stored beside the user's title. As the two differ, a new family title
  // leaves this take alone.
  expect(followFamilyTitles(index, () => 'New', home)).toEqual([])
})

test('takes newer than an index that was put back keep their numbers and the names that the user gave them', async () => {
  for (const [minute, id] of ['a', 'b', 'c'].entries()) record(id, 'memo-1', minute)
  await joinAs('Old')
  updateUserTitle(index, 'take:c', 'Chorus idea')
  rmSync(audioOf('a'))
  // Nothing new joins here. The run is needed because it copies "Chorus idea" from the index into
  // the sidecar, the only place where the older index can find it.
  await joinAs('Old')

  const older = indexIn(join(home, 'older'))
  onTestFinished(() => void older.close())
  // Both takes bring their numbers from their sidecars. "Old — Take 3" ends with "Take 3", so it
  // counts as a family name and is made anew from "First"; "Chorus idea" doesn't end with "Take 4"
  // and is kept.
  await joinAs('First', older)
  const takes = ['b', 'c'].map((id) => [getTake(older, `take:${id}`)?.takeNumber, titleOf(id, older)])
  expect(takes).toEqual([
    [3, 'First — Take 3'],
    [4, 'Chorus idea'],
  ])
  expect(sidecarOf('c')).toEqual(['Chorus idea', 4])
})

const listed = (sourceId: string, title: string) => ({ sourceId, title, rawMetadata: {} }) as VoiceMemoRecord

test('takes follow the title of their first track until the user names them', async () => {
  for (const [minute, id] of ['a', 'b', 'c', 'd', 'e'].entries()) record(id, 'memo-1', minute)
  record('f', 'memo-2', 6)
  await joinAs('Old')
  updateUserTitle(index, 'take:b', 'Chorus idea')
  setRecordingState(index, 'take:c', 'deleted')
  setRecordingState(index, 'take:d', 'trashed')
  // What earlier versions called a take.
  updateUserTitle(index, 'take:e', 'Old, Take 6')
  // Title and stored family name are equal, which marks the name as the family's and not the
  // user's, so it may be rewritten.
  setTakeFamilyName(index, 'take:e', 'Old, Take 6', 'Old')

  const library = [listed('memo-1', 'Old'), listed('memo-3', 'Else')]
  expect(followFamilyTitlesIn(index, library, home)).toEqual([
    { sourceId: 'take:e', from: 'Old, Take 6', to: 'Old — Take 6' },
  ])
  // The user's title in the index outweighs "Old", which the library still lists for this track.
  updateUserTitle(index, 'memo-1', 'New')
  expect(followFamilyTitlesIn(index, library, home).map(({ to }) => to)).toEqual([
    'New — Take 2',
    'New — Take 5',
    'New — Take 6',
  ])
  // Take b has its own name, c is deleted, and f belongs to memo-2, which the library doesn't
  // list, so these three stay. The trashed d still follows.
  expect(['a', 'b', 'c', 'd', 'e', 'f'].map((id) => titleOf(id))).toEqual([
    'New — Take 2',
    'Chorus idea',
    'Old — Take 4',
    'New — Take 5',
    'New — Take 6',
    'Old — Take 2',
  ])
  expect(sidecarOf('a')).toEqual(['New — Take 2', 2])
  expect(followFamilyTitlesIn(index, library, home)).toEqual([])
})

test('a take recorded of another joins its family, also when a clock set back tells otherwise', async () => {
  record('a', 'memo-1', 5)
  record('b', 'take:a', 1)
  record('c', 'take:b', 0)
  // By time alone c would come first and found a family under take:b. Parents are placed first
  // instead, so the order is a, b, c.
  await joinAs('Old')
  expect([...listTakes(index).values()]).toMatchObject([
    { sourceId: 'take:a', familySourceId: 'memo-1', takeNumber: 2 },
    { sourceId: 'take:b', familySourceId: 'memo-1', takeNumber: 3 },
    { sourceId: 'take:c', familySourceId: 'memo-1', takeNumber: 4 },
  ])
})

test('a new title counts though it cannot be noted beside the take, which a later run does', async () => {
  record('a', 'memo-1', 0)
  await joinAs('Old')
  // Where the new sidecar would be written.
  const inTheWay = join(home, `take-a.meta.json.${process.pid}.tmp`)
  // A folder under the temporary name makes the sidecar write fail, while the title in the index
  // still changes.
  mkdirSync(inTheWay)
  expect(followFamilyTitles(index, () => 'New', home)).toHaveLength(1)
  expect([titleOf('a'), sidecarOf('a')]).toEqual(['New — Take 2', ['Old — Take 2', 2]])
  rmdirSync(inTheWay)
  await joinAs('New')
  expect(sidecarOf('a')).toEqual(['New — Take 2', 2])
})

test('wherever the process is killed, the next run brings the family in order', async () => {
  record('a', 'memo-1', 0)
  record('b', 'take:a', 1)
  const joining = await leftByKills(home, (watched) => joinAs('Old', watched))
  const following = await leftByKills(home, (watched) => followFamilyTitles(watched, () => 'New', home))
  // Without this an empty list of folders would let the loop below pass unchecked.
  expect(Math.min(joining.length, following.length)).toBeGreaterThan(5)
  for (const folder of [...joining, ...following]) {
    const next = indexIn(folder)
    // Holds before any repair: a take is registered and named in one transaction, so no kill
    // leaves a row without its title.
    for (const { sourceId, familyName } of listTakes(next).values()) {
      expect(getTitleSuggestion(next, sourceId)?.suggestedTitle).toBe(familyName)
    }
    await joinAs('Old', next, folder)
    followFamilyTitles(next, () => 'New', folder)
    for (const [id, takeNumber] of [['a', 2] as const, ['b', 3] as const]) {
      expect(getTake(next, `take:${id}`)).toMatchObject({ familySourceId: 'memo-1', takeNumber })
      expect(titleOf(id, next)).toBe(`New — Take ${takeNumber}`)
      expect(sidecarOf(id, folder)).toEqual([`New — Take ${takeNumber}`, takeNumber])
    }
    next.close()
  }
})

test('seven live takes fill a family, and each one archived makes room', async () => {
  for (const minute of [0, 1, 2, 3, 4, 5]) record(`${minute}`, 'memo-1', minute)
  await joinAs('Old')
  // Six takes and the first track make seven.
  expect([...liveTakeCounts(index)]).toEqual([['memo-1', 7]])
  expect(familyHasRoom(liveTakeCount(index, 'take:3'))).toBe(false)
  setRecordingState(index, 'take:4', 'trashed')
  expect(familyHasRoom(liveTakeCount(index, 'memo-1'))).toBe(true)
  // An id without a family counts as a track standing alone.
  expect(liveTakeCount(index, 'take:unknown')).toBe(1)
})

test('a take whose audio went to the Trash is deleted on the phone too', async () => {
  record('a', 'memo-1', 0)
  record('b', 'memo-1', 1)
  await joinAs('Old')
  const deletions = () =>
    listOutboxOps(index)
      .filter(({ type }) => type === 'state.set')
      .map(({ sourceId, payload }) => [sourceId, payload.state])

  // A folder that can't be listed proves nothing, nor does the empty one below, which lacks the
  // sidecars that show a take was once there.
  expect(markTrashedTakesDeleted(index, join(home, 'unmounted'))).toEqual([])
  const fromOlderBackup = join(home, 'takes')
  mkdirSync(fromOlderBackup)
  expect(markTrashedTakesDeleted(index, fromOlderBackup)).toEqual([])
  rmSync(audioOf('a'))
  expect(markTrashedTakesDeleted(index, home)).toEqual(['take:a'])
  expect(markTrashedTakesDeleted(index, home)).toEqual([])
  expect(getRecordingState(index, 'take:b')).toBe('active')
  expect(deletions()).toEqual([['take:a', 'deleted']])

  // Only a take deleted here that the phone still calls active is sent again, so of these three
  // calls just the first adds an operation, the second in all.
  expect(republishTakeDeletions(index, () => 'active')).toEqual(['take:a'])
  expect(republishTakeDeletions(index, () => 'deleted')).toEqual([])
  expect(republishTakeDeletions(index, () => undefined)).toEqual([])
  expect(deletions()).toHaveLength(2)
})

test('a take that Finder put back from the Trash is there again; one that was deleted with its audio in place is not', async () => {
  record('a', 'memo-1', 0)
  await joinAs('Old')
  const stateAfter = (change: () => void) => {
    change()
    markTrashedTakesDeleted(index, home)
    return getRecordingState(index, 'take:a')
  }
  const trashed = join(home, 'trashed')
  expect(stateAfter(() => renameSync(audioOf('a'), trashed))).toBe('deleted')
  expect(stateAfter(() => renameSync(trashed, audioOf('a')))).toBe('active')
  // The put-back before this cleared the sidecar's inTrash mark. With the audio in place and no
  // mark, the deletion is taken as the user's own and stays.
  expect(stateAfter(() => setRecordingState(index, 'take:a', 'deleted'))).toBe('deleted')
})
