/*
 * Derives the rows to list from the library state. Recordings first pass the sidebar, tag, group,
 * category, style and search filters, then the date filter; takes are folded into their originals,
 * the rows are sorted, and take families are arranged last. The step before the date filter is
 * exported on its own, so the choice of dates isn't narrowed by the date already chosen. Values
 * that sorting and searching need again and again are worked out through `oncePerRecord`.
 */
import { isHoldTagged, isKeepersTagged } from '#shared/tags.ts'
import { effectiveDurationSeconds } from '#shared/trimWindow.ts'
import { dateKeyFromIso } from '../data/dateKey.ts'
import { oncePerRecord } from '../data/oncePerRecord.ts'
import { foldTakesIntoOriginals, orderTakeFamilies } from '../data/takeFamilies.ts'
import { type TriageState, triageTier } from '../data/triage.ts'
import type { Category, ProcessingState, UiRecording } from '../data/types.ts'
import type { DateFilter, LibrarySort, LibraryState, SidebarFilter } from './libraryState.ts'

const CATEGORY_OF_SCOPE: Partial<Record<SidebarFilter, Category>> = {
  lyrics: 'Lyric',
  song_sketches: 'Song Sketch',
  guitar_riffs: 'Guitar Riff',
  spoken_ideas: 'Spoken Idea',
  instrumental: 'Instrumental',
  uncategorized: 'Uncategorized',
}

/**
 * Trash is settled first, so an archived recording can't show up under another scope.
 */
export function matchesSidebar({ trashed, reviewed, category }: UiRecording, filter: SidebarFilter) {
  if (filter === 'trash') return trashed
  if (trashed) return false
  if (filter === 'unreviewed') return !reviewed
  // A scope without a category compares the category with itself, which lets everything not
  // archived through.
  return category === (CATEGORY_OF_SCOPE[filter] ?? category)
}

const MATCHES_TRIAGE: Record<TriageState, (tags: readonly string[]) => boolean> = {
  keepers: isKeepersTagged,
  hold: isHoldTagged,
  // Backlog is no tag of its own but the lack of the other two.
  backlog: (tags) => !isKeepersTagged(tags) && !isHoldTagged(tags),
}

/**
 * Joined by spaces into one text, so a search can run from one field into the next: `apple lyr`
 * finds the title apple with the category Lyric. Lower case here must match the lower-cased
 * search.
 */
export const searchHaystack = oncePerRecord(({ title, category, contentStyle, tags, note, transcript }) =>
  [title, category, contentStyle, ...tags, note, ...(transcript ?? []).map(({ text }) => text)]
    .join(' ')
    .toLowerCase(),
)

/** What the years and months to choose from are counted in. */
export function getRecordingsBeforeDateFilter(state: LibraryState) {
  const { sidebarFilter, tagFilter, triageFilter, categoryFilter, contentStyleFilter } = state
  // With no group chosen, or one that no longer exists, `members` is undefined and the group
  // filter lets everything pass instead of emptying the list.
  const group = state.songGroups.find(({ id }) => id === state.groupFilter)
  const members = group && new Set(group.members.map(({ sourceId }) => sourceId))
  // A search of blanks becomes empty and filters nothing.
  const search = state.search.trim().toLowerCase()
  return state.recordings.filter(
    (recording) =>
      matchesSidebar(recording, sidebarFilter) &&
      (tagFilter === null || recording.tags.includes(tagFilter)) &&
      (!members || members.has(recording.id)) &&
      (triageFilter === null || MATCHES_TRIAGE[triageFilter](recording.tags)) &&
      (categoryFilter === 'all' || recording.category === categoryFilter) &&
      (contentStyleFilter === 'all' || recording.contentStyle === contentStyleFilter) &&
      (search === '' || searchHaystack(recording).includes(search)),
  )
}

/** In local time. */
export function recordingYearMonth(recordedAt: string) {
  const date = new Date(recordedAt)
  // `getMonth` counts from 0, so March comes out as 3, the numbering the date filter uses. An
  // unreadable date gives null rather than a year of NaN.
  return Number.isNaN(date.getTime()) ? null : { year: date.getFullYear(), month: date.getMonth() + 1 }
}

