import { LoaderCircle } from 'lucide-react'

/** Stands beside the words that say what is being done. */
export const Spinner = () => (
  <LoaderCircle aria-hidden className="size-4 animate-spin motion-reduce:animate-none" />
)
