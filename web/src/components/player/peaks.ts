import { useEffect, useState } from 'react'
import { fetchRecordingPeaks } from '../../data/api/library.ts'

type Peaks = readonly number[]

/** A waveform is a short list, so each one that was opened stays for as long as the page. */
const known = new Map<string, Peaks>()
const asked = new Map<string, Promise<Peaks>>()

/** Views that ask for the same recording wait for one answer. One that failed is asked for again. */
export async function loadPeaks(id: string): Promise<Peaks> {
  const there = known.get(id) ?? asked.get(id)
  if (there) return there
  const answer = fetchRecordingPeaks(id).then(({ peaks }) => {
    known.set(id, peaks)
    return peaks
  })
  asked.set(id, answer)
  return answer.finally(() => asked.delete(id))
}

/** A recording's loudness from start to end, from 0 to 1; null while it isn't there. */
export function usePeaks(id: string | null, enabled = true) {
  const [settledId, setSettledId] = useState<string | null>(null)
  const peaks = (id !== null && known.get(id)) || null
  const asks = enabled && id !== null && !peaks

  useEffect(() => {
    if (!asks) return
    let isShown = true
    const settle = () => {
      if (isShown) setSettledId(id)
    }
    loadPeaks(id).then(settle, settle)
    return () => {
      isShown = false
      setSettledId(null)
    }
  }, [id, asks])

  return { peaks, loading: asks && settledId !== id }
}

/** At most `count` bars, each as high as the highest value of its stretch. */
export function downsamplePeaks(values: readonly number[], count: number): readonly number[] {
  if (values.length <= count) return values
  const edge = (bar: number) => Math.floor((bar * values.length) / count)
  return Array.from({ length: count }, (_, bar) => Math.max(0, ...values.slice(edge(bar), edge(bar + 1))))
}