export function matchesDateFilter(recordedAt: string, filter: DateFilter | null) {
  if (!filter) return true
  const recorded = recordingYearMonth(recordedAt)
  // An undated recording has an undefined year, which equals no filter's year, so the month is
  // never read from null. A null month takes the whole year.
  return recorded?.year === filter.year && (filter.month === null || recorded.month === filter.month)
}

/**
 * States with the same rank tie, and the day then decides between them.
 */
const STATUS_RANKS: Record<ProcessingState, number> = {
  not_processed: 1,
  transcribing: 2,
  analyzing: 2,
  failed: 3,
  audio_missing: 3,
  transcript_unavailable: 3,
  ready: 4,
}

/**
 * Not being reviewed outranks the processing state: 0 lies below each rank in the table, so such
 * recordings come first by ascending status and last by descending.
 */
export const statusSortRank = ({ reviewed, processingState }: UiRecording) =>
  reviewed ? STATUS_RANKS[processingState] : 0

type Order = (a: UiRecording, b: UiRecording) => number

// One collator for all: `localeCompare` would look up the user's language for every pair.
const { compare } = new Intl.Collator()

const dateKey = oncePerRecord(({ recordedAt }) => dateKeyFromIso(recordedAt))
const tier = oncePerRecord(({ tags }) => triageTier(tags))

/**
 * Gives -1, 0 or 1 by plain character order, which suits date strings and spares them the
 * collator.
 */
const byText = (a: string, b: string) => Number(a > b) - Number(a < b)
const latestDay: Order = (a, b) => byText(dateKey(b), dateKey(a))
/**
 * The day decides first, and the exact time only within one day.
 */
const newest: Order = (a, b) => latestDay(a, b) || byText(b.recordedAt, a.recordedAt)
const byTitle: Order = (a, b) => compare(a.title, b.title)
const byStatus: Order = (a, b) => statusSortRank(a) - statusSortRank(b)
const length = ({ durationSeconds, trimStartSeconds, trimEndSeconds }: UiRecording) =>
  effectiveDurationSeconds(durationSeconds, trimStartSeconds, trimEndSeconds)

/**
 * The tier stays outside the wrapped order, so a descending sort turns the titles around but still
 * starts with the keepers.
 */
const keepersFirst =
  (order: Order): Order =>
  (a, b) =>
    tier(a) - tier(b) || order(a, b)

/**
 * The two plain date orders ignore tiers. Where an order ends in a tie, as with equal titles, the
 * stable sort keeps the library's own sequence.
 */
const ORDERS: Record<LibrarySort, Order> = {
  newest,
  // Swapping the arguments reverses the whole order, so undated recordings, last under newest,
  // come first here.
  oldest: (a, b) => newest(b, a),
  title: keepersFirst(byTitle),
  title_desc: keepersFirst((a, b) => byTitle(b, a)),
  duration: keepersFirst((a, b) => length(b) - length(a)),
  category: keepersFirst((a, b) => compare(a.category, b.category)),
  status: keepersFirst((a, b) => byStatus(a, b) || latestDay(a, b)),
  status_desc: keepersFirst((a, b) => byStatus(b, a) || latestDay(a, b)),
  unreviewed_first: keepersFirst((a, b) => Number(a.reviewed) - Number(b.reviewed) || latestDay(a, b)),
}

/** The rows to list, in their order. A take found by its words shows its original; the Archive shows the take itself. */
export function getVisibleRecordings(state: LibraryState) {
  const { sidebarFilter, dateFilter } = state
  const found = getRecordingsBeforeDateFilter(state).filter(({ recordedAt }) =>
    matchesDateFilter(recordedAt, dateFilter),
  )
  // Folding also gets the recordings of the scope that the search didn't find, because the
  // original of a matching take often doesn't match itself.
  const rows =
    sidebarFilter === 'trash'
      ? found
      : foldTakesIntoOriginals(
          found,
          state.recordings.filter((recording) => matchesSidebar(recording, sidebarFilter)),
        )
  // Families are arranged after sorting; the other way round, the sort would pull them apart
  // again.
  return orderTakeFamilies(rows.toSorted(ORDERS[state.sort]))
}
