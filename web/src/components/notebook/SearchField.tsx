import type { Ref } from 'react'
import { SearchBox } from '../controls/SearchBox.tsx'

interface SearchFieldProps {
  search: string
  onSearch: (search: string) => void
  ref: Ref<HTMLInputElement>
}

export const SearchField = ({ search, onSearch, ref }: SearchFieldProps) => (
  <div data-help="notebook-filters/search">
    <SearchBox
      ref={ref}
      type="text"
      aria-label="Search recordings"
      placeholder="Search lyrics or titles…"
      value={search}
      onChange={(event) => onSearch(event.target.value)}
    />
  </div>
)
