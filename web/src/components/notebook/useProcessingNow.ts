import { useRef, useState } from 'react'
import { fetchProcessingNow } from '../../data/api/processing.ts'
import { usePoll } from '../../lib/usePoll.ts'
import { pauseInUse } from '../../lib/windowUse.ts'

const ASK_AGAIN_MS = 1500

/** The recording that is being heard and written down by itself, in the background, or null. */
export function useProcessingNow() {
  const [id, setId] = useState<string | null>(null)
  const isBusy = useRef(false)
  usePoll(
    async () => {
      const now = await fetchProcessingNow()
      isBusy.current = now !== null
      setId(now)
    },
    () => (isBusy.current ? ASK_AGAIN_MS : pauseInUse(ASK_AGAIN_MS)),
  )
  return id
}
