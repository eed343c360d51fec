/*
 * Turns a library summary into one sentence, choosing among the setup texts by the count and by
 * which years are known, and filling in the labels for count and size.
 */
import type { LibrarySummary } from '#shared/analyzeRun.ts'
import { formatSize } from '../../data/byteLabels.ts'
import { SETUP_WORDS, setupPlainText, setupText } from '../../data/setupWords.ts'

/** As many memos, in words. */
export const memosLabel = (count: number, words = SETUP_WORDS) =>
  setupText(words, 'common', count === 1 ? 'memo' : 'memos', { n: count.toLocaleString() })

/** What was found in Voice Memos, in one sentence. */
export function describeLibrary(
  { count, earliestYear, latestYear, totalBytes }: LibrarySummary,
  words = SETUP_WORDS,
) {
  // Comes first, so that an empty library gets its own text whatever its years and size say.
  if (count === 0) return setupPlainText(setupText(words, 'voiceMemos', 'empty'))
  const found = { memos: memosLabel(count, words), size: formatSize(totalBytes) }
  // Each year stands in for the other: null and 2026 become 2026 and 2026, told as one year. Both
  // stay null only when neither is known.
  const first = earliestYear ?? latestYear
  const last = latestYear ?? earliestYear
  if (first === null || last === null) return setupText(words, 'voiceMemos', 'foundUndated', found)
  return first === last
    ? setupText(words, 'voiceMemos', 'foundOneYear', { ...found, first })
    : setupText(words, 'voiceMemos', 'foundSpan', { ...found, first, last })
}
