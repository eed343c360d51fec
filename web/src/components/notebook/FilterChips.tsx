import { FileText } from 'lucide-react'
import type { ReactNode, Ref } from 'react'
import type { Edition } from '#shared/edition.ts'
import { notebookFiltersHelpId } from '../../data/edition.ts'
import { archive, hold, keep } from '../../state/trackCommands.ts'
import { NotebookButton } from '../controls/NotebookButton.tsx'
import { type BucketCounts, type BucketKey, bucketsFor } from './memoFilters.ts'

const ICONS: Record<BucketKey, ReactNode> = {
  backlog: null,
  keep: <keep.Icon aria-hidden />,
  maybe: <hold.Icon aria-hidden />,
  text: <FileText aria-hidden />,
  trash: <archive.Icon aria-hidden />,
}

const digitsOf = (count: number) => String(count).length

interface FilterChipsProps {
  counts: BucketCounts
  /** Without any filter. Room is kept for their digits, so that typing a search moves no chip. */
  mostCounts: BucketCounts
  bucket: BucketKey
  edition: Edition | null
  onBucket: (bucket: BucketKey) => void
  ref: Ref<HTMLFieldSetElement>
}

export function FilterChips({ counts, mostCounts, bucket, edition, onBucket, ref }: FilterChipsProps) {
  return (
    <fieldset
      ref={ref}
      aria-label="Filter recordings"
      data-help={notebookFiltersHelpId(edition)}
      className="flex w-max gap-1"
    >
      {bucketsFor(edition).map(({ key, label }) => (
        <NotebookButton
          key={key}
          variant="chip"
          aria-pressed={key === bucket}
          style={{ marginRight: `${digitsOf(mostCounts[key]) - digitsOf(counts[key])}ch` }}
          onClick={() => onBucket(key)}
        >
          {ICONS[key]}
          {label}
          <span className="chip-count">{counts[key]}</span>
        </NotebookButton>
      ))}
    </fieldset>
  )
}
