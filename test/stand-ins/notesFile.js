import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

// What Notes holds, as the state's notes.json tells it: accounts with `name` and `folders`; folders with `name`, `folders`
// and `notes`; notes with `id`, `name`, `body`, `creationDate`, `modificationDate` and `attachments`; attachments with
// `name`, `creationDate` and `file`, the path of their content, and `refuses` when Notes doesn't save them outside its own
// folder. What stands there as null doesn't answer; what is missing has no value. The last note of a folder with `moves`
// comes to the front after each of so many questions, as one does that is being written.

const file = join(process.env.STAND_IN_STATE ?? '', 'notes.json')
const next = join(process.env.STAND_IN_STATE ?? '', 'notes.next.json')

/** From the next question on it holds what notes.next.json tells, where there is such a file. */
export function readAccounts() {
  const accounts = existsSync(file)
    ? JSON.parse(readFileSync(file, 'utf8'))
    : [{ name: 'iCloud', folders: [{ name: 'Notes' }, { name: 'Recently Deleted' }] }]
  if (existsSync(next)) renameSync(next, file)
  return accounts
}

/** Whoever reads meanwhile finds the old notes or the new. */
export function writeAccounts(accounts) {
  writeFileSync(`${file}.new`, JSON.stringify(accounts))
  renameSync(`${file}.new`, file)
}

const ENTITIES = { '&nbsp;': ' ', '&lt;': '<', '&gt;': '>', '&quot;': '"', '&#39;': "'", '&amp;': '&' }

/** The text of a note, as Notes gives it: with a sign for everything that is attached. */
export const textOf = ({ body, attachments }) => plaintextOf(body) + '\ufffc'.repeat(attachments?.length ?? 0)

export const plaintextOf = (body) =>
  body
    .replace(/<br>(?=<\/)/g, '')
    .replace(/<br>|<\/(div|p|li|h\d)>/g, '\n')
    .replace(/<[^>]*>/g, '')
    .replace(/&(nbsp|lt|gt|quot|#39|amp);/g, (entity) => ENTITIES[entity])
