/*
 * Turns the state of a sync pass into a label, a detail and a fraction. The phase picks the words,
 * and copying has a function of its own because it can count bytes as well as files. A total of 0
 * is taken as not known yet, and is checked before each division, so a fraction is never NaN.
 */
import type { PassProgressState } from '#shared/containerSync.ts'
import { compactSizeLabel } from './byteLabels.ts'
import { countOf } from './countOf.ts'

interface SyncProgressWords {
  /**
   * Null only where there is no pass.
   */
  label: string | null
  detail: string | null
  /** From 0 to 1; null as long as nobody can say. */
  fraction: number | null
}

const words = (label: string | null, detail: string | null = null, fraction: number | null = null) => ({
  label,
  detail,
  fraction,
})

function copyingWords({ filesDone, filesTotal, bytesDone, bytesTotal }: PassProgressState) {
  const label = 'Copying recordings from iCloud'
  if (filesTotal === 0) return words(label)
  const files = `${filesDone} of ${countOf(filesTotal, 'recording')}`
  // Without a byte total the files give the fraction: 3 of 10 makes 0.3.
  if (bytesTotal === 0) return words(label, files, filesDone / filesTotal)
  const size = `${compactSizeLabel(bytesDone)} of ${compactSizeLabel(bytesTotal)}`
  // Recordings differ in size, so bytes tell the progress better than files once their total is
  // known.
  return words(label, `${files} · ${size}`, bytesDone / bytesTotal)
}

/** How far the exchange with the phone is. */
export function syncProgressWords(progress: PassProgressState | null): SyncProgressWords {
  if (!progress) return words(null)
  const { filesDone, filesTotal, recordings } = progress
  switch (progress.phase) {
    case 'starting':
      return words('Starting sync')
    case 'reading':
      return filesTotal > 0
        ? words('Reading iPhone sync log', `${filesDone} of ${filesTotal} files`, filesDone / filesTotal)
        : words('Reading iPhone sync log')
    case 'merging':
      return words('Merging changes')
    case 'writing':
      // Only null leaves the detail out; a count of 0 is still a count.
      return words('Updating library', recordings === null ? null : countOf(recordings, 'recording'))
    case 'copying':
      return copyingWords(progress)
    case 'finishing':
      return words('Finishing')
  }
}
