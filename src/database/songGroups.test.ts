/*
 * Runs the song group functions against a test index, with a clock that the tests move by hand.
 * Covered are the order of groups and members, writes that leave nothing behind when they fail,
 * the user's edits, and what a regrouping removes and can still read.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import type { SongGroupMember, SongGroupStatus } from '../shared/songGroup.ts'
import type { WritableIndex } from './access.ts'
import {
  createSongGroups,
  deleteSuggestedSongGroups,
  getSongGroup,
  listConfirmedGroupMemberIds,
  listDismissedMemberSets,
  listSongGroups,
  memberSetKey,
  replaceSongGroupMembers,
  updateSongGroupName,
  updateSongGroupStatus,
} from './songGroups.ts'

const member = (sourceId: string, similarity: number | null = null): SongGroupMember => ({
  sourceId,
  similarity,
  addedBy: similarity === null ? 'user' : 'ai',
})

const create = (index: WritableIndex, id: string, status: SongGroupStatus, ...members: SongGroupMember[]) =>
  createSongGroups(index, [{ id, name: `Song ${id}`, status, members }])

beforeEach(() => {
  // Stored times come from the clock. Held still, it moves only where a test advances it, so exact
  // times can be expected.
  vi.useFakeTimers({ now: new Date('2026-01-01T00:00:00Z') })
})
afterEach(() => {
  vi.useRealTimers()
})

test('groups list by their last change, members by likeness with unscored ones last', () => {
  const index = openTestIndex()
  // The tie at 0.91 is broken by source id, so r1 precedes r3. SQLite counts null as smaller than
  // any number, which puts r2 last in a descending order.
  create(index, 'a', 'suggested', member('r3', 0.91), member('r2'), member('r1', 0.91), member('r4', 0.95))
  vi.advanceTimersByTime(1000)
  create(index, 'b', 'suggested')
  create(index, 'c', 'dismissed')
  vi.advanceTimersByTime(1000)
  // This change at second 2 lifts a above b, which dates from second 1.
  updateSongGroupStatus(index, 'a', 'confirmed')

  const groups = listSongGroups(index, { status: ['suggested', 'confirmed'] })
  expect(groups.map((group) => group.id)).toEqual(['a', 'b'])
  expect(groups[0]?.members.map((each) => each.sourceId)).toEqual(['r4', 'r1', 'r3', 'r2'])
  expect(groups[0]).toMatchObject({
    createdAt: '2026-01-01T00:00:00.000Z',
    updatedAt: '2026-01-01T00:00:02.000Z',
  })
  // As they go out to whoever asks for groups.
  expect(Object.keys(groups[0] ?? {})).toEqual(['id', 'name', 'status', 'members', 'createdAt', 'updatedAt'])
  expect(listSongGroups(index)).toHaveLength(3)
})

test('a group with a member listed twice is not stored at all', () => {
  const index = openTestIndex()
  // The second r1 breaks the primary key after the group's own row went in. The empty list below
  // shows that this row was rolled back too.
  expect(() => create(index, 'a', 'suggested', member('r1'), member('r1'))).toThrow(/UNIQUE/)
  expect(listSongGroups(index)).toEqual([])
})

test('the user renames a group and sets its members', () => {
  const index = openTestIndex()
  create(index, 'a', 'suggested', member('r1'), member('r2'))
  expect(updateSongGroupName(index, 'a', '  Blue Door ')?.name).toBe('Blue Door')
  expect(() => updateSongGroupName(index, 'a', ' \n')).toThrow('Group name must be non-empty')
  expect(replaceSongGroupMembers(index, 'a', [member('r2'), member('r3')])?.members).toEqual([
    member('r2'),
    member('r3'),
  ])
  // By the time this throws, r2 and r3 are deleted and r4 is in once; the rollback has to undo
  // both.
  expect(() => replaceSongGroupMembers(index, 'a', [member('r4'), member('r4')])).toThrow(/UNIQUE/)
  expect(getSongGroup(index, 'a')).toMatchObject({
    name: 'Blue Door',
    members: [{ sourceId: 'r2' }, { sourceId: 'r3' }],
  })

  expect(updateSongGroupName(index, 'none', 'x')).toBeNull()
  expect(updateSongGroupStatus(index, 'none', 'confirmed')).toBeNull()
  expect(replaceSongGroupMembers(index, 'none', [member('r1')])).toBeNull()
})

test('a regrouping sweeps suggestions away and knows what the user decided', () => {
  const index = openTestIndex()
  create(index, 's1', 'suggested', member('r1'), member('r2'))
  create(index, 's2', 'suggested', member('r2'))
  create(index, 'ok', 'confirmed', member('r3'), member('r4'))
  create(index, 'no', 'dismissed', member('r6', 0.5), member('r5', 0.4))
  create(index, 'one', 'dismissed', member('r7'))

  expect(deleteSuggestedSongGroups(index)).toBe(2)
  // Eight members went in. The three of s1 and s2 go by the foreign key's cascade, which leaves
  // five.
  expect(index.prepare('SELECT COUNT(*) FROM song_group_members').pluck().get()).toBe(5)
  expect(listConfirmedGroupMemberIds(index)).toEqual(new Set(['r3', 'r4']))
  // The group with r7 alone is missing here, since one recording makes no set to keep apart.
  expect(listDismissedMemberSets(index)).toEqual(new Set(['r5\0r6']))
  expect(memberSetKey(['r6', 'r5'])).toBe('r5\0r6')
})
