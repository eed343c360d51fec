import { randomBytes } from 'node:crypto'
import type { ReadableIndex, WritableIndex } from '../database/access.ts'
import {
  createSongGroups,
  deleteSuggestedSongGroups,
  listConfirmedGroupMemberIds,
  listDismissedMemberSets,
  memberSetKey,
} from '../database/songGroups.ts'
import { withTransaction } from '../database/transaction.ts'
import type { SongGroup } from '../shared/songGroup.ts'
import { buildGroupingCandidates } from './candidates.ts'
import { clusterCandidates } from './cluster.ts'
import { suggestGroupName } from './groupName.ts'
import { listMisjudgedIds } from './misjudged.ts'

export interface RegroupResult {
  /** How many suggestions went … */
  removed: number
  /** … and how many came. */
  created: number
  groups: SongGroup[]
  /** Takes whose words count by now. They may still be called "words unclear". */
  misjudged: string[]
}

const settledGroups = (index: ReadableIndex) => ({
  lockedIds: listConfirmedGroupMemberIds(index),
  dismissedMemberSets: listDismissedMemberSets(index),
})

/**
 * Replaces all suggested groups by what these takes suggest now. What the user has confirmed or dismissed stands, also when
 * that happened in the seconds this takes.
 */
export function refreshSuggestedGroups(
  index: WritableIndex,
  sourceIds: readonly string[],
  recordedAt?: ReadonlyMap<string, string | null>,
): RegroupResult & { candidates: number; clusters: number } {
  const misjudged = listMisjudgedIds(index)
  const candidates = buildGroupingCandidates(index, sourceIds, recordedAt, misjudged)
  const clusters = clusterCandidates(candidates, settledGroups(index))
  const titles = new Map(candidates.map(({ sourceId, title }) => [sourceId, title]))
  const proposed = clusters.map(({ memberIds, members }) => ({
    id: `grp_${randomBytes(12).toString('hex')}`,
    name: suggestGroupName(memberIds.map((id) => titles.get(id) ?? null)),
    status: 'suggested' as const,
    members: members.map((member) => ({ ...member, addedBy: 'ai' as const })),
  }))
  return withTransaction(index, () => {
    const { lockedIds, dismissedMemberSets } = settledGroups(index)
    const removed = deleteSuggestedSongGroups(index)
    const unsettled = proposed.filter(({ members }) => {
      const ids = members.map(({ sourceId }) => sourceId)
      return !ids.some((id) => lockedIds.has(id)) && !dismissedMemberSets.has(memberSetKey(ids))
    })
    const groups = createSongGroups(index, unsettled)
    return {
      removed,
      created: groups.length,
      groups,
      misjudged: sourceIds.filter((id) => misjudged.has(id)),
      candidates: candidates.length,
      clusters: clusters.length,
    }
  })
}
