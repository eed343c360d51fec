/*
 * Follows lyrics from Apple Notes into the library and back, through the real page and server. The
 * first test imports notes with the buttons, undoes that and sends a take to Notes twice, reading
 * the result from the JSON file that holds the notes. The second puts a note straight into the
 * index and undoes its import through the API while the page is still being typed on.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { upsertAppleNote } from '../../src/database/appleNotes.ts'
import { getTranscript } from '../../src/database/transcripts.ts'
import { useNotes, writtenNote } from '../notesApp.ts'
import { ON_A_MAC } from '../serverProcess.ts'
import { LYRICS, NO_LYRICS } from '../writtenNotes.ts'
import { openApp, rows } from './openApp.ts'

/**
 * Just the part of the notes file that is read here. A folder may come without notes.
 */
interface HeldFolder {
  name: string
  notes?: { name: string; body: string; attachments: object[] }[]
}

test('fifty notes become tracks, which one Undo takes back, and a take is sent to Notes and sent again', async () => {
  const songs = Object.values(LYRICS)
  // The lyrics are reused in turn, and the numbered first line keeps notes with the same lyrics
  // apart.
  const lyrics = Array.from({ length: 50 }, (_, at) =>
    writtenNote(`song${at}`, `Song ${at + 1}\n${songs[at % songs.length]}`),
  )
  // Notes that aren't lyrics lie beside the fifty, so a count of exactly 50 also shows that they
  // were passed over.
  const others = Object.values(NO_LYRICS).map((words, at) => writtenNote(`other${at}`, words))
  const { state } = useNotes([
    {
      name: 'iCloud',
      folders: [
        { name: 'Lyrics', notes: lyrics },
        { name: 'Notes', notes: others },
      ],
    },
  ])
  /** What the app wrote in Notes. */
  const sent = () => {
    const [account]: { folders: HeldFolder[] }[] = JSON.parse(readFileSync(join(state, 'notes.json'), 'utf8'))
    // No account or no such folder counts as nothing sent, so this can be polled before the app
    // has written anything.
    return account?.folders.find(({ name }) => name === 'PelluCrane')?.notes ?? []
  }
  const { page, send } = await openApp([ON_A_MAC])
  // A name given as a string also matches longer button names, hence the first match.
  const press = (name: string | RegExp) => page.getByRole('button', { name }).first().click()
  const choose = (name: string) => page.getByRole('menuitem', { name }).click()
  const textOnly = page.getByRole('button', { name: /^Text only/ })

  await press('Pellucrane menu')
  await choose('Settings')
  await page.getByRole('tab', { name: 'Sync' }).click()
  await page.getByRole('checkbox', { name: 'Enable Apple Notes sync' }).click()
  await press('Sync now')
  await page.getByText('Found 50 new notes that look like lyrics.').waitFor()
  await press('Review…')
  await press('Import 50')
  await page.getByText('Imported 50 notes as text-only tracks.').waitFor()
  await press('Back to Pellucrane')
  // The label and its counter are separate pieces of text that are read without a space between
  // them.
  await expect.poll(() => textOnly.textContent()).toBe('Text only50')
  await press('Pellucrane menu')
  await choose('Undo Import')
  await page.getByText('Undid Import').waitFor()
  await expect.poll(() => textOnly.textContent()).toBe('Text only0')

  const id = (await rows(page).first().getAttribute('data-id')) ?? ''
  const words = (text: string) =>
    send('PUT', `recordings/${encodeURIComponent(id)}/transcript`, { segments: [{ t: 0, text }] })
  // These words go past the page to the server, so the page is reloaded to show them.
  await words('Low tide and nobody home')
  await page.reload()
  await rows(page).first().click({ button: 'right' })
  await choose('Send to Notes')
  await page.getByText('Added to Notes').waitFor()
  // An array must match in length as well, so the second sending has to replace the first note,
  // with exactly one attachment, and not add another.
  const isSent = (text: string) =>
    expect.poll(sent).toMatchObject([{ body: expect.stringContaining(text), attachments: [{}] }])
  await isSent('Low tide')
  await words('High tide and nobody home')
  await press('Memo actions')
  await choose('Send to Notes')
  await isSent('High tide')
})

test('what is typed on an imported track stays, though another window takes the import back meanwhile', async () => {
  const { page, send, openIndex } = await openApp()
  const index = openIndex()
  upsertAppleNote(index, {
    noteId: 'quay',
    title: 'Quay',
    bodyText: 'Quay\nLow tide',
    folder: 'iCloud / Lyrics',
    createdAt: null,
    modifiedAt: null,
    syncedAt: '2026-03-01T20:00:00.000Z',
  })
  await send('POST', 'notes-import/import', { noteIds: ['quay'], batchId: 'b' })
  await page.reload()
  const quay = rows(page).filter({ hasText: 'Quay' })
  await page.getByRole('button', { name: 'All dates' }).click()
  await quay.click()
  const words = page.getByLabel('Lyrics, click to edit')
  await page.getByRole('button', { name: 'Edit with chords' }).click()
  await words.click()
  await page.getByLabel('Chords for line 1').fill('Am')
  await page.getByLabel('Lyric line 1').fill('High tide')
  // The import is undone while the typed line is still open in the page. The click on another row
  // below then leaves the track.
  await send('POST', 'notes-import/batches/b/undo', {})
  const id = (await quay.getAttribute('data-id')) ?? ''
  await rows(page).filter({ hasText: 'New Recording 5000' }).click()
  // Read from the database first; the reload that follows shows that the chords were kept too.
  await expect.poll(() => getTranscript(index, id)?.text).toBe('High tide')
  await page.reload()
  await page.getByRole('button', { name: 'All dates' }).click()
  await quay.click()
  await expect.poll(() => words.innerText()).toMatch(/^Am\s+High tide$/)
})
