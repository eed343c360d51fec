import { clsx } from 'clsx'
import { MONTH_NAMES } from '#shared/dates.ts'
import type { Edition } from '#shared/edition.ts'
import { countOf } from '../../data/countOf.ts'
import { NotebookButton } from '../controls/NotebookButton.tsx'
import { type BucketCounts, type BucketKey, bucketsFor, type NotebookFilter } from './memoFilters.ts'

const EMPTY_LIST_TEXT: Record<BucketKey, string> = {
  backlog: 'Nothing waiting in the backlog.',
  keep: 'No keepers yet — mark a recording with the heart.',
  maybe: 'Nothing held for another listen.',
  text: 'No text-only tracks.',
  trash: 'Archive is empty.',
}

/** " in March 2026", or nothing for all dates. */
function dateWords({ year, month }: NotebookFilter) {
  const named = [month !== 'all' && MONTH_NAMES[Number(month) - 1], year !== 'all' && year].filter(Boolean)
  return named.length ? ` in ${named.join(' ')}` : ''
}

const notListedText = (count: number) =>
  count === 1 ? '1 older memo isn’t shown.' : `${count.toLocaleString()} older memos aren’t shown.`

interface ListEndProps {
  isEmpty: boolean
  filter: NotebookFilter
  /** What each chip shows now, and which one would show how many more. */
  counts: BucketCounts
  elsewhere: { bucket: BucketKey; count: number } | null
  /** The oldest that the user did nothing with: the list of a very large library has none of them. */
  notListed: number
  edition: Edition | null
  onFilter: (change: Partial<NotebookFilter>) => void
}

/**
 * Stands under the rows: why there are none, the way to those that the dates or the chip hide, and how many there are that
 * no filter shows.
 */
export function ListEnd({ isEmpty, filter, counts, elsewhere, notListed, edition, onFilter }: ListEndProps) {
  // Whatever the user sorted is listed, however old it is. Only a search may have meant one of the others.
  const lacksOldest =
    notListed > 0 && (filter.bucket === 'backlog' || (isEmpty && filter.search.trim() !== ''))
  const nameOf = (bucket: BucketKey) => bucketsFor(edition).find(({ key }) => key === bucket)?.label
  const isFoundBeside = Object.values(counts).some((count) => count > 0)
  const chip = isFoundBeside ? ` under ${nameOf(filter.bucket)}` : ''
  const isShown = isEmpty || elsewhere !== null || lacksOldest
  return (
    <div
      className={clsx(
        'relative grid justify-items-center gap-3 px-4 text-center text-soft',
        isShown && 'py-6',
      )}
    >
      {/* Always there, also under a long list, or nobody would be told once that is empty. */}
      <p role="status" className="empty:absolute">
        {isEmpty &&
          (filter.search.trim()
            ? `Nothing${chip} matches${dateWords(filter)}.`
            : EMPTY_LIST_TEXT[filter.bucket])}
      </p>
      {elsewhere && (
        <NotebookButton
          variant="tool"
          size="sm"
          onClick={() => onFilter({ bucket: elsewhere.bucket, year: 'all', month: 'all' })}
        >
          Show {countOf(elsewhere.count, 'recording')}{' '}
          {elsewhere.bucket === filter.bucket ? 'from other dates' : `under ${nameOf(elsewhere.bucket)}`}
        </NotebookButton>
      )}
      {lacksOldest && <p>{notListedText(notListed)}</p>}
    </div>
  )
}
