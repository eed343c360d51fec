import { useEffect, useRef, useState } from 'react'
import { trackKey } from '../../data/trackKey.ts'
import { isFocusLost } from '../../lib/lostFocus.ts'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import type { Memo } from './memos.ts'

/** Where a lost focus goes: to Stop, to the open row, or where the list is hidden to Play, or to words without a sound. */
const GOES_TO = [
  '.record-button[data-recording]',
  '[data-id][aria-pressed="true"]',
  '.play-button',
  '.lyric-lines',
]

function findFocus() {
  for (const place of GOES_TO) {
    if (isFocusLost()) document.querySelector<HTMLElement>(place)?.focus({ preventScroll: true })
  }
}

/** Sorting a track opens the next one under buttons that look the same. Whoever can't see that is told. */
export function OpenedTrack({ open }: { open: Memo | null }) {
  const id = open && trackKey(open.recording)
  const title = open?.recording.title ?? ''
  const [told, setTold] = useState<{ id: string; title: string } | null>(null)
  // Taken away first, a title is told anew also where the next track has the same.
  if (told && (told.id !== id || told.title !== title)) setTold(null)

  const lastId = useRef(id)
  const tell = useStableCallback(() => {
    findFocus()
    const isAnother = id !== lastId.current
    lastId.current = id
    // A row that has the focus is read out anyway.
    if (isAnother && id !== null && !document.activeElement?.matches('[data-id]')) setTold({ id, title })
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: each time another track opens
  useEffect(tell, [id])

  return (
    <p role="status" className="sr-only">
      {told?.title}
    </p>
  )
}
