import { Clock, FileText, Heart } from 'lucide-react'
import type { ReactNode, Ref } from 'react'
import type { Edition } from '#shared/edition.ts'
import { notebookFiltersHelpId } from '../../data/edition.ts'
import { ARCHIVE_ICON_CLASS, ArchiveIcon } from '../ArchiveIcon.tsx'
import { type BucketKey, bucketsFor } from './memoFilters.ts'
import { NotebookButton } from './NotebookButton.tsx'

const ICONS: Record<BucketKey, ReactNode> = {
  backlog: null,
  keep: <Heart aria-hidden />,
  maybe: <Clock aria-hidden />,
  text: <FileText aria-hidden />,
  trash: <ArchiveIcon aria-hidden className={ARCHIVE_ICON_CLASS} />,
}

type Counts = Readonly<Record<BucketKey, number>>

interface FilterChipsProps {
  counts: Counts
  /** Without any filter. Their digits are kept free, so that typing a search moves no chip. */
  mostCounts: Counts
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
        <NotebookButton key={key} variant="chip" aria-pressed={key === bucket} onClick={() => onBucket(key)}>
          {ICONS[key]}
          {label}
          <span className="chip-count" style={{ minWidth: `${String(mostCounts[key]).length}ch` }}>
            {counts[key]}
          </span>
        </NotebookButton>
      ))}
    </fieldset>
  )
}
