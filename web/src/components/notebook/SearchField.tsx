/*
 * A search box whose words belong to the parent: typing, Escape and the clear button all just
 * report the new search.
 */
import { X } from 'lucide-react'
import type { KeyboardEvent, RefObject } from 'react'
import { NotebookButton } from '../controls/NotebookButton.tsx'
import { SearchBox } from '../controls/SearchBox.tsx'

interface SearchFieldProps {
  search: string
  onSearch: (search: string) => void
  ref: RefObject<HTMLInputElement | null>
}

export function SearchField({ search, onSearch, ref }: SearchFieldProps) {
  const press = (event: KeyboardEvent) => {
    // Escape counts only when there is something to clear. While an input method is composing, the
    // key belongs to that, and in an empty field it's left for others to handle.
    if (event.key !== 'Escape' || event.nativeEvent.isComposing || !search) return
    // It would end the selection, too.
    event.preventDefault()
    onSearch('')
  }
  // The button vanishes with the last words, and the focus would go with it, so the field takes
  // it.
  const clear = () => {
    onSearch('')
    ref.current?.focus()
  }
  return (
    <div data-help="notebook-filters/search" className="relative">
      <SearchBox
        ref={ref}
        type="text"
        className="pr-8"
        aria-label="Search recordings"
        placeholder="Search lyrics or titles…"
        value={search}
        onChange={(event) => onSearch(event.target.value)}
        onKeyDown={press}
      />
      {search && (
        <NotebookButton
          size="icon"
          aria-label="Clear search"
          className="absolute top-0.5 right-0.5"
          onClick={clear}
        >
          <X aria-hidden className="size-3.5" />
        </NotebookButton>
      )}
    </div>
  )
}
