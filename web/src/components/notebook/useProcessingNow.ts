import { useEffect, useState } from 'react'
import { fetchProcessingNow } from '../../data/api/processing.ts'

const ASK_AGAIN_MS = 1500

/** The recording that is being heard and written down by itself, in the background, or null. */
export function useProcessingNow() {
  const [id, setId] = useState<string | null>(null)
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    let isShown = true
    const ask = async () => {
      const now = await fetchProcessingNow()
      if (!isShown) return
      setId(now)
      timer = setTimeout(ask, ASK_AGAIN_MS)
    }
    void ask()
    return () => {
      isShown = false
      clearTimeout(timer)
    }
  }, [])
  return id
}
