import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { useNotes, writtenNote } from '../notesApp.ts'
import { ON_A_MAC } from '../serverProcess.ts'
import { LYRICS, NO_LYRICS } from '../writtenNotes.ts'
import { openApp, rows } from './openApp.ts'

interface HeldFolder {
  name: string
  notes?: { name: string; body: string; attachments: object[] }[]
}

test('fifty notes become tracks, which one Undo takes back, and a take is sent to Notes and sent again', async () => {
  const songs = Object.values(LYRICS)
  const lyrics = Array.from({ length: 50 }, (_, at) =>
    writtenNote(`song${at}`, `Song ${at + 1}\n${songs[at % songs.length]}`),
  )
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
    return account?.folders.find(({ name }) => name === 'PelluCrane')?.notes ?? []
  }
  const { page, send } = await openApp([ON_A_MAC])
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
  await expect.poll(() => textOnly.textContent()).toBe('Text only50')
  await press('Pellucrane menu')
  await choose('Undo Import')
  await page.getByText('Undid Import').waitFor()
  await expect.poll(() => textOnly.textContent()).toBe('Text only0')

  const id = (await rows(page).first().getAttribute('data-id')) ?? ''
  const words = (text: string) =>
    send('PUT', `recordings/${encodeURIComponent(id)}/transcript`, { segments: [{ t: 0, text }] })
  await words('Low tide and nobody home')
  await page.reload()
  await rows(page).first().click({ button: 'right' })
  await choose('Send to Notes')
  await page.getByText('Added to Notes').waitFor()
  const isSent = (text: string) =>
    expect.poll(sent).toMatchObject([{ body: expect.stringContaining(text), attachments: [{}] }])
  await isSent('Low tide')
  await words('High tide and nobody home')
  await press('Memo actions')
  await choose('Send to Notes')
  await isSent('High tide')
})
