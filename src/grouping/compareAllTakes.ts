import { addToList } from '../shared/addToList.ts'
import { isAlikeEnough } from './alikeEnough.ts'
import { compareTexts } from './compareAllTexts.ts'
import { type GroupingCandidate, judgeSound, NOTHING_ALIKE } from './comparePair.ts'
import type { GroupingThresholds } from './thresholds.ts'

/** A take with its place in the list and the number of its text, null where that has too few words. */
export interface ReadTake extends GroupingCandidate {
  place: number
  text: number | null
}

/** Whether two takes are one song: by themselves, and with one of them as the centre of a group. */
export interface Likeness {
  score: number
  isPair: boolean
  isNearCentre: boolean
}

/** Finds all takes that are alike, and tells of any two how much. */
export function measureLikeness(candidates: readonly GroupingCandidate[], thresholds: GroupingThresholds) {
  const { numbers, comparisons } = compareTexts(candidates, thresholds)
  const takes = candidates.map(
    (candidate, place): ReadTake => ({ ...candidate, place, text: numbers[place] ?? null }),
  )

  function compare(a: ReadTake, b: ReadTake): Likeness {
    const comparison =
      a.text === null || b.text === null
        ? judgeSound(a, b, thresholds)
        : (comparisons[a.text]?.get(b.text) ?? NOTHING_ALIKE)
    return {
      score: comparison.score,
      isPair: isAlikeEnough(a, b, comparison, 'pair', thresholds),
      isNearCentre: isAlikeEnough(a, b, comparison, 'centre', thresholds),
    }
  }

  const takesOf = new Map<number | null, ReadTake[]>()
  for (const take of takes) addToList(takesOf, take.text, take)

  /** The takes further down the list that have something in common with this one. */
  function relatedAfter({ place, text }: ReadTake) {
    if (thresholds.audio) return takes.slice(place + 1)
    const texts = text === null ? [] : [...(comparisons[text]?.keys() ?? [])]
    return texts
      .flatMap((related) => takesOf.get(related) ?? [])
      .filter((take) => take.place > place)
      .sort((one, other) => one.place - other.place)
  }

  /** All pairs, the most alike first; those that are equally so in the order of the takes. */
  function* pairs() {
    const byScore = new Map<number, [ReadTake, ReadTake][]>()
    for (const a of takes) {
      for (const b of relatedAfter(a)) {
        const { score, isPair } = compare(a, b)
        if (isPair) addToList(byScore, score, [a, b])
      }
    }
    for (const [, equal] of [...byScore].sort(([one], [other]) => other - one)) yield* equal
  }

  /** Compares two takes in the order that made them a pair, else by their ids: to some texts the order makes a difference. */
  function likeness(a: ReadTake, b: ReadTake) {
    const listed = a.place < b.place ? compare(a, b) : compare(b, a)
    if (listed.isPair) return listed
    return a.sourceId < b.sourceId ? compare(a, b) : compare(b, a)
  }

  return { pairs, likeness }
}
