/*
 * Stores sung takes in a test index, regroups them and reads the stored groups back. All tests but
 * the one about the chorus start from the takes of `openSungIndex`. Several regroup a second time,
 * after the user's choice or the list of takes has changed, to see what a later run keeps,
 * replaces or drops. The last test stops earlier, at the candidates that the comparison would get.
 */
import type { Database } from 'better-sqlite3'
import { expect, test } from 'vitest'
import { SONGS } from '../../scripts/sample-library/songs.ts'
import { storeSungTake } from '../../test/sungTake.ts'
import { openTestIndex } from '../../test/testIndex.ts'
import { upsertAudioEmbedding } from '../database/audioEmbeddings.ts'
import { listSongGroups, updateSongGroupName, updateSongGroupStatus } from '../database/songGroups.ts'
import { updateUserTitle } from '../database/titleSuggestions.ts'
import { buildGroupingCandidates } from './candidates.ts'
import { refreshSuggestedGroups } from './refreshSuggestedGroups.ts'

const LINES = SONGS.flatMap(({ lines }) => lines)
const IDS = ['whole', 'half', 'retake', 'other', 'again', 'made up']

/** Three takes of one song, one of them with half of it, and two of another. */
function openSungIndex() {
  const index = openTestIndex()
  storeSungTake(index, 'whole', LINES.slice(0, 16))
  storeSungTake(index, 'half', LINES.slice(0, 8))
  // With a string, `replace` changes only the first match in a line, even inside a longer word, so
  // this take stays close to 'whole' without being a copy.
  storeSungTake(
    index,
    'retake',
    LINES.slice(0, 16).map((line) => line.replace('the', 'a')),
  )
  storeSungTake(index, 'other', LINES.slice(16, 24))
  storeSungTake(index, 'again', LINES.slice(16, 26))
  const stuck = LINES.slice(0, 16).flatMap((line) => [line, line])
  storeSungTake(index, 'made up', stuck, { speechKind: 'hallucinated' })
  // Both titles have the stem "harbour lights", so they count as shared. The group gets the
  // spelling of whichever take comes first among its members.
  updateUserTitle(index, 'half', 'Harbour Lights')
  updateUserTitle(index, 'whole', 'harbour lights (2)')
  return index
}

/**
 * Group ids are random, so they're left out, and members and groups are sorted to make runs
 * comparable.
 */
const groupsIn = (index: Database) =>
  listSongGroups(index)
    .map(({ name, status, members }) => [
      name,
      status,
      members
        .map(({ sourceId }) => sourceId)
        .sort()
        .join(),
    ])
    .sort()

/**
 * Every refresh gives suggested groups new ids, so a group has to be looked up again after one.
 * Without a match the id is empty.
 */
const groupOf = (index: Database, member: string) =>
  listSongGroups(index).find(({ members }) => members.some(({ sourceId }) => sourceId === member))?.id ?? ''

test('takes of one song end as one family, also one with half the verses; what the user settled stays', () => {
  const index = openSungIndex()
  // Six ids give five candidates: the words of 'made up' don't count, and it has no sound to go
  // by.
  expect(refreshSuggestedGroups(index, IDS)).toMatchObject({ removed: 0, created: 2, candidates: 5 })
  const suggested = [
    ['Harbour Lights', 'suggested', 'half,retake,whole'],
    ['Untitled song', 'suggested', 'again,other'],
  ]
  expect(groupsIn(index)).toEqual(suggested)
  // Suggestions are deleted and made anew even if nothing changed: two go, two come, with the same
  // names and members.
  expect(refreshSuggestedGroups(index, IDS)).toMatchObject({ removed: 2, created: 2 })
  expect(groupsIn(index)).toEqual(suggested)

  updateSongGroupStatus(index, groupOf(index, 'whole'), 'confirmed')
  updateSongGroupStatus(index, groupOf(index, 'other'), 'dismissed')
  updateSongGroupName(index, groupOf(index, 'whole'), 'Harbour')
  // Sings the same lines as 'whole', whose group is confirmed by now. It neither joins that group
  // nor starts another.
  storeSungTake(index, 'late', LINES.slice(0, 16))
  const settled = listSongGroups(index)
  expect(refreshSuggestedGroups(index, [...IDS, 'late'])).toMatchObject({ removed: 0, created: 0 })
  expect(listSongGroups(index)).toEqual(settled)
})

