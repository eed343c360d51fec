/*
 * Tries the panel of an open track: playing within a trim, repeating, cutting out a snippet,
 * looping it, and bringing back an earlier text. For playback, a script put into the page notes
 * the values of the waveform slider in a global list, which the tests then poll. That script has
 * to run after the slider exists and again after a reload, which wipes the list. The text test
 * writes to the database directly and reloads so that the page shows it.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { listSavedTexts, saveText } from '../../src/database/savedTexts.ts'
import { getTranscript } from '../../src/database/transcripts.ts'
import { updateUserTranscript } from '../../src/database/userTranscripts.ts'
import { openApp, rows } from './openApp.ts'

const waveform = (page: Page) => page.getByRole('slider', { name: 'Seek in waveform' })
const playButton = (page: Page) => page.getByRole('button', { name: 'Play recording' })

/** Notes every place that the playhead has been at. */
const WATCH = `
  const slider = document.querySelector('main [role=slider]')
  globalThis.places = []
  new MutationObserver(() => places.push(Number(slider.ariaValueNow)))
    .observe(slider, { attributeFilter: ['aria-valuenow'] })
`
const places = (page: Page) => page.evaluate<number[]>('places')

/**
 * The share is of the width: 0.5 of a waveform 800 wide clicks at 400, halfway up.
 */
async function clickAt(page: Page, share: number) {
  const { width = 0, height = 0 } = (await waveform(page).boundingBox()) ?? {}
  await waveform(page).click({ position: { x: width * share, y: height / 2 } })
}

/** Opens the newest recording and answers its id. */
async function openNewest(page: Page) {
  const row = rows(page).first()
  await row.click()
  return (await row.getAttribute('data-id')) ?? ''
}

test('a click on the waveform plays from there to the end of the trim, and the track begins again if it’s to repeat', async () => {
  const { page, send } = await openApp()
  const id = await openNewest(page)
  await waveform(page).waitFor()
  const length = Number(await waveform(page).getAttribute('aria-valuemax'))
  // The trim ends soon after the click at one half, which keeps playback short. In a track of 20
  // seconds it plays from 10 to 12.
  const end = length * 0.6
  await send('PUT', 'recordings/labels', { items: [{ id, trimStartSeconds: 1, trimEndSeconds: end }] })
  await page.reload()
  await openNewest(page)

  await waveform(page).waitFor()
  await page.evaluate(WATCH)
  await clickAt(page, 0.5)
  // Within 0.05 of the end of the trim, and it has to be the last place noted, so playing on past
  // it fails.
  await expect.poll(async () => (await places(page)).at(-1)).toBeCloseTo(end, 1)
  await playButton(page).and(page.locator('[aria-pressed=false]')).waitFor()
  // The second of slack allows for the pointer's rounding. With 20 seconds, the first place must
  // be above 9, so playback didn't begin at the start of the trim.
  expect((await places(page))[0]).toBeGreaterThan(length / 2 - 1)

  await page.getByRole('button', { name: 'Repeat recording' }).click()
  await clickAt(page, 0.5)
  // A busy page doesn't show each place, but it's soon before the one that was clicked.
  await expect.poll(async () => Math.min(...(await places(page)))).toBeLessThan(length / 2 - 1)
  await playButton(page).and(page.locator('[aria-pressed=true]')).waitFor()
})

test('a framed part becomes a track of its own, which opens', async () => {
  const { page } = await openApp()
  await openNewest(page)
  await waveform(page).waitFor()
  await page.getByRole('button', { name: 'Select a snippet' }).click()
  await page.getByRole('slider', { name: 'Snippet start' }).press('Shift+ArrowRight')
  await page.getByRole('button', { name: 'Create track from clip' }).click()
  await page.getByRole('heading', { name: /^clip from "/ }).waitFor()
  // What was pressed is gone.
  await rows(page)
    .and(page.locator(':focus'))
    .getByText(/^clip from "/)
    .waitFor()
  // The list has narrowed to the new track alone.
  await expect.poll(() => rows(page).count()).toBe(1)
})

test('a framed part is heard again and again, also the last one of its track', async () => {
  const { page } = await openApp()
  await openNewest(page)
  // Puts the playhead at the end before the snippet is framed, so that the frame lies at the end
  // of the track.
  await waveform(page).press('End')
  await page.getByRole('button', { name: 'Select a snippet' }).click()
  const start = page.getByRole('slider', { name: 'Snippet start' })
  for (let second = 0; second < 8; second++) await start.press('Shift+ArrowRight')
  // Begun after the frame is set, so that the list holds places from playback.
  await page.evaluate(WATCH)
  const heardAnew = async () => {
    // A page that stood still at that moment misses the turn, and the track is over.
    if ((await playButton(page).getAttribute('aria-pressed')) === 'false') await playButton(page).click()
    return places(page)
  }
  // The exact value of the snippet's start has to turn up among the places.
  await expect.poll(heardAnew).toContain(Number(await start.getAttribute('aria-valuenow')))
})

test('an earlier text comes back, and what was typed last is kept in its place', async () => {
  const { page, openIndex } = await openApp()
  const id = await openNewest(page)
  const index = openIndex()
  updateUserTranscript(index, id, [{ t: 0, text: 'Words of today', chords: 'C' }])
  // An earlier text is stored beside the current one, and it is the one that Restore brings back.
  saveText(index, id, 'Words of last year', [{ t: 0, text: 'Words of last year' }])
  await page.reload()
  await openNewest(page)

  await page.getByRole('main').getByText('Words of today').click()
  await page.keyboard.press('End')
  await page.keyboard.type(', and more')
  const restore = page.getByRole('button', { name: 'Restore' })
  await restore.hover()
  await page.getByRole('tooltip').getByText("Make Original text 1 this track's text again").waitFor()
  // Nothing saves the typed words explicitly. Restoring has to set them aside as they stand, or
  // the second original text would lack ", and more".
  await restore.click()
  await page.getByRole('listitem', { name: 'Original text 2' }).waitFor()
  expect(getTranscript(index, id)?.text).toBe('Words of last year')
  // The last saved text is the one just replaced, and it keeps the chords that the typing never
  // touched.
  expect(listSavedTexts(index, id).at(-1)?.segments).toEqual([
    { t: 0, text: 'Words of today, and more', chords: 'C' },
  ])
})
