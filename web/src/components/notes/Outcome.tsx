import { CircleAlert } from 'lucide-react'
import { useEffect, useRef } from 'react'

/** How something goes, under what began it. It takes no room before that, and may then be out of sight. */
export function Outcome({ text, isError }: { text: string | null; isError: boolean }) {
  const line = useRef<HTMLParagraphElement>(null)
  const isSaid = text !== null
  useEffect(() => {
    if (isSaid) line.current?.scrollIntoView({ block: 'nearest' })
  }, [isSaid])
  return (
    <p
      ref={line}
      role="status"
      className={`empty:absolute ${isError ? 'font-medium select-text' : 'text-soft'}`}
    >
      {isError && <CircleAlert aria-hidden className="mr-1 mb-0.5 inline size-3" />}
      {text}
    </p>
  )
}
