import { existsSync } from 'node:fs'
import { copyFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { attachToNote, type WrittenOutcome } from '../apple-notes/writeNote.ts'
import { type AttachAudioResult, attachedOnce } from '../apple-notes/writer.ts'
import { logger } from '../diagnostics/logger.ts'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import type { Library } from '../library/library.ts'
import { shareTempDir } from '../share/shareTempDir.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { safeFileStem } from '../shared/fileStem.ts'
import type { NoteAudioResult } from '../shared/notesExport.ts'
import { isWordsOnlyId } from '../shared/sourceIds.ts'
import { videoSaveDir } from '../video/downloads.ts'
import { writeTrackM4a } from '../video/trackM4a.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import type { ServerState } from './serverState.ts'

/** The recording's file, or why there is none to attach. */
async function findAudio(library: Library, recording: VoiceMemoRecord) {
  if (isWordsOnlyId(recording.sourceId)) return { path: null, reason: 'words_only_track' }
  try {
    const path = await library.resolveAudio(recording)
    return path ? { path } : { path, reason: 'audio_missing' }
  } catch (error) {
    return { path: null, reason: 'audio_unresolved', error: errorMessage(error) }
  }
}

export async function hasNoteAudio({ library }: ServerState, sourceId: string) {
  const recording = await library.findWhole(sourceId)
  const found = recording && (await findAudio(library, recording))
  return Boolean(found?.path && existsSync(found.path))
}

/** What came of attaching the file from where it was made, and from the Downloads folder when Notes refused that. */
interface Attempts {
  temp: AttachAudioResult
  downloads?: AttachAudioResult
}

/** Notes reads the file by itself, and may not get at the system's temporary folder. */
async function attach(
  audioPath: string,
  attachFrom: (path: string) => Promise<AttachAudioResult>,
): Promise<Attempts> {
  const temp = await attachFrom(audioPath)
  if (!temp.refused) return { temp }
  const copyAndAttach = async (folder: string) => {
    const copy = join(folder, basename(audioPath))
    await copyFile(audioPath, copy)
    return attachFrom(copy)
  }
  return { temp, downloads: await withTempFolder('.pellucrane-notes-', copyAndAttach, videoSaveDir()) }
}

function failureOf({ refused, before, final }: AttachAudioResult) {
  if (refused) return `Notes wouldn't take the file: ${refused}`
  return `Notes held ${before} attachment(s) before and ${final} after.`
}

/** Adds the recording's sound to its note, which is written by now. What goes wrong is told, but the words are sent. */
export async function sendNoteAudio(
  { library, withIndex }: ServerState,
  recording: VoiceMemoRecord,
  { outcome, noteId }: WrittenOutcome,
  title: string,
): Promise<NoteAudioResult> {
  const told = { sourceId: recording.sourceId, noteOutcome: outcome }
  logger.info('notes.send', told)
  const { path: audioPath, ...why } = await findAudio(library, recording)
  if (!audioPath) {
    logger.info('notes.audio_skipped', { ...told, ...why })
    return { audio: 'none' }
  }

  const fail = (audioError: string, attempts = {}): NoteAudioResult => {
    logger.warn('notes.audio_failed', { ...told, ...attempts, reason: audioError })
    return { audio: 'failed', audioError }
  }
  try {
    const work = async (folder: string) => {
      // Named after the track, since Notes shows the file's name.
      const file = join(folder, `${safeFileStem(title)}.m4a`)
      await writeTrackM4a(audioPath, file, () => {})
      // A note that wasn't written anew may have its sound from before.
      return attach(file, (path) => attachToNote(withIndex, noteId, path, outcome === 'unchanged'))
    }
    const attempts = await withTempFolder(`notes-${Date.now()}-`, work, shareTempDir())
    const last = attempts.downloads ?? attempts.temp
    if (last.already) {
      logger.info('notes.audio_skipped', { ...told, ...attempts, reason: 'note_has_attachments' })
      return { audio: 'unchanged' }
    }
    if (!attachedOnce(last)) return fail(failureOf(last), attempts)
    logger.info('notes.audio_attached', { ...told, ...attempts })
    return { audio: 'attached' }
  } catch (error) {
    return fail(errorMessage(error))
  }
}
