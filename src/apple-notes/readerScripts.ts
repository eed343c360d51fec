import { IMPORT_AUDIO_EXTENSIONS } from '../shared/audioExtensions.ts'
import { EXPORT_FOLDERS, FOLDER_SEPARATOR } from './noteFolders.ts'
import { RECENTLY_DELETED } from './recentlyDeleted.ts'

/**
 * Visits the folders of every account, and theirs one level deep, but for what is deleted, and for our own unless they're asked
 * for. Whatever doesn't answer is passed over and told in `unread`, except Notes itself. What is deleted lies in the `bins`.
 */
const WALK_FOLDERS_JS = `
const EXPORT_FOLDERS = ${JSON.stringify(EXPORT_FOLDERS)}
const RECENTLY_DELETED = ${JSON.stringify(RECENTLY_DELETED)}
const unread = []
const bins = []

function attempt(what, read) {
  try {
    return read()
  } catch (error) {
    unread.push(what)
    return null
  }
}

function* eachFolder(notes, { withExportFolders = false } = {}) {
  const accounts = notes.accounts()
  if (accounts.length === 0) unread.push('every account')
  for (const account of accounts) {
    const accountName = attempt('an account', () => account.name())
    if (accountName === null) continue
    const described = (folder) => {
      const name = attempt('a folder in ' + accountName, () => folder.name())
      if (name === null) return null
      const isBin = RECENTLY_DELETED.includes(name.toLowerCase())
      if (isBin) bins.push(folder)
      const isOurs = EXPORT_FOLDERS.includes(name)
      if (isBin || (isOurs && !withExportFolders)) return null
      return { folder, name, label: accountName + ${JSON.stringify(FOLDER_SEPARATOR)} + name }
    }
    for (const folder of attempt('the folders in ' + accountName, () => account.folders()) ?? []) {
      const outer = described(folder)
      if (!outer) continue
      yield outer
      for (const inner of attempt('the folders in ' + outer.label, () => folder.folders()) ?? []) {
        const found = described(inner)
        if (found) yield found
      }
    }
  }
}
`

/**
 * Reads several properties of all notes in a folder, each at once. Notes lists first what changed last, so a note that is
 * written meanwhile moves the others, and they would get each other's words. Null when the folder doesn't answer.
 */
const READ_TOGETHER_JS = `
function readTogether(label, notes, read) {
  for (let tries = 0; tries < 3; tries++) {
    const ids = attempt(label, () => notes.id())
    if (!ids || ids.length === 0) return ids && { ids }
    const values = attempt(label, read)
    if (!values) return null
    if (JSON.stringify(attempt(label, () => notes.id())) === JSON.stringify(ids)) return { ids, ...values }
  }
  unread.push(label)
  return null
}
`

export const LIST_FOLDERS_SCRIPT = `${WALK_FOLDERS_JS}
JSON.stringify(Array.from(new Set(Array.from(eachFolder(Application('Notes')), ({ label }) => label))))
`

/** Takes a folder's name, or an empty text for every folder. */
export const LIST_NOTES_SCRIPT = `${WALK_FOLDERS_JS}${READ_TOGETHER_JS}
function attachmentNames(folder) {
  try {
    return folder.notes.attachments.name()
  } catch (error) {
    return []
  }
}

function pellucraneRun([filter]) {
  const wanted = filter.trim().toLowerCase()
  const textOf = (date) => (date ? date.toISOString() : '')
  const notes = new Map()
  const reached = []
  for (const { folder, name, label } of eachFolder(Application('Notes'))) {
    const isPassedOver = wanted && name.trim().toLowerCase() !== wanted
    const all = isPassedOver
      ? { ids: [] }
      : readTogether(label, folder.notes, () => ({
          names: folder.notes.name(),
          modified: folder.notes.modificationDate(),
          created: folder.notes.creationDate(),
          attachments: attachmentNames(folder),
        }))
    if (!all) continue
    reached.push(label)
    for (const [index, id] of all.ids.entries()) {
      if (!id || notes.has(id)) continue
      notes.set(id, {
        id,
        name: all.names[index] ?? '',
        modificationDate: textOf(all.modified[index]),
        creationDate: textOf(all.created[index]),
        attachmentNames: (all.attachments[index] ?? []).filter(Boolean),
        folder: label,
      })
    }
  }
  const deleted = bins.flatMap((bin) => attempt('what is deleted', () => bin.notes.id()) ?? [])
  return JSON.stringify({ notes: Array.from(notes.values()), reached, deleted, unread })
}
`

/**
 * Takes the ids of notes. The reply to one question has a limit, which a large folder of long notes exceeds: then each note
 * is read by itself, and one that still can't be read says why.
 */
