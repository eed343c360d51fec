import { linesOf } from '../shared/linesOf.ts'
import { APPLE_NOTES_EXPORT_FOLDER, folderLabel } from './noteFolders.ts'
import { AppleNotesAutomationError, runAppleScript } from './osascript.ts'
import {
  ATTACH_AUDIO_SCRIPT,
  CREATE_COPY_SCRIPT,
  LIST_COPY_IDS_SCRIPT,
  notOurs,
  READ_COPY_SCRIPT,
  UPDATE_COPY_SCRIPT,
} from './writerScripts.ts'

export interface WrittenNote {
  id: string
  /** "<account> / <folder>" */
  folder: string
  createdAt: string | null
  modifiedAt: string | null
}

/** How many attachments the note had, had then, and has in the end. */
export interface AttachAudioResult {
  before: number
  after: number
  final: number
  /** On which try the note was found, and how. */
  tries?: number
  via?: 'id' | 'folder'
  /** It was to be attached only to a note without any, and this one had some. */
  already?: true
  /** Notes didn't take the file, and nothing was added. */
  refused?: string
  /** What Notes calls the one that was added, where there was none before. */
  name?: string
}

const ANSWER_CHARS = 120

const failed = (message: string) => new AppleNotesAutomationError('failed', message)

/** Notes tells the time of this Mac's clock, without its zone. */
function dateIn(text = '') {
  const date = new Date(text.trim())
  return Number.isNaN(date.getTime()) ? null : date.toISOString()
}

export function parseWrittenNote(stdout: string): WrittenNote {
  const answer = stdout.trim()
  const [id = '', account = '', created, modified] = answer.split('\t')
  if (!id.trim()) {
    throw failed(`Notes did not report the note it wrote: ${answer.slice(0, ANSWER_CHARS)}`)
  }
  return {
    id: id.trim(),
    folder: folderLabel(account.trim() || 'iCloud', APPLE_NOTES_EXPORT_FOLDER),
    createdAt: dateIn(created),
    modifiedAt: dateIn(modified),
  }
}

export function parseAttachedAudio(stdout: string): AttachAudioResult {
  const answer = stdout.trim()
  const fields = answer.split('\t')
  const [kind] = fields
  const textFrom = (at: number) => fields.slice(at).join('\t')
  const count = (at: number) => {
    const text = fields[at] ?? ''
    if (!/^\d+$/.test(text)) throw failed(`Notes said something unexpected: ${answer}`)
    return Number(text)
  }
  const foundAt = (at: number) => {
    const [tries, via] = [Number(fields[at]), fields[at + 1]]
    return {
      ...(Number.isInteger(tries) && tries > 0 && { tries }),
      ...((via === 'id' || via === 'folder') && { via }),
    } as const
  }

  if (answer === 'not-ours') throw failed(notOurs(APPLE_NOTES_EXPORT_FOLDER))
  if (kind === 'note-missing' && fields.length > 1) {
    const where = `after ${fields[1]} tries, by its id or in the ${APPLE_NOTES_EXPORT_FOLDER} folder`
    throw failed(`Notes couldn't find the note ${where}: ${textFrom(3)} (${fields[2]})`)
  }
  if ((kind === 'already' || kind === 'attach-failed') && fields.length > 1) {
    const before = count(1)
    const told =
      kind === 'already' ? { already: true as const } : { refused: `${textFrom(5)} (${fields[4]})` }
    return { before, after: before, final: before, ...foundAt(2), ...told }
  }
  const name = textFrom(5)
  return { before: count(0), after: count(1), final: count(2), ...foundAt(3), ...(name && { name }) }
}

/** One copy came along, and nothing else changed. */
export const attachedOnce = ({ before, final }: AttachAudioResult) => final === before + 1

/**
 * All that the app ever writes in Notes: notes in a folder of its own. A body must be final before sound is attached, since a
 * new body takes the attachments away.
 */
export const appleNotesWriter = {
  /** The notes that are in the folder now. One that the user deleted isn't. */
  async existingIds(): Promise<ReadonlySet<string>> {
    const answer = await runAppleScript(LIST_COPY_IDS_SCRIPT, [APPLE_NOTES_EXPORT_FOLDER], {
      action: `read the ${APPLE_NOTES_EXPORT_FOLDER} folder in Apple Notes`,
    })
    const ids = linesOf(answer).map((line) => line.trim())
    return new Set(ids.filter(Boolean))
  },

  /** What the note holds now. */
  async read(noteId: string) {
    const answer = await runAppleScript(READ_COPY_SCRIPT, [noteId], {
      action: 'read the copy in Apple Notes',
    })
    const [attached = '', ...lines] = linesOf(answer)
    return { attachments: attached.split('\t').slice(1), text: lines.join('\n') }
  },

  /** Notes names the note after the first line of its body. */
  async create(html: string) {
    return parseWrittenNote(
      await runAppleScript(CREATE_COPY_SCRIPT, [html, APPLE_NOTES_EXPORT_FOLDER], {
        action: 'create the copy in Apple Notes',
      }),
    )
  },

  async update(noteId: string, html: string) {
    return parseWrittenNote(
      await runAppleScript(UPDATE_COPY_SCRIPT, [noteId, html, APPLE_NOTES_EXPORT_FOLDER], {
        action: 'update the copy in Apple Notes',
      }),
    )
  },

  async attachAudio(noteId: string, audioPath: string, { onlyIfNone = false } = {}) {
    const args = [noteId, audioPath, APPLE_NOTES_EXPORT_FOLDER, ...(onlyIfNone ? ['only-if-none'] : [])]
    return parseAttachedAudio(
      await runAppleScript(ATTACH_AUDIO_SCRIPT, args, { action: 'attach the audio in Apple Notes' }),
    )
  },
}
