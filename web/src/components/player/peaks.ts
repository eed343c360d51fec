import { useEffect, useState } from 'react'
import { fetchRecordingPeaks, type RecordingFile, recordingAudioPath } from '../../data/api/library.ts'

type Peaks = readonly number[]

/** By the address of the file. A waveform is a short list, so each one that was opened stays for as long as the page. */
const known = new Map<string, Peaks>()
const asked = new Map<string, Promise<Peaks>>()

/** Views that ask for the same recording wait for one answer. One that failed is asked for again. */
export async function loadPeaks(file: RecordingFile): Promise<Peaks> {
  const path = recordingAudioPath(file)
  const there = known.get(path) ?? asked.get(path)
  if (there) return there
  const answer = fetchRecordingPeaks(file.id).then(({ peaks }) => {
    known.set(path, peaks)
    return peaks
  })
  asked.set(path, answer)
  return answer.finally(() => asked.delete(path))
}

/** A recording's loudness from start to end, from 0 to 1; null while it isn't there. */
export function usePeaks({ id, fileSizeBytes, durationSeconds }: RecordingFile, enabled = true) {
  const path = recordingAudioPath({ id, fileSizeBytes, durationSeconds })
  const [settledPath, setSettledPath] = useState<string | null>(null)
  const peaks = known.get(path) ?? null
  const asks = enabled && !peaks

  useEffect(() => {
    if (!asks) return
    let isShown = true
    const settle = () => {
      if (isShown) setSettledPath(path)
    }
    loadPeaks({ id, fileSizeBytes, durationSeconds }).then(settle, settle)
    return () => {
      isShown = false
      setSettledPath(null)
    }
  }, [id, fileSizeBytes, durationSeconds, path, asks])

  return { peaks, loading: asks && settledPath !== path }
}

/** At most `count` bars, each as high as the highest value of its stretch. */
export function downsamplePeaks(values: readonly number[], count: number): readonly number[] {
  if (values.length <= count) return values
  const edge = (bar: number) => Math.floor((bar * values.length) / count)
  return Array.from({ length: count }, (_, bar) => Math.max(0, ...values.slice(edge(bar), edge(bar + 1))))
}
