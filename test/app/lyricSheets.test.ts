/*
 * Sends the same lyric sheets along the whole way: from Notes into the index, through the editor
 * in the window, onto recordings, to a simulated phone and back, and at last out to Notes again.
 * After each stretch the text is compared with the sheet, so that a lost blank line or space shows
 * where it went missing. `songs` carries the state: its ids and lines are replaced as the songs
 * move on, and later steps rely on that.
 */
import { mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { seededRandom } from '../../scripts/sample-library/random.ts'
import { listExportedNotes } from '../../src/apple-notes/exportedNotes.ts'
import { appleNotesWriter } from '../../src/apple-notes/writer.ts'
import { listNoteImports } from '../../src/database/noteImports.ts'
import { getTranscript } from '../../src/database/transcripts.ts'
import { readJsonFile } from '../../src/filesystem/jsonFile.ts'
import type { TranscriptSegment } from '../../src/shared/transcript.ts'
import { SYNCED_STORE_RECORDINGS_DIR } from '../../src/voice-memos/syncedStore.ts'
import { type Cloud, ICloudFolder } from '../iCloudFolder.ts'
import { LYRIC_SHEETS } from '../lyricSheets.ts'
import { makeMemoLibrary } from '../memoLibrary.ts'
import { useNotes, writtenNote } from '../notesApp.ts'
import { Phone } from '../phone.ts'
import { ON_A_MAC } from '../serverProcess.ts'
import { openApp } from './openApp.ts'

/** No song has it. */
const SIGN = '§'

/**
 * A line's place serves as its time: the first is at 0, the second at 1.
 */
const timed = (lines: string[]) => lines.map((text, t): TranscriptSegment => ({ t, text }))
const isWritten = (line: string) => line.trim() !== ''

/** What phones may send of the same lines. */
const PHONES: ((lines: string[]) => object)[] = [
  (lines) => ({ text: lines.join('\n') }),
  (lines) => ({ text: lines.join('\n'), segments: timed(lines) }),
  (lines) => ({ text: lines.filter(isWritten).join('\n'), segments: timed(lines.filter(isWritten)) }),
]

/** Chords and a style on the first line, and chords that nobody sings to on the first blank one. */
function arranged(lines: string[]) {
  // `gap` counts within `others`, so for `Low tide`, an empty line and `Paper boats` it is 0, and
  // the second line gets the chords. Without an empty line it is -1, which no place equals. A line
  // of mere spaces doesn't count as empty here.
  const [first = { t: 0, text: '' }, ...others] = timed(lines)
  const gap = others.findIndex(({ text }) => !text)
  return [
    { ...first, chords: '  Am', marks: [{ start: 0, end: 2, style: 'bold' }] },
    ...others.map((line, at) => (at === gap ? { ...line, chords: 'Dm  G' } : line)),
  ]
}
/**
 * Not all phones send times, so lines are compared by everything but these.
 */
const withoutTimes = (segments: readonly object[] = []) => segments.map((line) => ({ ...line, t: null }))

/** What stands in Notes between the heading and the facts, which are the app's, and its last line. */
const rowsInNotes = (lines: string[]) =>
  arranged(lines).flatMap(({ text, chords }) => {
    // Notes gets four spaces for a tab. Chords stand in a row above their words, or alone where
    // the line has none.
    const words = text.replaceAll('\t', '    ')
    if (!chords) return words
    return words ? [chords, words] : chords
  })

test('lyric sheets go from Notes through the window to the phone and back without a changed sign', async () => {
  const titles = Object.keys(LYRIC_SHEETS)
  const notes = Object.entries(LYRIC_SHEETS).map(([title, sheet]) => writtenNote(title, `${title}\n${sheet}`))
  useNotes([{ name: 'iCloud', folders: [{ name: 'Lyrics', notes }] }])
  // A library of thousands would be announced to the phone little by little.
  await makeMemoLibrary(['memo'])
  const { page, send, openIndex, takes } = await openApp([ON_A_MAC], SYNCED_STORE_RECORDINGS_DIR)
  const index = openIndex()
  const textOf = (id: string) => getTranscript(index, id)?.text

  await send('PUT', 'settings', { appleNotesSyncEnabled: true })
  await send('POST', 'apple-notes/sync', {})
  // The made-up notes have their titles for ids, which is also how a sheet is found by `noteId`
  // below.
  await send('POST', 'notes-import/import', { noteIds: titles })
  const songs = listNoteImports(index).map(({ noteId, sourceId }) => {
    const sheet = LYRIC_SHEETS[noteId] ?? ''
    return { id: sourceId, sheet, lines: sheet.split('\n') }
  })
  // Were nothing imported, the loops below would pass without checking anything.
  expect(songs).toHaveLength(10)
  for (const { id, sheet } of songs) expect(textOf(id)).toBe(sheet)

  await page.reload()
  await page.getByRole('button', { name: /^Text only/ }).click()
  const shown = page.locator('.lyric-line')
  for (const { id, sheet, lines } of songs) {
    await page.locator(`[data-id="${id}"]`).click()
    await expect.poll(() => shown.allTextContents()).toEqual(lines)
    await shown.last().click()
    await page.keyboard.type(SIGN)
    await page.keyboard.press('Escape')
    await shown.last().waitFor()
    expect(textOf(id)).toContain(SIGN)
    // Where the sign landed doesn't matter. With it taken out, the text must be the sheet again,
    // so an editor that trimmed or joined lines would be noticed.
    expect(textOf(id)?.replace(SIGN, '')).toBe(sheet)
    // The editor is closed by now, so undoing has to reach the stored text.
    await page.keyboard.press('Control+z')
    await expect.poll(() => textOf(id)).toBe(sheet)
  }

  // Only what was recorded goes to the phone.
  const { origin } = new URL(page.url())
  const post = async (path: string, body: string | Uint8Array<ArrayBuffer> = '{}') =>
    (await (await fetch(`${origin}/api/${path}`, { method: 'POST', body })).json()) as { id: string }
  // Each song gets a recording of its own that starts from the imported note. From here on
  // `song.id` means that recording.
  for (const song of songs) {
    const format = { sampleRate: 48_000, channels: 1, inputName: null, fromNote: song.id }
    song.id = (await post('new-recording', JSON.stringify(format))).id
    await post(`takes/${song.id}/audio?offset=0`, new Uint8Array(96_000))
    await post(`takes/${song.id}/finish`)
    expect(textOf(song.id)).toBe(song.sheet)
    await send('PUT', `recordings/${song.id}/transcript`, { segments: arranged(song.lines) })
  }

  const home = dirname(takes)
  const root = join(home, 'container')
  mkdirSync(root)
  await send('PUT', 'settings', { syncContainerPath: root })
  await send('POST', 'sync/container/scan', {})
  // Read only after the container has been set and scanned. The simulated folder needs the Mac's
  // id from it.
  const { syncDeviceId } = readJsonFile(join(home, 'sync-identity.json')) as { syncDeviceId: string }
  // A fixed seed, so that a failure comes again in the next run.
  const random = seededRandom(1, 0)
  const cloud: Cloud = new Map()
  const folder = new ICloudFolder(root, syncDeviceId, cloud, random)
  const phone = new Phone({ cloud, random })
  // The order is a full round trip: the phone hands over its changes, the folder brings them to
  // the Mac, the scan takes them in and gives out the Mac's own, and these travel back to the
  // phone.
  const sync = async () => {
    phone.exchange()
    folder.settle()
    await send('POST', 'sync/container/scan', {})
    folder.settle()
    phone.exchange({ everything: true })
  }
  await sync()
  for (const [at, song] of songs.entries()) {
    expect(phone.library().get(song.id)?.transcript.value?.text).toBe(song.sheet)
    // `with` makes a new list, whose last line carries the sign. By the remainder of 3, songs 0,
    // 3, 6 and 9 send text alone, 1, 4 and 7 add segments, and 2, 5 and 8 leave out the blank
    // lines.
    song.lines = song.lines.with(-1, `${song.lines.at(-1)}${SIGN}`)
    phone.write(song.id, 'transcript.set', { ...PHONES[at % PHONES.length]?.(song.lines), userEdited: true })
  }
  await sync()
  for (const { id, lines } of songs) {
    // The phone sent neither chords nor styles, and sometimes no blank lines. The Mac has to keep
    // its own and change only the words.
    expect(withoutTimes(getTranscript(index, id)?.segments)).toEqual(withoutTimes(arranged(lines)))
  }

  await send('POST', 'notes/export-lyrics', {})
  // An entry without a `noteId` has no note that could be read yet.
  const written = () => listExportedNotes(index).filter(({ noteId }) => noteId)
  await expect.poll(written).toHaveLength(songs.length)
  for (const { sourceId, noteId } of written()) {
    const { text } = await appleNotesWriter.read(noteId)
    const song = songs.find(({ id }) => id === sourceId)
    // Read back, the rows are parted by a double line break. The first two pieces and the last are
    // the app's own, and the rest must be the song, the phone's sign included.
    expect(text.split('\n\n').slice(2, -1)).toEqual(rowsInNotes(song?.lines ?? []))
  }
})
