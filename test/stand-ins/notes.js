import { copyFileSync, existsSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { runInNewContext } from 'node:vm'
import { readAccounts, textOf } from './notesFile.js'

// Runs a script as osascript does, with a Notes that holds what the state's notes.json tells, and with as much of the
// system's file manager as the scripts use. The id of the note that was shown last stands in the state's notes.shown. Notes
// is open while the state holds notes.open, and whatever it's asked opens it.

/** Notes answers nothing longer at once. */
const REPLY_CHARS = 2_000_000

function told(value) {
  if (value === null) throw new Error('AppleEvent timed out. (-1712)')
  return value
}

const given = (value) => told(value) ?? null
const dateOf = (value) => (given(value) === null ? null : new Date(value))

const savedFrom = ({ name, file, refuses, creationDate }) => ({
  name: () => given(name),
  creationDate: () => dateOf(creationDate),
  save({ in: target }) {
    if (refuses) {
      const content = file ? ` ${pathToFileURL(file)}, which lies elsewhere.` : ''
      throw new Error(`Notes got an error: “${name}” couldn’t be copied to “${target}”.${content} (-10000)`)
    }
    copyFileSync(told(file), target)
  },
})

const noteOf = ({ id, name, body = '', creationDate, modificationDate, attachments = [] }) => ({
  id: () => given(id),
  name: () => given(name),
  body: () => told(body),
  plaintext: () => textOf({ body: told(body), attachments }),
  creationDate: () => dateOf(creationDate),
  modificationDate: () => dateOf(modificationDate),
  attachments: () => told(attachments).map(savedFrom),
})

/** The notes of a folder one by one, or a property of all of them at once. */
function notesOf(notes, moves) {
  let left = moves
  const list = () => told(notes).map(noteOf)
  const ofAll = (read) => () => {
    const values = list().map(read)
    if (JSON.stringify(values).length > REPLY_CHARS) throw new Error('The reply is too long. (-1741)')
    if (left-- > 0) notes.unshift(notes.pop())
    return values
  }
  // A function's own name can't be assigned.
  Object.defineProperty(list, 'name', { value: ofAll((note) => note.name()) })
  return Object.assign(list, {
    byId: (id) => list().find((note) => note.id() === id),
    id: ofAll((note) => note.id()),
    body: ofAll((note) => note.body()),
    plaintext: ofAll((note) => note.plaintext()),
    creationDate: ofAll((note) => note.creationDate()),
    modificationDate: ofAll((note) => note.modificationDate()),
    attachments: { name: ofAll((note) => note.attachments().map((attachment) => attachment.name())) },
  })
}

const place = ({ name, folders = [], notes = [], moves = 0 }) => ({
  name: () => told(name),
  folders: () => told(folders).map(place),
  notes: notesOf(notes, moves),
})

function Application(name) {
  if (name !== 'Notes') throw new Error("Application can't be found. (-2700)")
  const inState = (file) => join(process.env.STAND_IN_STATE ?? '', file)
  return {
    running: () => existsSync(inState('notes.open')),
    accounts() {
      writeFileSync(inState('notes.open'), '')
      return told(readAccounts()).map(place)
    },
    show: (note) => writeFileSync(inState('notes.shown'), note.id()),
    activate() {},
  }
}

const succeeds = (work) => {
  try {
    work()
    return true
  } catch {
    return false
  }
}

const defaultManager = {
  fileExistsAtPath: existsSync,
  removeItemAtPathError: (path) => succeeds(() => rmSync(path, { recursive: true })),
  // These two never write over a file.
  copyItemAtPathToPathError: (from, to) => !existsSync(to) && succeeds(() => copyFileSync(from, to)),
  moveItemAtPathToPathError: (from, to) => !existsSync(to) && succeeds(() => renameSync(from, to)),
}

const context = {
  Application,
  ObjC: { import() {} },
  Path: (path) => path,
  $: {
    NSFileManager: { defaultManager },
    NSProcessInfo: { processInfo: { processIdentifier: process.pid } },
  },
}

try {
  console.log(runInNewContext(process.argv[2], context))
} catch (error) {
  console.error(`execution error: Error: ${error}`)
  process.exitCode = 1
}
