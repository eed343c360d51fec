import { addToList } from '../shared/addToList.ts'
import { NEW_RECORDING_TITLE, TIMESTAMP_TITLE } from '../shared/placeholderTitles.ts'

/** What the app itself calls a recording that nobody named. */
const DATED_TITLE = /^New Recording,/i

const isGeneric = (title: string) =>
  [TIMESTAMP_TITLE, NEW_RECORDING_TITLE, DATED_TITLE].some((pattern) => pattern.test(title))

/** A title without what tells one take from the next. */
const stemOf = (title: string) =>
  title
    .replace(/\s*\(\d+\)\s*$/, '')
    .replace(/\s*-\s*(draft|take|version|v)\s*\d+$/i, '')
    .replace(/\s+#\d+$/, '')
    .trim()
    .toLowerCase()

/** Names a song after its takes: by the title that several share, else by the first words of the first. */
export function suggestGroupName(titles: readonly (string | null)[]) {
  const usable = titles.map((title) => title?.trim() ?? '').filter((title) => title && !isGeneric(title))
  const [first] = usable
  if (first === undefined) return 'Untitled song'

  const byStem = new Map<string, string[]>()
  for (const title of usable) addToList(byStem, stemOf(title), title)
  const [shared = first, ...others] = [...byStem.values()].reduce((most, next) =>
    next.length > most.length ? next : most,
  )
  if (others.length > 0) return shared

  const words = stemOf(first).split(/\s+/)
  if (words.length < 2) return first
  return words
    .slice(0, 3)
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ')
}
