/*
 * Checks the grouping of takes in two ways. Small cases made from the sample songs' lines pin down
 * single rules: the centre, locked and dismissed takes, sessions and sound. Then random libraries
 * go through both `clusterCandidates` and a slow, plain version of the same rules, and the results
 * must be equal to the last digit. A change of the rules therefore has to be made in both places.
 */
import { expect, test } from 'vitest'
import { between, pick, type Random, seededRandom } from '../../scripts/sample-library/random.ts'
import { SONGS } from '../../scripts/sample-library/songs.ts'
import { memberSetKey } from '../database/songGroups.ts'
import { isAlikeEnough } from './alikeEnough.ts'
import { clusterCandidates } from './cluster.ts'
import { compareCandidates, type GroupingCandidate, type PairComparison } from './comparePair.ts'
import { DEFAULT_GROUPING_THRESHOLDS, type GroupingThresholds } from './thresholds.ts'

const takeOf = (sourceId: string, facts: Partial<GroupingCandidate> = {}): GroupingCandidate => ({
  sourceId,
  transcript: null,
  contentStyle: null,
  title: null,
  embedding: null,
  recordedAt: null,
  segments: null,
  ...facts,
})

/** The same rules in their plainest form: every pair is compared, and every group is gone through anew. */
function clusterPlainly(takes: readonly GroupingCandidate[], changed: Partial<GroupingThresholds>) {
  const thresholds = { ...DEFAULT_GROUPING_THRESHOLDS, ...changed }
  const remembered = new Map<string, PairComparison>()
  const compare = (a: GroupingCandidate, b: GroupingCandidate) => {
    const key = memberSetKey([a.sourceId, b.sourceId])
    // The key is the same for either order of the two, so whichever order is compared first
    // answers for both.
    const comparison = remembered.get(key) ?? compareCandidates(a, b, thresholds)
    remembered.set(key, comparison)
    return comparison
  }
  const passes = (a: GroupingCandidate, b: GroupingCandidate, role: 'pair' | 'centre') =>
    isAlikeEnough(a, b, compare(a, b), role, thresholds)

  const pairs = takes.flatMap((a, place) =>
    takes.slice(place + 1).flatMap((b) => {
      if (passes(a, b, 'pair')) return [{ a, b, score: compare(a, b).score }]
      // Two takes that are no pair are forgotten, so that a later merge compares them afresh with
      // the smaller id first. Kept, the result from the list's order would stand, and `likeness`
      // in the real code answers by ids here.
      remembered.delete(memberSetKey([a.sourceId, b.sourceId]))
      return []
    }),
  )
  const groupOf = new Map<GroupingCandidate, GroupingCandidate[]>()
  // Sorting keeps equal scores in the order of the list. That matters, since an earlier merge can
  // keep a later one from fitting.
  for (const { a, b } of pairs.sort((one, other) => other.score - one.score)) {
    const [one, other] = [groupOf.get(a) ?? [a], groupOf.get(b) ?? [b]]
    if (one === other) continue
    const merged = [...one, ...other].sort((x, y) => (x.sourceId < y.sourceId ? -1 : 1))
    const likeness = merged.map((take) => {
      const sum = merged.reduce((all, other) => (other === take ? all : all + compare(take, other).score), 0)
      // The last digits depend on the order of the members, and would part those that are equal.
      return Number(sum.toFixed(9))
    })
    // The members are sorted by id, so of equal sums `indexOf` finds the one with the smallest id.
    const centre = merged[likeness.indexOf(Math.max(...likeness))]
    // A refused merge changes nothing: both groups stay as they were, and a later pair may still
    // join them to others.
    if (!centre || merged.some((take) => take !== centre && !passes(centre, take, 'centre'))) continue
    // All members get the same array, so `one === other` above and the set below can tell groups
    // by identity.
    for (const take of merged) groupOf.set(take, merged)
  }
  return [...new Set(groupOf.values())]
    .map((group) => {
      // Only others that pass as a pair count here. A member that merely fits the centre by its
      // looser role ends up with 0.
      const members = group.map((take) => ({
        sourceId: take.sourceId,
        similarity: Math.max(
          0,
          ...group.flatMap((other) =>
            other !== take && passes(take, other, 'pair') ? [compare(take, other).score] : [],
          ),
        ),
      }))
      const avgSimilarity = members.reduce((sum, { similarity }) => sum + similarity, 0) / members.length
      return { memberIds: members.map(({ sourceId }) => sourceId), members, avgSimilarity }
    })
    .sort((one, other) => other.avgSimilarity - one.avgSimilarity)
}

const LINES = SONGS.flatMap(({ lines }) => lines)

const sing = (sourceId: string, first: number, last: number, facts: Partial<GroupingCandidate> = {}) =>
  takeOf(sourceId, { transcript: LINES.slice(first, last).join('\n'), ...facts })

/**
 * Ids are single letters in these tests, so a group of three reads as `abc`.
 */
const idsOf = (...[takes, options]: Parameters<typeof clusterCandidates>) =>
  clusterCandidates(takes, options).map(({ memberIds }) => memberIds.join(''))

