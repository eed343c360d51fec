import { Search } from 'lucide-react'
import type { Ref } from 'react'

interface SearchFieldProps {
  search: string
  onSearch: (search: string) => void
  ref: Ref<HTMLInputElement>
}

export const SearchField = ({ search, onSearch, ref }: SearchFieldProps) => (
  <div data-help="notebook-filters/search" className="relative">
    <Search aria-hidden className="pointer-events-none absolute top-2.25 left-2 size-3.5 text-faint" />
    <input
      ref={ref}
      type="text"
      aria-label="Search recordings"
      placeholder="Search lyrics or titles…"
      autoComplete="off"
      spellCheck={false}
      className="field h-8 w-full pr-2 pl-7"
      value={search}
      onChange={(event) => onSearch(event.target.value)}
    />
  </div>
)
