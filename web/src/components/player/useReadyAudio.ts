import { useEffect } from 'react'
import { type RecordingFile, recordingAudioUrl } from '../../data/api/library.ts'

/** A track must stay open for so long, or going through the list would have every file read, or even converted. */
const STAYS_MS = 300

/** Has the browser read the beginning of a file that is probably played next, so that it then plays at once. */
export function useReadyAudio(file: RecordingFile | null) {
  const url = file && recordingAudioUrl(file)
  useEffect(() => {
    if (url === null) return
    const audio = new Audio()
    audio.preload = 'metadata'
    const staying = setTimeout(() => {
      audio.src = url
    }, STAYS_MS)
    return () => {
      clearTimeout(staying)
      // Or files that are still being converted would hold up all else that's asked of the server.
      audio.removeAttribute('src')
      audio.load()
    }
  }, [url])
}
