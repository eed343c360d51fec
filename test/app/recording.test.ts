/*
 * Records in a real browser while things go wrong around it: lost answers, a killed server, a
 * second window, deleted tracks and clicks elsewhere. The microphone is replaced by a counter
 * whose samples are 0, 1, 2 and so on, so a saved file shows by itself whether a piece is missing,
 * doubled or out of place. The tests compare that file with the time the page's timer showed, and
 * the page with what was typed.
 */
import { mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { beforeEach, expect, test, vi } from 'vitest'
import { readWavFormat, WAV_HEADER_BYTES, wavHeader, wavSeconds } from '../../src/audio/floatWav.ts'
import { getProcessingRequest } from '../../src/database/processingRequests.ts'
import { MICROPHONE } from './microphone.ts'
import { openApp, rows } from './openApp.ts'

const record = (page: Page) => page.getByRole('button', { name: /^Record/ })
const stop = (page: Page) => page.getByRole('button', { name: 'Stop recording' })
/**
 * Waits on the timer in the page, where "1:05" counts as 60 + 5 = 65 seconds.
 */
const reaches = (page: Page, seconds: number) =>
  expect
    .poll(async () => {
      const [minutes, rest] = (await page.getByRole('timer').innerText()).split(':').map(Number)
      return 60 * (minutes ?? 0) + (rest ?? 0)
    })
    .toBeGreaterThanOrEqual(seconds)

// What goes to the encoder then stays as it is.
beforeEach(() => void vi.stubEnv('FFMPEG_PATH', '/bin/false'))

async function openWithMicrophone() {
  const app = await openApp()
  // An init script takes effect only when a document loads, and the page is already open, hence
  // the reload.
  await app.page.addInitScript(MICROPHONE)
  await app.page.reload()
  await rows(app.page).first().click()
  return app
}

/** How long the only recording is, when it holds each sample in its order. */
function secondsIn(takes: string) {
  // Without a .wav file the path is the folder itself, and reading it throws.
  const [name = ''] = readdirSync(takes).filter((file) => file.endsWith('.wav'))
  const path = join(takes, name)
  const held = readFileSync(path).subarray(WAV_HEADER_BYTES)
  // Sample n must be the number n, at four bytes each; the result is the first position where that
  // fails, or -1. A float holds whole numbers exactly up to 16,777,216, which at 96 samples a
  // millisecond is enough for recordings of under three minutes.
  const wrongAt = Array.from({ length: held.length / 4 }, (_, at) => held.readFloatLE(4 * at)).findIndex(
    (sample, at) => sample !== at,
  )
  expect(wrongAt).toBe(-1)
  const format = readWavFormat(path)
  return format && wavSeconds(format, held.length)
}

test('a take is saved sample for sample and has its place in its family, though the server is slow and answers get lost', async () => {
  const { page, takes, openIndex } = await openWithMicrophone()
  let requests = 0
  await page.route('**/api/takes/**', async (route) => {
    requests += 1
    // Requests take turns in fours. The first never reaches the server, the second is carried out
    // but its answer is lost, the third is answered 300 ms late and the fourth without delay. What
    // is sent again after the second must not be stored twice, or the samples would be out of
    // order.
    const fate = requests % 4
    if (fate === 1) return route.abort()
    const reply = await route.fetch()
    if (fate === 2) return route.abort()
    await new Promise((resolve) => setTimeout(resolve, 100 * fate))
    await route.fulfill({ response: reply })
  })
  await record(page).click()
  await reaches(page, 4)
  await stop(page).click()
  await page.getByRole('tab', { name: 'Take 2', selected: true }).waitFor()
  const seconds = secondsIn(takes)
  expect(seconds).toBeGreaterThan(4)
  const [id] = readdirSync(takes).flatMap((name) => /^take-(.+)\.wav$/.exec(name)?.[1] ?? [])
  expect(getProcessingRequest(openIndex(), `take:${id}`)?.requestedBy).toBe('record-a-take')
  expect(await page.getByRole('alert').allTextContents()).toEqual([])
})

test('what is typed on a words-only track while the server dies under its recording is there, with all that it had got', async () => {
  const { page, takes, killServer, startServer } = await openWithMicrophone()
  await page.getByRole('button', { name: 'Add New' }).click()
  await page.getByRole('textbox', { name: 'Lyrics' }).fill('Low tide')
  await page.keyboard.press('Escape')
  const words = page.getByLabel('Lyrics, click to edit')
  await words.filter({ hasText: 'Low tide' }).waitFor()
  await record(page).click()
  await words.click()
  // The click may put the caret anywhere in the line, so it is moved to the end before typing.
  await page.keyboard.press('End')
  await page.keyboard.type(' and')
  await reaches(page, 2)
  // At least two seconds are recorded by now, and as many must be in the file after the restart.
  await killServer()
  await page.getByText('server has stopped').waitFor()
  // Typed while no server is there to take it, so the page has to hold on to it until one is back.
  await page.keyboard.type(' a boat')
  await startServer()
  await page
    .getByRole('alert')
    .filter({ hasText: 'ended early: a restart or another window interrupted it. ' })
    .waitFor()
  // The recording has taken the track's place by now, and the caret is still where it was.
  await page.getByRole('button', { name: 'Play recording', disabled: false }).waitFor()
  await page.keyboard.type(' of ours')
  await page.keyboard.press('Escape')
  await words.filter({ hasText: 'Low tide and a boat of ours' }).waitFor()
  expect(secondsIn(takes)).toBeGreaterThanOrEqual(2)
  expect(readdirSync(takes).filter((name) => name.startsWith('note-'))).toEqual([])
  await page.reload()
  await page.getByText('Low tide and a boat of ours').first().waitFor()
})

test('what was recorded on the blank track shows when it’s saved, whatever was clicked meanwhile', async () => {
  const { page } = await openWithMicrophone()
  await page.getByRole('button', { name: 'Add New' }).click()
  await record(page).click()
  await reaches(page, 1)
  // Another track is open when the recording stops, yet the heading must become that of the new
  // recording.
  await rows(page).nth(1).click()
  await stop(page).click()
  await page.getByRole('heading', { name: /^New Recording, / }).waitFor()
})

test('a second window has no part in the words that are still being typed in the first', async () => {
  const { page } = await openApp()
  const lyrics = (window: Page) => window.getByRole('textbox', { name: 'Lyrics' })
  // A page in the same context shares its storage with the first, so anything the first window
  // keeps there is within reach of the second.
  const second = await page.context().newPage()
  let secondIsThere = () => {}
  const isThere = new Promise<void>((resolve) => {
    secondIsThere = resolve
  })
  // Holds back only the first window's request, until the second has words of its own in its
  // field. Both tracks are then unsaved at the same time.
  await page.route('**/api/new-note', async (route) => {
    await isThere
    await route.continue()
  })
  await page.getByRole('button', { name: 'Add New' }).click()
  await lyrics(page).fill('Low tide')
  await second.goto(page.url())
  await rows(second).first().waitFor()
  expect(await lyrics(second).count()).toBe(0)
  await second.getByRole('button', { name: 'Add New' }).click()
  await lyrics(second).fill('Paper boats')
  secondIsThere()
  await second.keyboard.press('Escape')
  await page.keyboard.press('Escape')
  for (const name of ['Low tide', 'Paper boats']) await rows(page).filter({ hasText: name }).waitFor()
})

test('words that another window adds to a track stay while it’s still typed on where it was begun', async () => {
  const { page, send } = await openApp()
  const lyrics = page.getByRole('textbox', { name: 'Lyrics' })
  await page.getByRole('button', { name: 'All dates' }).click()
  await page.getByRole('button', { name: 'Add New' }).click()
  await lyrics.fill('Low tide')
  // The row appears while the field is still open, which gives the id of a track that is still
  // being typed on.
  const id = String(await rows(page).filter({ hasText: 'Low tide' }).getAttribute('data-id'))
  const lines = ['Low tide', 'Paper boats']
  const segments = lines.map((text) => ({ t: 0, text }))
  // The second line is added behind the field's back: the field still holds only "Low tide" when
  // typing goes on.
  await send('PUT', `recordings/${encodeURIComponent(id)}/transcript`, { segments })
  await lyrics.press('End')
  await page.keyboard.type(' at nine')
  // Waits for one save after the other window's change, and then more is typed, so later saves
  // have to spare the added line as well.
  await rows(page).filter({ hasText: 'Low tide at nine' }).waitFor()
  await page.keyboard.type(' or ten')
  await page.keyboard.press('Escape')
  await page.getByRole('heading', { name: 'Low tide at nine or ten' }).waitFor()
  await page.locator(`[data-id="${id}"]`).click()
  await page.getByLabel('Lyrics, click to edit').getByText('Paper boats').waitFor()
})

test('Delete during a recording means the track that is recorded, whatever was clicked since', async () => {
  const { page } = await openWithMicrophone()
  // The first row is the one that was opened for recording. Its id is kept because another row is
  // selected when Delete is pressed.
  const recorded = await rows(page).first().getAttribute('data-id')
  await record(page).click()
  await reaches(page, 1)
  await rows(page).nth(1).click()
  await page.keyboard.press('Delete')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Archive' }).click()
  await expect.poll(() => page.locator(`[data-id="${recorded}"]`).count()).toBe(0)
  await stop(page).click()
})

test('a recording can be stopped though its track was deleted elsewhere, and is saved', async () => {
  const { page, takes, send } = await openWithMicrophone()
  const recorded = rows(page).first()
  const id = String(await recorded.getAttribute('data-id'))
  await record(page).click()
  await reaches(page, 1)
  await send('POST', `recordings/${encodeURIComponent(id)}/delete`, {})
  // The page had no part in the deletion. The focus event acts as a return to the window, after
  // which the row must go.
  await page.evaluate("dispatchEvent(new Event('focus'))")
  await expect.poll(() => page.locator(`[data-id="${id}"]`).count()).toBe(0)
  await stop(page).click()
  // The Record button is back once the recording has ended; only then is the file read.
  await record(page).waitFor()
  expect(secondsIn(takes)).toBeGreaterThanOrEqual(1)
})

test('a recording that is encoded after the window has read its beginning doesn’t go on as noise', async () => {
  const { page, takes } = await openApp()
  const path = join(takes, 'rec-0a.wav')
  const write = (seconds: number) => {
    // One channel of four-byte samples at 48,000 a second, so 120 seconds take 23,040,000 bytes.
    const silence = Buffer.alloc(seconds * 48_000 * 4)
    const header = wavHeader({ sampleRate: 48_000, channels: 1 }, silence.length)
    // Written beside the file and then renamed over it, so a reader gets either the old file or
    // the new one whole, never a half-written one.
    writeFileSync(`${path}.new`, Buffer.concat([header, silence]))
    renameSync(`${path}.new`, path)
  }
  mkdirSync(takes, { recursive: true })
  write(120)
  // The wait is set up before the reload, so a response that comes early isn't missed. The colon
  // of "rec:0a" is encoded in the address.
  const isRead = page.waitForResponse(/rec%3A0a\/audio/)
  await page.reload()
  await page.locator('[data-id="rec:0a"]').click()
  await isRead
  // The file is now half as long as the one whose beginning was read. A duration of 60 shows that
  // the page plays the new one and didn't go on with the 120 seconds it knew.
  write(60)
  await page.getByRole('button', { name: 'Play recording' }).click()
  await expect.poll(() => page.evaluate('__kplAudioRegistry.audio.duration')).toBe(60)
  await page.getByRole('button', { name: 'Play recording', pressed: true }).waitFor()
  expect(await page.getByRole('alert').allTextContents()).toEqual([])
})
