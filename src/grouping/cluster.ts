import { memberSetKey } from '../database/songGroups.ts'
import { type Likeness, measureLikeness, type ReadTake } from './compareAllTakes.ts'
import type { GroupingCandidate } from './comparePair.ts'
import { DEFAULT_GROUPING_THRESHOLDS, type GroupingThresholds } from './thresholds.ts'

/** Takes that seem to be one song. */
export interface ProposedCluster {
  memberIds: string[]
  /** In the same order, each with its likeness to the member it is most like. */
  members: { sourceId: string; similarity: number }[]
  avgSimilarity: number
}

interface ClusterOptions {
  thresholds?: Partial<GroupingThresholds>
  /** Takes whose song is settled. */
  lockedIds?: ReadonlySet<string>
  /** The keys of sets that are never proposed. */
  dismissedMemberSets?: ReadonlySet<string>
}

/** The members, each with how alike it is to all others together. */
type Family = ReadonlyMap<ReadTake, number>

type Compare = (a: ReadTake, b: ReadTake) => Likeness

/** Likeness is added up in whole numbers, whose sum doesn't depend on their order. */
const WHOLE = 2 ** 32

/** The member that is most like all others; of equals the one with the smallest id. */
function centreOf(family: Family) {
  const [first, ...others] = family
  if (!first) throw new Error('A family has members')
  const [centre] = others.reduce((best, next) => {
    const isBefore = next[0].sourceId < best[0].sourceId
    return next[1] > best[1] || (next[1] === best[1] && isBefore) ? next : best
  }, first)
  return centre
}

/** Null when some member would be too unlike the one in the middle. */
function merge(one: Family, other: Family, compare: Compare): Family | null {
  const merged = new Map([...one, ...other])
  for (const a of one.keys()) {
    for (const b of other.keys()) {
      const likeness = Math.round(compare(a, b).score * WHOLE)
      for (const take of [a, b]) merged.set(take, (merged.get(take) ?? 0) + likeness)
    }
  }
  const centre = centreOf(merged)
  const fits = (take: ReadTake) => take === centre || compare(centre, take).isNearCentre
  return [...merged.keys()].every(fits) ? merged : null
}

/** Puts the takes of each pair together with all that were put together with them before, as long as everyone fits. */
function findFamilies(pairs: Iterable<[ReadTake, ReadTake]>, compare: Compare) {
  const alone = new Map<ReadTake, Family>()
  const joined = new Map<ReadTake, Family>()
  function familyOf(take: ReadTake) {
    const family = joined.get(take) ?? alone.get(take) ?? new Map([[take, 0]])
    if (family.size === 1) alone.set(take, family)
    return family
  }

  const refused = new Map<Family, Set<Family>>()
  for (const [a, b] of pairs) {
    const one = familyOf(a)
    const other = familyOf(b)
    if (one === other || refused.get(one)?.has(other) || refused.get(other)?.has(one)) continue
    const merged = merge(one, other, compare)
    if (merged) for (const take of merged.keys()) joined.set(take, merged)
    else refused.set(one, (refused.get(one) ?? new Set()).add(other))
  }
  return new Set(joined.values())
}

function propose(family: Family, compare: Compare): ProposedCluster {
  const takes = [...family.keys()].sort((a, b) => (a.sourceId < b.sourceId ? -1 : 1))
  const members = takes.map((take) => {
    const pairs = takes.filter((other) => other !== take).map((other) => compare(take, other))
    const similarity = pairs.reduce((most, { score, isPair }) => (isPair ? Math.max(most, score) : most), 0)
    return { sourceId: take.sourceId, similarity }
  })
  return {
    memberIds: members.map(({ sourceId }) => sourceId),
    members,
    avgSimilarity: members.reduce((sum, { similarity }) => sum + similarity, 0) / members.length,
  }
}

/**
 * Puts takes of one song together, the most alike first. A take that is like one member may still be too unlike the
 * others.
 */
export function clusterCandidates(
  candidates: readonly GroupingCandidate[],
  { thresholds = {}, lockedIds = new Set(), dismissedMemberSets = new Set() }: ClusterOptions = {},
): ProposedCluster[] {
  const { pairs, likeness } = measureLikeness(
    candidates.filter(({ sourceId }) => !lockedIds.has(sourceId)),
    { ...DEFAULT_GROUPING_THRESHOLDS, ...thresholds },
  )
  return Array.from(findFamilies(pairs(), likeness), (family) => propose(family, likeness))
    .filter(({ memberIds }) => !dismissedMemberSets.has(memberSetKey(memberIds)))
    .sort((one, other) => other.avgSimilarity - one.avgSimilarity)
}
