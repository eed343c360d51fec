/*
 * Lays a magnifier over the left padding of an input; it ignores the pointer, so that a click on
 * it reaches the field. Other props of the caller come last and win over the defaults.
 */
import { Search } from 'lucide-react'
import type { ComponentProps } from 'react'
import { mergeClassNames } from '../../lib/classNames.ts'

export const SearchBox = ({ className, ...input }: ComponentProps<'input'>) => (
  <div className="relative">
    <Search aria-hidden className="pointer-events-none absolute top-2.25 left-2 size-3.5 text-faint" />
    <input
      autoComplete="off"
      spellCheck={false}
      className={mergeClassNames(
        'field h-8 w-full pr-2 pl-7 [&::-webkit-search-cancel-button]:hidden',
        className,
      )}
      {...input}
    />
  </div>
)
