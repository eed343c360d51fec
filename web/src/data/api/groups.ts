/*
 * Loads the song groups and sends what the user decides about them. Loading, confirming and
 * renaming all answer through toSongGroup, so callers get fresh objects with known fields only;
 * dismissing gives nothing back.
 */
import type { SongGroup } from '#shared/songGroup.ts'
import { accept, request } from './requests.ts'

/**
 * Copied field by field: a new field of SongGroup reaches the window only once it's named here
 * too.
 */
const toSongGroup = ({ id, name, status, createdAt, updatedAt, members }: SongGroup): SongGroup => ({
  id,
  name,
  status,
  createdAt,
  updatedAt,
  members: members.map(({ sourceId, similarity, addedBy }) => ({ sourceId, similarity, addedBy })),
})

const groupPath = (id: string) => `groups/${encodeURIComponent(id)}`

export async function fetchSongGroups() {
  const { groups = [] } = await accept<{ groups?: SongGroup[] }>(await request('groups'), {
    failed: 'Failed to load song groups',
  })
  return groups.map(toSongGroup)
}

async function acceptGroup(reply: Response, failed: string) {
  const { group } = await accept<{ group: SongGroup }>(reply, {
    failed,
    // accept turns a reply of null into an empty object, so a success without a group is refused
    // here, before toSongGroup would read its fields.
    isWhole: (saved) => Boolean(saved.group),
  })
  return toSongGroup(group)
}

export const confirmSongGroup = async (id: string) =>
  acceptGroup(await request(`${groupPath(id)}/confirm`, { method: 'POST' }), 'Failed to confirm group')

export const renameSongGroup = async (id: string, name: string) =>
  acceptGroup(await request(groupPath(id), { method: 'PATCH', body: { name } }), 'Failed to rename group')

export async function dismissSongGroup(id: string) {
  const reply = await request(`${groupPath(id)}/dismiss`, { method: 'POST' })
  await accept(reply, { failed: 'Failed to dismiss group' })
}