test('a chorus sung again that was taken for a loop, and a song without spaces for noise, find their families', () => {
  const index = openTestIndex()
  const chorus = ['Leave the porch light burning', 'I am coming home', 'the river is rising']
  const song = [
    '小さな灯りをひとつ持って',
    '波の向こうで手を振る君の',
    '声が聞こえる気がした',
    '朝が来る前に帰るから',
  ]
  storeSungTake(index, 'twice', [...chorus, ...chorus], { speechKind: 'hallucinated' })
  storeSungTake(index, 'again', [...chorus, ...chorus, ...chorus], { speechKind: 'hallucinated' })
  storeSungTake(index, 'song', song, { speechKind: 'background' })
  storeSungTake(index, 'song again', [...song, '夜の海を渡って'], { speechKind: 'background' })
  const ids = ['twice', 'again', 'song', 'song again', 'unknown']
  const { misjudged } = refreshSuggestedGroups(index, ids)
  // The result keeps the order of the ids passed in, and 'unknown', which was never stored, isn't
  // among them.
  expect(misjudged).toEqual(ids.slice(0, 4))
  expect(groupsIn(index).map(([, , members]) => members)).toEqual(['again,twice', 'song,song again'])
})

test('old suggestions go also when there is nothing new to suggest', () => {
  const index = openSungIndex()
  refreshSuggestedGroups(index, IDS)
  // Without ids there are no clusters, but the deletion must still run, or both old groups would
  // stay.
  expect(refreshSuggestedGroups(index, [])).toMatchObject({ removed: 2, created: 0, groups: [] })
})

// Both rows settle the same group of three, by different rules: one confirmed member is enough to
// drop a proposal, while a dismissal drops only a proposal with exactly the same members.
test.each([
  ['confirmed', 'retake'],
  ['dismissed', 'whole'],
] as const)('a group that is %s while the takes are compared is not suggested again', (status, member) => {
  const index = openSungIndex()
  refreshSuggestedGroups(index, IDS)
  const id = groupOf(index, member)
  // Changes the status between the two reads of settled groups, the one before comparing and the
  // one inside the transaction. Only the second can see it. The update uses `index` itself, so it
  // can't set off this trap again.
  const meanwhile = new Proxy(index, {
    get(target, name) {
      // Everything has been compared by then.
      if (name === 'transaction') updateSongGroupStatus(index, id, status)
      const value = Reflect.get(target, name, target)
      return typeof value === 'function' ? value.bind(target) : value
    },
  })
  // The settled group is no longer a suggestion, so just the other one is removed and created
  // again.
  expect(refreshSuggestedGroups(meanwhile, IDS)).toMatchObject({ removed: 1, created: 1 })
  expect(groupsIn(index)).toEqual([
    ['Harbour Lights', status, 'half,retake,whole'],
    ['Untitled song', 'suggested', 'again,other'],
  ])
})

test('a take without words of its own is a candidate by its sound alone', () => {
  const index = openSungIndex()
  const embedded = { model: 'clap', status: 'ready' } as const
  upsertAudioEmbedding(index, { sourceId: 'made up', vector: [1, 2], ...embedded })
  upsertAudioEmbedding(index, { sourceId: 'silent', vector: [], ...embedded })
  const times = new Map([['made up', '2026-05-03T12:00:00Z']])
  // Only the ids asked for are considered, so the other sung takes don't show up. 'silent' drops
  // out because its vector is empty, 'unknown' because nothing is stored for it.
  expect(buildGroupingCandidates(index, ['silent', 'made up', 'unknown'], times)).toEqual([
    {
      sourceId: 'made up',
      transcript: null,
      segments: null,
      contentStyle: null,
      title: null,
      embedding: [1, 2],
      recordedAt: '2026-05-03T12:00:00Z',
    },
  ])
})
