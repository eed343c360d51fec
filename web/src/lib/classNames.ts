import { type ClassValue, clsx } from 'clsx'
import { extendTailwindMerge } from 'tailwind-merge'

// Our own names for sizes; it would take `text-body` for a colour and drop one of the two.
const merge = extendTailwindMerge({
  extend: {
    theme: {
      text: ['small', 'body', 'words', 'title'],
      radius: ['control', 'panel'],
      shadow: ['panel'],
    },
  },
})

/** One class list, in which a later class takes the place of an earlier one that says the same thing differently. */
export const mergeClassNames = (...parts: ClassValue[]) => merge(clsx(parts))
