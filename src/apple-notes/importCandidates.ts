/*
 * Picks the notes worth offering for import and puts them in order. The import states and the
 * notes with a recording are read once, up front; then each note outside the trash is either
 * dropped or turned into one candidate. Sorting comes last, by rank and then by the higher score.
 */
import type { ReadableIndex } from '../database/access.ts'
import { listAppleNotes } from '../database/appleNotes.ts'
import { effectiveLyricVerdict } from '../database/lyricVerdict.ts'
import { listNoteIdsWithRecording, listNoteImportStates } from '../database/noteImports.ts'
import type { ImportCandidate } from '../shared/notesImport.ts'
import { isBlank } from './noteTitles.ts'
import { noteWords } from './noteWords.ts'

const VERDICTS = ['lyrics', 'maybe', 'not'] as const

/**
 * Lower comes first: 0 for lyrics, 1 for maybe, 2 for not, and 3 for a note removed before,
 * whatever its verdict.
 */
const rankOf = ({ verdict, removedBefore }: ImportCandidate) =>
  removedBefore ? VERDICTS.length : VERDICTS.indexOf(verdict)

/**
 * The notes that could become words-only tracks, likely lyrics first: not those that are here already, as a track or as the
 * words of a recording. Without `all`, only those that may be lyrics.
 */
export function importCandidates(index: ReadableIndex, { all = false } = {}) {
  const imports = listNoteImportStates(index)
  const withRecording = listNoteIdsWithRecording(index)
  const candidates = listAppleNotes(index, { excludeTrashed: true }).flatMap((note): ImportCandidate[] => {
    const { noteId, folder, modifiedAt } = note
    const imported = imports.get(noteId)
    const verdict = effectiveLyricVerdict(note) ?? 'not'
    // The state 'removed' doesn't count as being here, so such a note is offered again, but
    // unticked and at the end.
    const isHere = note.derivedFromNoteId || withRecording.has(noteId) || (imported && imported !== 'removed')
    if (isHere || (verdict === 'not' && !all)) return []
    const [firstLine = '', secondLine = ''] = noteWords(note)
      .split('\n')
      .filter((line) => !isBlank(line))
    const removedBefore = imported === 'removed'
    return [
      {
        noteId,
        title: note.title?.trim() || firstLine || 'Untitled',
        firstLine,
        secondLine,
        folder,
        modifiedAt,
        score: note.lyricScore ?? 0,
        verdict,
        ticked: verdict === 'lyrics' && !removedBefore,
        removedBefore,
      },
    ]
  })
  return candidates.sort((a, b) => rankOf(a) - rankOf(b) || b.score - a.score)
}
