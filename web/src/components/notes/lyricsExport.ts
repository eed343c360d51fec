import type { LyricsExportStatus } from '#shared/notesExport.ts'
import { appName } from '../../data/appName.ts'
import { countOf } from '../../data/countOf.ts'
import { audioMissedLine, besideChangedLine } from './sendToNotes.ts'

/** How far the export is or how it went; null when there is nothing to tell. */
export function lyricsExportLine(status: LyricsExportStatus | null) {
  if (!status || status.state === 'idle') return null
  const { state, total, done, created, updated, unchanged, failed, error } = status
  if (state === 'running') return total > 0 ? `Exporting ${done} of ${total}…` : 'Exporting…'
  if (state === 'failed') return error ?? 'The export failed.'
  if (total === 0) return 'No tracks have lyrics yet.'
  const parts = [
    created > 0 && `${created} new`,
    updated > 0 && `${updated} updated`,
    unchanged > 0 && `${unchanged} unchanged`,
  ].filter(Boolean)
  // In Notes its folder keeps the spelling that it was made with.
  const folder = appName.get().replace('Pellucrane', 'PelluCrane')
  const written = `${countOf(total - failed, 'note')} in the ${folder} folder in Apple Notes`
  const outcome = parts.length ? `: ${parts.join(', ')}` : ''
  const missed = failed > 0 ? ` ${countOf(failed, 'track')} could not be written.` : ''
  const more = [audioMissedLine(status.soundless), besideChangedLine(status.besideChanged)]
  return [`${written}${outcome}.${missed}`, ...more].filter(Boolean).join(' ')
}
