import type { AppleNoteRow } from '../database/appleNotes.ts'
import type { TranscriptRow } from '../shared/transcript.ts'
import { workingVersionHtml } from './lyricNoteHtml.ts'
import type { NoteFormatting } from './noteFormatting.ts'
import { isBlank } from './noteTitles.ts'
import { buildNoteHtml, hasChords, type NoteRecording, type NoteTranscript } from './trackNoteHtml.ts'
import { type LyricNoteItem, noteContentHash } from './writeNote.ts'

export interface LyricExportTrack extends NoteRecording {
  sourceId: string
  madeOn: string
  archived: boolean
  transcript: (NoteTranscript & Pick<TranscriptRow, 'status'>) | null | undefined
}

/** A note for each track that has words. A chart of chords alone is worth one, too. */
export const lyricNoteItems = (tracks: readonly LyricExportTrack[]) =>
  tracks.flatMap(({ sourceId, madeOn, archived, transcript, ...recording }): LyricNoteItem[] => {
    if (archived || transcript?.status !== 'ready') return []
    if (!transcript.segments.some((line) => !isBlank(line.text) || hasChords(line))) return []
    const note = buildNoteHtml(recording, transcript)
    return [{ sourceId, madeOn, ...note, contentHash: noteContentHash(note.html) }]
  })

const VIA_PELLUCRANE = '(via Pellucrane)'
/** As earlier versions wrote it. */
const VIA_PELLUCRANE_BEFORE = '(via PelluCrane)'

const ownTitle = (title: string | null) => title?.trim() || 'Untitled note'

/** Nobody shall take a working version for the note that it came from. */
export function viaPelluCraneTitle(title: string | null) {
  const name = ownTitle(title)
  if (name.endsWith(VIA_PELLUCRANE)) return name
  const unmarked = name.endsWith(VIA_PELLUCRANE_BEFORE) ? name.slice(0, -VIA_PELLUCRANE_BEFORE.length) : name
  return `${unmarked.trimEnd()} ${VIA_PELLUCRANE}`
}

/** The ids that Notes gives. The app's own begin otherwise. */
const isNotesId = (noteId: string) => noteId.startsWith('x-coredata://')

export const workingVersionItems = (notes: readonly (AppleNoteRow & NoteFormatting)[]) =>
  notes
    .filter(({ derivedFromNoteId }) => derivedFromNoteId)
    .map((note): LyricNoteItem => {
      const { noteId } = note
      const title = viaPelluCraneTitle(note.title)
      const html = workingVersionHtml({ ...note, title: ownTitle(note.title) }, title)
      return {
        sourceId: `note:${noteId}`,
        title,
        html,
        contentHash: noteContentHash(html),
        ...(isNotesId(noteId) && { adoptNoteId: noteId }),
      }
    })