export const FETCH_BODIES_SCRIPT = `${WALK_FOLDERS_JS}${READ_TOGETHER_JS}
function readAlone(notes, id) {
  try {
    const note = notes.byId(id)
    return { id, bodyHtml: note.body() ?? '', plaintext: note.plaintext() ?? '' }
  } catch (error) {
    return { id, error: String(error) }
  }
}

function pellucraneRun(ids) {
  const wanted = new Set(ids)
  const bodies = []
  for (const { folder, label } of eachFolder(Application('Notes'))) {
    const here = (attempt(label, () => folder.notes.id()) ?? []).filter((id) => wanted.has(id))
    if (here.length === 0) continue
    const all = readTogether(label, folder.notes, () => ({
      html: folder.notes.body(),
      text: folder.notes.plaintext(),
    }))
    for (const id of here) {
      if (!wanted.delete(id)) continue
      const index = all ? all.ids.indexOf(id) : -1
      bodies.push(
        index < 0
          ? readAlone(folder.notes, id)
          : { id, bodyHtml: all.html[index] ?? '', plaintext: all.text[index] ?? '' },
      )
    }
  }
  return JSON.stringify(bodies)
}
`

const FIND_NOTE_JS = `
function findNote(notes, wanted, options) {
  for (const { folder, label } of eachFolder(notes, options)) {
    if ((attempt(label, () => folder.notes.id()) ?? []).includes(wanted)) return folder.notes.byId(wanted)
  }
  return null
}
`

/** Takes a note's id. A link to the note would bring Notes to the front with another note chosen. */
export const SHOW_NOTE_SCRIPT = `${WALK_FOLDERS_JS}${FIND_NOTE_JS}
function pellucraneRun([id]) {
  const notes = Application('Notes')
  const note = findNote(notes, id, { withExportFolders: true })
  if (note) {
    notes.show(note)
    notes.activate()
  }
  return JSON.stringify({ shown: note !== null })
}
`

/**
 * Notes won't write outside its own folder, and names the file it holds instead: as a URL, with more words behind it. An
 * apostrophe within it belongs to the file's name.
 */
export function sourcePathFromSaveError(message: string) {
  const [url] = /file:\/\/[^\s"]+/.exec(message) ?? []
  if (!url) return null
  try {
    return decodeURIComponent(url.replace(/[',;.)}\]]+$/, '').replace(/^file:\/\/(localhost)?/, ''))
  } catch {
    return null
  }
}

const AUDIO_EXTENSIONS = IMPORT_AUDIO_EXTENSIONS.map((extension) => extension.slice(1))

/** These become recordings, like the files of the import folder. With a slash one would land in another folder. */
export const isAudioAttachmentName = (name: string) =>
  !name.includes('/') && AUDIO_EXTENSIONS.includes(name.split('.').pop()?.toLowerCase() ?? '')

/**
 * The files for the sounds of one note, the oldest first: one whose name is taken gets a number. What comes later changes none
 * of the names before it, or it would pass for saved.
 */
export function soundFileNames(names: readonly string[]) {
  const taken = new Set<string>()
  return names.map((name) => {
    let fileName = name
    for (let number = 2; taken.has(fileName.toLowerCase()); number++) {
      fileName = name.replace(/(\.[^.]*)?$/, ` ${number}$1`)
    }
    taken.add(fileName.toLowerCase())
    return fileName
  })
}

/** Takes a note's id and a folder that is there. A file gets its name only when it's whole. */
export const SAVE_ATTACHMENTS_SCRIPT = `${WALK_FOLDERS_JS}${FIND_NOTE_JS}
ObjC.import('Foundation')
const AUDIO_EXTENSIONS = ${JSON.stringify(AUDIO_EXTENSIONS)}
const isAudioAttachmentName = ${isAudioAttachmentName}
const soundFileNames = ${soundFileNames}
const sourcePathFromSaveError = ${sourcePathFromSaveError}
const files = $.NSFileManager.defaultManager

function save(attachment, target) {
  try {
    attachment.save({ in: Path(target) })
  } catch (error) {
    const source = sourcePathFromSaveError(String(error))
    if (!source) throw error
    if (!files.copyItemAtPathToPathError(source, target, null)) throw new Error('Could not copy ' + source)
  }
}

function pellucraneRun([id, folder]) {
  const note = findNote(Application('Notes'), id)
  const partial = folder + '/.saving-' + $.NSProcessInfo.processInfo.processIdentifier
  const sounds = (note ? note.attachments() : [])
    .map((attachment) => ({
      attachment,
      name: attempt('an attachment', () => attachment.name()),
      madeAt: attempt('an attachment', () => attachment.creationDate().getTime()) ?? 0,
    }))
    .filter(({ name }) => name && isAudioAttachmentName(name))
    .sort((one, other) => one.madeAt - other.madeAt)
  const names = soundFileNames(sounds.map(({ name }) => name))
  const saved = []
  for (const [index, { attachment }] of sounds.entries()) {
    const name = names[index]
    const path = folder + '/' + name
    const skipped = files.fileExistsAtPath(path)
    try {
      if (!skipped) {
        files.removeItemAtPathError(partial, null)
        save(attachment, partial)
        if (!files.moveItemAtPathToPathError(partial, path, null)) throw new Error('Could not write ' + path)
      }
      saved.push({ name, path, skipped })
    } catch (error) {
      saved.push({ name, path, skipped, error: String(error) })
    }
  }
  files.removeItemAtPathError(partial, null)
  return JSON.stringify(saved)
}
`
