import { Search } from 'lucide-react'
import type { ComponentProps } from 'react'

export const SearchBox = (props: ComponentProps<'input'>) => (
  <div className="relative">
    <Search aria-hidden className="pointer-events-none absolute top-2.25 left-2 size-3.5 text-faint" />
    <input
      autoComplete="off"
      spellCheck={false}
      className="field h-8 w-full pr-2 pl-7 [&::-webkit-search-cancel-button]:hidden"
      {...props}
    />
  </div>
)
