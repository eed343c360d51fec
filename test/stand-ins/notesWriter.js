import { randomUUID } from 'node:crypto'
import { appendFileSync, copyFileSync, existsSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { plaintextOf, readAccounts, textOf, writeAccounts } from './notesFile.js'

// Does what the AppleScripts of the app do in Notes, which can't run here, to the notes of the state's notes.json. The name
// of each script that ended well goes to the state's notes.log.

const [script, ...args] = process.argv.slice(2)
const state = process.env.STAND_IN_STATE ?? ''
const accounts = readAccounts()
const folders = accounts.flatMap((account) => (account.folders ?? []).map((folder) => ({ account, folder })))

function fail(message, code) {
  console.error(`0:0: execution error: Notes got an error: ${message} (${code})`)
  process.exit(1)
}

const placeOf = (id) => {
  for (const { account, folder } of folders) {
    const note = folder.notes?.find((held) => held.id === id)
    if (note) return { account, folder, note }
  }
  return null
}

/** As AppleScript writes a date: on this clock, without a zone. */
function isoText(date) {
  const local = new Date(date.getTime() - date.getTimezoneOffset() * 60_000)
  return local.toISOString().slice(0, 19)
}

function write(note, body) {
  // An attachment stands in the body, so it goes with the old one.
  Object.assign(note, { body, name: plaintextOf(body).split('\n')[0], attachments: [] })
  note.modificationDate = new Date().toISOString()
}

const reportOf = ({ id, creationDate, modificationDate }, account) =>
  [id, account.name, isoText(new Date(creationDate)), isoText(new Date(modificationDate))].join('\t')

const SCRIPTS = {
  'probe-notes': () => 'Notes',

  'create-copy'(body, folderName) {
    const account = accounts.find(({ name }) => name === 'iCloud') ?? accounts[0]
    account.folders ??= []
    let folder = account.folders.find(({ name }) => name === folderName)
    if (!folder) {
      folder = { name: folderName }
      account.folders.push(folder)
    }
    folder.notes ??= []
    const note = { id: `x-coredata://made/ICNote/${randomUUID()}`, creationDate: new Date().toISOString() }
    write(note, body)
    folder.notes.unshift(note)
    return reportOf(note, account)
  },

  'update-copy'(id, body, folderName) {
    const place = placeOf(id)
    if (!place) fail(`Can’t get note id "${id}".`, -1728)
    if (place.folder.name !== folderName) {
      fail(`Not an Pellucrane copy: only notes in the ${folderName} folder are written to.`, -2700)
    }
    if (place.note.body === null) fail('AppleEvent timed out.', -1712)
    write(place.note, body)
    return reportOf(place.note, place.account)
  },

  /** Only files below the path in notes.reads are taken, where there is such a file. */
  'attach-audio'(id, path, folderName, onlyIfNone) {
    const place = placeOf(id)
    if (!place) return ['note-missing', 10, -1728, `Can’t get note id "${id}".`].join('\t')
    if (place.folder.name !== folderName) return 'not-ours'
    place.note.attachments ??= []
    const { attachments } = place.note
    const before = attachments.length
    if (onlyIfNone === 'only-if-none' && before) return ['already', before, 1, 'id'].join('\t')
    const readable = join(state, 'notes.reads')
    if (existsSync(readable) && !path.startsWith(readFileSync(readable, 'utf8'))) {
      return ['attach-failed', before, 1, 'id', -10000, 'The file couldn’t be opened.'].join('\t')
    }
    const file = join(state, randomUUID())
    copyFileSync(path, file)
    // Notes adds it twice. Where there was none before, the script takes one of them away again.
    attachments.push(...Array(before ? 2 : 1).fill({ name: basename(path), file }))
    return [before, before + 2, attachments.length, 1, 'id', before ? '' : basename(path)].join('\t')
  },

  'read-copy'(id) {
    const place = placeOf(id)
    if (!place) fail(`Can’t get note id "${id}".`, -1728)
    const names = (place.note.attachments ?? []).map(({ name }) => name)
    return `${[names.length, ...names].join('\t')}\n${textOf(place.note)}`
  },

  'list-copy-ids': (folderName) =>
    folders
      .filter(({ folder }) => folder.name === folderName)
      .map(({ folder }) => `${(folder.notes ?? []).map(({ id }) => id).join('\n')}\n`)
      .join(''),
}

const answer = SCRIPTS[script](...args)
appendFileSync(join(state, 'notes.log'), `${script}\n`)
writeAccounts(accounts)
console.log(answer)
