/*
 * Stores song groups and their members in two tables and hands them out as whole groups. Reads
 * fetch group rows first, and withMembers then attaches the members. Creating groups and replacing
 * members take several statements, so each runs in one transaction. Edits to a group renew its
 * updated_at, which decides its place in the list.
 */
import type { SongGroup, SongGroupMember, SongGroupStatus } from '../shared/songGroup.ts'
import type { ReadableIndex, WritableIndex } from './access.ts'
import { selectByIds } from './byIds.ts'
import { withTransaction } from './transaction.ts'

type GroupRow = Omit<SongGroup, 'members'>

const SELECT_GROUPS =
  'SELECT id, name, status, created_at AS createdAt, updated_at AS updatedAt FROM song_groups'

/**
 * These strings are UTC and of one length, so sorting updated_at as text sorts it by time.
 */
const now = () => new Date().toISOString()

/**
 * Groups come back in the order of the rows passed in, because a Map keeps the order of insertion.
 */
function withMembers(index: ReadableIndex, rows: GroupRow[]): SongGroup[] {
  // The two times are taken out and put back last so that members stand before them in the key
  // order.
  const groups = new Map(
    rows.map(({ createdAt, updatedAt, ...row }): [string, SongGroup] => [
      row.id,
      { ...row, members: [], createdAt, updatedAt },
    ]),
  )
  // Descending order puts members without a score last, as SQLite counts null as smallest;
  // source_id settles ties.
  const members = selectByIds<SongGroupMember & { groupId: string }>(
    index,
    `SELECT group_id AS groupId, source_id AS sourceId, similarity, added_by AS addedBy
     FROM song_group_members WHERE group_id IN ($ids) ORDER BY similarity DESC, source_id`,
    groups.keys(),
  )
  for (const { groupId, ...member } of members) groups.get(groupId)?.members.push(member)
  return [...groups.values()]
}

/** The latest changed first, each with its closest members first. */
export function listSongGroups(
  index: ReadableIndex,
  { status }: { status?: SongGroupStatus | SongGroupStatus[] } = {},
) {
  const rows = index.prepare<[], GroupRow>(`${SELECT_GROUPS} ORDER BY updated_at DESC`).all()
  // One status and a list are treated alike. An empty list matches no group, whereas leaving the
  // status out returns all of them.
  return withMembers(index, status ? rows.filter((row) => [status].flat().includes(row.status)) : rows)
}

export function getSongGroup(index: ReadableIndex, id: string): SongGroup | null {
  const rows = index.prepare<[string], GroupRow>(`${SELECT_GROUPS} WHERE id = ?`).all(id)
  return withMembers(index, rows)[0] ?? null
}

/** Inserts the members of any number of groups. */
function memberWriter(index: WritableIndex) {
  // Prepared once and run for each member. A duplicate throws with earlier members already in, so
  // callers need a transaction around it.
  const insert = index.prepare(
    'INSERT INTO song_group_members (group_id, source_id, similarity, added_by) VALUES (?, ?, ?, ?)',
  )
  return (groupId: string, members: readonly SongGroupMember[]) => {
    for (const { sourceId, similarity, addedBy } of members)
      insert.run(groupId, sourceId, similarity, addedBy)
  }
}

type NewSongGroup = Omit<SongGroup, 'createdAt' | 'updatedAt'>

/** All of them or none. Hundreds come at a time, and whoever else wants to write waits meanwhile. */
export function createSongGroups(index: WritableIndex, groups: readonly NewSongGroup[]) {
  return withTransaction(index, () => {
    const insert = index.prepare(
      `INSERT INTO song_groups (id, name, status, created_at, updated_at)
       VALUES (@id, @name, @status, @now, @now)`,
    )
    const insertMembers = memberWriter(index)
    for (const { id, name, status, members } of groups) {
      // The group goes in before its members, whose group_id refers to it.
      insert.run({ id, name, status, now: now() })
      insertMembers(id, members)
    }
    const ids = groups.map(({ id }) => id)
    // Read back inside the transaction, then put in the order of the input, which the query does
    // not promise.
    const rows = selectByIds<GroupRow>(index, `${SELECT_GROUPS} WHERE id IN ($ids)`, ids)
    const created = new Map(withMembers(index, rows).map((group) => [group.id, group]))
    return ids.map((id) => {
      const group = created.get(id)
      if (!group) throw new Error('Failed to create song group')
      return group
    })
  })
}

/**
 * Setting the status a group already has still renews updated_at and moves it up the list. An
 * unknown id changes no row and gives null.
 */
export function updateSongGroupStatus(index: WritableIndex, id: string, status: SongGroupStatus) {
  index.prepare('UPDATE song_groups SET status = ?, updated_at = ? WHERE id = ?').run(status, now(), id)
  return getSongGroup(index, id)
}

export function updateSongGroupName(index: WritableIndex, id: string, name: string) {
  const trimmed = name.trim()
  // Checked before the write, so a blank name leaves the group as it was.
  if (!trimmed) throw new Error('Group name must be non-empty')
  index.prepare('UPDATE song_groups SET name = ?, updated_at = ? WHERE id = ?').run(trimmed, now(), id)
  return getSongGroup(index, id)
}

export function replaceSongGroupMembers(index: WritableIndex, id: string, members: SongGroupMember[]) {
  return withTransaction(index, () => {
    // Doubles as the check that the group exists: with no row changed, it stops before any member
    // is touched.
    const found = index.prepare('UPDATE song_groups SET updated_at = ? WHERE id = ?').run(now(), id).changes
    if (!found) return null
    // Old members go first, since one that stays would otherwise collide with its own row on the
    // primary key.
    index.prepare('DELETE FROM song_group_members WHERE group_id = ?').run(id)
    memberWriter(index)(id, members)
    return getSongGroup(index, id)
  })
}

/** Makes room for a regrouping; members go with their group. What the user confirmed or dismissed stays. */
export const deleteSuggestedSongGroups = (index: WritableIndex) =>
  index.prepare("DELETE FROM song_groups WHERE status = 'suggested'").run().changes

/** How one set of recordings is told from another, whatever their order. */
export const memberSetKey = (sourceIds: Iterable<string>) => [...sourceIds].sort().join('\0')

/** The sets of recordings that the user said are not one song. */
export function listDismissedMemberSets(index: ReadableIndex): Set<string> {
  return new Set(
    listSongGroups(index, { status: 'dismissed' })
      .filter((group) => group.members.length > 1)
      .map((group) => memberSetKey(group.members.map((member) => member.sourceId))),
  )
}

/** Recordings whose song the user has settled. */
export function listConfirmedGroupMemberIds(index: ReadableIndex): Set<string> {
  const ids = index
    .prepare<[], string>(
      `SELECT source_id FROM song_group_members
       WHERE group_id IN (SELECT id FROM song_groups WHERE status = 'confirmed')`,
    )
    .pluck()
    .all()
  // A recording may belong to several confirmed groups; the set holds it once.
  return new Set(ids)
}
