import type { LibrarySlice } from '#shared/analyzeRun.ts'
import { formatSize } from '../../data/byteLabels.ts'
import { SETUP_WORDS, setupText } from '../../data/setupWords.ts'
import { memosLabel } from './describeLibrary.ts'

const roundTo = (step: number, value: number) => Math.round(value / step) * step

/** An estimate, as exact as it deserves. */
export function sliceTime(seconds: number, words = SETUP_WORDS) {
  const minutes = seconds / 60
  if (minutes < 1) return setupText(words, 'ready', 'timeUnderMinute')
  if (minutes < 60)
    return setupText(words, 'ready', 'timeMinutes', { n: roundTo(minutes < 10 ? 1 : 5, minutes) })
  const hours = minutes / 60
  return setupText(words, 'ready', 'timeHours', { n: roundTo(hours < 10 ? 0.5 : 1, hours) })
}

/** What a share of the library would mean: how many memos, and how much of them and of the user's time. */
export function sliceLines({ count, bytes, etaSeconds }: LibrarySlice, words = SETUP_WORDS) {
  const memos = memosLabel(count, words)
  // Where nothing waits there is no size to tell: the smallest one reads 1 MB.
  if (count === 0) return [memos]
  const size = formatSize(bytes)
  const amount =
    etaSeconds === null
      ? size
      : setupText(words, 'ready', 'sliceSizeTime', { size, time: sliceTime(etaSeconds, words) })
  return [memos, amount]
}
