import { useState } from 'react'
import { fetchProcessingNow } from '../../data/api/processing.ts'
import { usePoll } from '../../lib/usePoll.ts'

const ASK_AGAIN_MS = 1500

/** The recording that is being heard and written down by itself, in the background, or null. */
export function useProcessingNow() {
  const [id, setId] = useState<string | null>(null)
  usePoll(async () => setId(await fetchProcessingNow()), ASK_AGAIN_MS)
  return id
}