test('takes that share lines are one song as long as all fit to the one in the middle', () => {
  // Of the lines, `b` has seven in common with `a` and four with `c`, which puts it in the middle.
  // `d` overlaps with `c` in three but with `b` in none, so it stays out. With `b` locked, `c` is
  // the middle and has three in common with each of the others.
  const chain = [sing('a', 0, 8), sing('b', 1, 9), sing('c', 5, 13), sing('d', 10, 18)]
  expect(idsOf(chain)).toEqual(['abc'])
  expect(idsOf(chain, { dismissedMemberSets: new Set([memberSetKey(['c', 'a', 'b'])]) })).toEqual([])
  expect(idsOf(chain, { lockedIds: new Set(['b']) })).toEqual(['acd'])
  expect(idsOf(chain.slice(0, 1))).toEqual([])
})

// Exactly 15 minutes still count, one second more doesn't. The third pair is only ten minutes
// apart but has midnight between; without a `Z` its times are local, so this holds in any time
// zone. An unreadable date gives NaN, which is never close.
test.each([
  ['2026-05-03T12:00:00Z', '2026-05-03T12:15:00Z', ['ab']],
  ['2026-05-03T12:00:00Z', '2026-05-03T12:15:01Z', []],
  ['2026-05-03T23:55:00', '2026-05-04T00:05:00', []],
  ['2026-05-03T12:00:00Z', 'yesterday', []],
  ['2026-05-03T12:00:00Z', null, []],
])('two lines of eight are enough only within one session: %s and %s', (one, other, groups) => {
  // The slices overlap in places 6 and 7 only.
  expect(idsOf([sing('a', 0, 8, { recordedAt: one }), sing('b', 6, 14, { recordedAt: other })])).toEqual(
    groups,
  )
})

test('sound counts only when asked for, and only where a take has too few words', () => {
  const sound = { embedding: [1, 2, 0.5] }
  const riff = takeOf('r', { contentStyle: 'Guitar', ...sound })
  const sung = sing('s', 0, 8, sound)
  const basis = (a: GroupingCandidate, b: GroupingCandidate, audio = true) =>
    compareCandidates(a, b, { audio }).basis
  expect(basis(riff, sung)).toBe('audio')
  expect(basis(riff, sung, false)).toBe('none')
  expect(basis(riff, { ...sung, contentStyle: 'Spoken' })).toBe('none')
  expect(basis(riff, { ...sung, embedding: [] })).toBe('none')
  // Both have enough words here, so the words decide, and the equal sound can't make up for
  // different lines.
  expect(basis(sing('t', 8, 16, sound), sung)).toBe('none')
  // These vectors are at right angles: 1 × 2 + 2 × -1 + 0.5 × 0 = 0.
  expect(compareCandidates(riff, { ...sung, embedding: [2, -1, 0] }, { audio: true }).score).toBe(0)
  expect(idsOf([riff, sung, takeOf('q', sound)], { thresholds: { audio: true } })).toEqual(['qrs'])
})

const WORDS = LINES.flatMap((line) => line.split(' '))

/** Parts of few songs, with wrong words and cut beginnings, some within minutes of each other and some without words. */
function makeLibrary(random: Random) {
  // The most itself can come up too, so `4 + upTo(5)` gives lines of four to nine words.
  const upTo = (most: number) => Math.floor(between(random, 0, most + 1))
  const word = () => pick(random, random() < 0.1 ? ['turn-the-kitchen-radio-down'] : WORDS)
  const line = () => Array.from({ length: 4 + upTo(5) }, word)
  const songs = Array.from({ length: 3 }, () => Array.from({ length: 8 }, line))
  const texts = Array.from({ length: 12 }, (_, place) => {
    const noise = between(random, 0, 0.3)
    // Every third text is sure to be from the first song, and the others may be as well, so that
    // song tends to get enough takes for larger groups.
    const song = pick(random, [songs[0], songs[place % 3]]) ?? []
    // Lines are drawn with repeats, so some texts sing a line more than once.
    const lines = Array.from({ length: 2 + upTo(9) }, () =>
      pick(random, song).map((sung) => (random() < noise ? word() : sung)),
    )
    return lines.map((words, at) => words.slice(at === 0 ? upTo(2) : 0).join(' ')).join('\n')
  })
  // As 5 and 14 share no divisor, the ids are `a` to `n` without a duplicate, but listed as a, f,
  // k, b and so on. Place and id thus disagree, which tries the rules that depend on either.
  // Fourteen draws from twelve texts can also give two takes the same words.
  return Array.from({ length: 14 }, (_, place) =>
    takeOf(String.fromCharCode(97 + ((place * 5) % 14)), {
      transcript: random() < 0.2 ? null : pick(random, texts),
      contentStyle: pick(random, ['Sung', 'Spoken', 'Guitar']),
      embedding: random() < 0.5 ? [random(), random(), random()] : null,
      recordedAt: new Date(Date.UTC(2026, 4, 3, 12, upTo(200))).toISOString(),
    }),
  )
}

test.each([{}, { audio: true }, { lines: false }, { lyric: 0.2, lineScore: 0.1, lineMatch: 0.6 }])(
  'looking at few pairs gives what looking at all would, with %j',
  (thresholds) => {
    let groups = 0
    for (let seed = 0; seed < 60; seed++) {
      // The seed makes a failing library repeatable. One more or one fewer random draw in
      // `makeLibrary` changes all of them.
      const library = makeLibrary(seededRandom(seed, 0))
      const clusters = clusterCandidates(library, { thresholds })
      expect(clusters, `library ${seed}`).toEqual(clusterPlainly(library, thresholds))
      groups += clusters.length
    }
    // Two empty results would be equal as well, so enough groups must have come up for the
    // comparison to mean something.
    expect(groups).toBeGreaterThan(40)
  },
)
