import { mkdirSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { listNotes } from '../src/apple-notes/reader.ts'
import { syncAppleNotes } from '../src/apple-notes/syncAppleNotes.ts'
import { listAppleNotes, upsertAppleNote } from '../src/database/appleNotes.ts'
import { withTransaction } from '../src/database/transaction.ts'
import { withIndex } from '../src/database/withIndex.ts'
import { WORKBENCH_HOME } from '../src/filesystem/paths.ts'
import { pretendPlatform } from '../src/runtime/hostPlatform.ts'
import { fastestInTurns } from './inTurns.ts'
import { makeSungTakes } from './sungTakes.ts'

// Run by itself, since where the library lies is fixed for a process. The times in milliseconds are the last line.

const NOTES = 3000
const FOLDERS = ['Notes', 'Lyrics', 'Ideas', 'Work', 'Home']
const everything = { folder: null }

/** Several accounts with a few folders each; every fifth note is a song, the others are lists and letters. */
function makeNotes() {
  // Note 5 is a song and keeps its lines, note 7 is a list of lines cut to nine characters, and
  // note 8 is a letter with all lines joined into one.
  const notes = makeSungTakes(NOTES).map((lines, at) => {
    const text =
      at % 5 === 0 ? lines : at % 2 ? lines.map((line) => `- ${line.slice(0, 9)}`) : [lines.join(' ')]
    return {
      id: `x-coredata://5C2D0F3E-7A41-4B7C-9D1F-2B7A6E0C11D4/ICNote/p${at}`,
      name: text[0]?.slice(0, 60),
      body: text.map((line) => `<div>${line}</div>`).join(''),
      creationDate: '2026-01-02T10:00:00.000Z',
      modificationDate: '2026-02-03T10:00:00.000Z',
    }
  })
  // Three accounts of five folders make 15 places, and each note falls into exactly one, 200 to a
  // folder. Note 22 leaves 7, which is 1 * 5 + 2: the account Work and its folder Ideas. The
  // songs, at multiples of five, all land in the folders called Notes.
  return ['iCloud', 'Work', 'On My Mac'].map((name, account) => ({
    name,
    folders: FOLDERS.map((folder, place) => ({
      name: folder,
      notes: notes.filter((_, at) => at % 15 === account * 5 + place),
    })),
  }))
}

const state = join(WORKBENCH_HOME, 'mac')
mkdirSync(state, { recursive: true })
writeFileSync(join(state, 'notes.json'), JSON.stringify(makeNotes()))
process.env.STAND_IN_STATE = state
// From where the build puts this file.
const standIns = fileURLToPath(new URL('../../test/stand-ins', import.meta.url))
process.env.PATH = [standIns, process.env.PATH].join(delimiter)
pretendPlatform('darwin')

const { notesSeen, error } = await syncAppleNotes(everything)
// With fewer notes in the index, the rounds would compare less work than the name of the bench
// promises.
if (notesSeen !== NOTES) throw new Error(error ?? `Only ${notesSeen} notes were seen`)

const times = await fastestInTurns(10, {
  ours: () => syncAppleNotes(everything),
  limit: async () => {
    await listNotes(null)
    withIndex((index) => {
      // The rows are written back just as they were read, so each round finds the same index.
      const rows = listAppleNotes(index)
      withTransaction(index, () => {
        for (const row of rows) upsertAppleNote(index, row)
      })
    })
  },
})
console.log(JSON.stringify(times))
