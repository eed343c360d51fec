/*
 * Checks that the window can be used without seeing it. One test walks through the screens in a
 * fixed order and has `faults` examine the part that each step changed. The other works by keys
 * alone, and knows where it is only from the focused element and from what live regions announce.
 * Both write a transcript straight into the index and reload the page, since the words don't come
 * from a real transcription.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { updateUserTranscript } from '../../src/database/userTranscripts.ts'
import { SYNCED_STORE_RECORDINGS_DIR } from '../../src/voice-memos/syncedStore.ts'
import { makeMemoLibrary } from '../memoLibrary.ts'
import { faults } from './faults.ts'
import { MICROPHONE } from './microphone.ts'
import { openApp, rows } from './openApp.ts'

/**
 * Without `exact`, Playwright would also take a button whose name merely contains this one.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
const leave = (page: Page) => page.keyboard.press('Escape')
const search = (page: Page, text: string) => page.getByLabel('Search recordings').fill(text)
async function choose(page: Page, name: string) {
  await press(page, 'Pellucrane menu')
  await page.getByRole('menuitem', { name }).click()
}

/**
 * Without this wait the settings could be examined before there is anything in them.
 */
const settingsLoaded = (page: Page) => page.getByRole('tabpanel').waitFor()

/** The app with so few recordings that it's there at once. */
async function openSmallLibrary() {
  await makeMemoLibrary(['first', 'second', 'third'])
  return openApp([], SYNCED_STORE_RECORDINGS_DIR)
}

/**
 * The part is a CSS selector, and only what lies within it is examined. A step starts from the
 * screen that the one before it left behind, often by closing that with Escape first, so steps
 * can't be moved or dropped on their own.
 */
type Screen = [part: string, open: (page: Page) => Promise<unknown>]

/** One after the other, each with the part of the window that it changes. */
const SCREENS: Screen[] = [
  ['html', (page) => page.getByText('Low tide').first().waitFor()],
  ['main', (page) => press(page, 'Edit with chords')],
  ['main', (page) => page.getByLabel('Lyrics, click to edit').press('Enter')],
  ['.player', (page) => press(page, 'Select a snippet')],
  ['main', (page) => press(page, 'Effects')],
  // Over the effects, which stay open.
  ['[role=menu]', (page) => press(page, 'Memo actions')],
  ['dialog', (page) => page.getByRole('menuitem', { name: 'Share to Reddit…' }).click()],
  ['[role=dialog]', (page) => leave(page).then(() => press(page, 'Tuner'))],
  ['dialog', (page) => leave(page).then(() => press(page, 'Archive this'))],
  ['main', (page) => leave(page).then(() => press(page, 'Add New'))],
  ['.library', (page) => leave(page).then(() => search(page, 'nothing like it'))],
  ['[data-returns-focus]', (page) => search(page, '').then(() => page.keyboard.press('Meta+h'))],
  ['dialog', (page) => choose(page, 'Contact Support…')],
  ['dialog', (page) => leave(page).then(() => choose(page, 'About'))],
  ['main', (page) => leave(page).then(() => choose(page, 'Settings').then(() => settingsLoaded(page)))],
  ...['Sync', 'Archive', 'Backups', 'Privacy', 'About'].map(
    (name): Screen => ['[role=tabpanel]:not([hidden])', (page) => page.getByRole('tab', { name }).click()],
  ),
  ['dialog', (page) => press(page, 'Process Library…')],
]

test('no screen shuts anybody out', async () => {
  const { page, openIndex } = await openSmallLibrary()
  const id = (await rows(page).first().getAttribute('data-id')) ?? ''
  // The first screen waits for these words, and the chords give the chord editor something to
  // show.
  updateUserTranscript(openIndex(), id, [{ t: 0, text: 'Low tide', chords: 'C  G' }])
  await page.reload()
  for (const [at, [part, open]] of SCREENS.entries()) {
    await open(page)
    await page.locator(part).first().waitFor()
    // Place and part stand on both sides only so that a failure names the screen: `dialog` alone
    // occurs several times in the list.
    expect([at, part, await faults(page, part)]).toEqual([at, part, []])
  }
})

/** Notes what a screen reader says by itself: of a region that has news, all that it holds. */
const LISTEN = `
  globalThis.said = []
  new MutationObserver((changes) => {
    for (const { target, type, addedNodes } of changes) {
      const place = target instanceof Element ? target : target.parentElement
      const region = place?.closest('[aria-live], [role=status], [role=alert], [role=timer]')
      const isSilent = !region || region.matches('[aria-live=off], [role=timer]') || place.closest('[aria-hidden=true]')
      if (isSilent || (type === 'childList' && !addedNodes.length)) continue
      const heard = region.cloneNode(true)
      for (const unheard of heard.querySelectorAll('[aria-hidden=true]')) unheard.remove()
      if (heard.textContent) said.push(heard.textContent)
    }
  }).observe(document, { childList: true, characterData: true, subtree: true })
`

test('who only hears the window records a song, names it, corrects a line, keeps it and finds it again', async () => {
  const { page, openIndex } = await openSmallLibrary()
  await page.addInitScript(MICROPHONE)
  // Scripts added like this run from the next load on. `open` must therefore reload before `said`
  // can be read, and each reload begins with an empty list.
  await page.addInitScript(LISTEN)
  const open = async () => {
    await page.reload()
    await rows(page).first().waitFor()
  }
  const said = () => page.evaluate<string[]>('said')
  const focus = page.locator(':focus')
  // With nothing focused, a snapshot would wait for an element until it timed out, hence the count
  // first.
  const focused = async () => ((await focus.count()) ? focus.ariaSnapshot() : '')
  const hears = (words: RegExp) => expect.poll(focused).toMatch(words)
  const pressAt = async (words: RegExp) => {
    // Tab is pressed at least once, so an element that already has the focus isn't taken at once.
    // If nothing matches, the loop goes round the window until the test times out.
    do await page.keyboard.press('Tab')
    while (!words.test(await focused()))
    await page.keyboard.press('Enter')
  }

  await open()
  // A snapshot begins with the role and then the name, so the pattern demands both: a mere text
  // "Add New" wouldn't do.
  await pressAt(/^- button "Add New"/)
  await hears(/^- button "Record"/)
  await page.keyboard.press('Enter')
  await hears(/^- button "Stop recording"/)
  const clock = page.getByRole('timer')
  await clock.getByText('0:01').waitFor()
  // What is said up to the first second may be said; from there to 0:03 nothing may be added.
  // `LISTEN` leaves out the timer itself, whose text changes all the time.
  const before = await said()
  await clock.getByText('0:03').waitFor()
  // It would be in the recording.
  expect(await said()).toEqual(before)
  await page.keyboard.press('Enter')
  // The focus has to move on to the new recording's row, or the Enter that follows would open no
  // title.
  await hears(/^- button "New Recording, /)

  await page.keyboard.press('Enter')
  await hears(/^- textbox "Edit title"/)
  await page.keyboard.type('Paper boats')
  await page.keyboard.press('Enter')
  await hears(/^- button "Paper boats /)

  const id = (await focus.getAttribute('data-id')) ?? ''
  // Misspelt on purpose, for the correction below.
  updateUserTranscript(openIndex(), id, [{ t: 0, text: 'Low tied' }])
  await open()
  await pressAt(/^- group "Lyrics, click to edit": Low tied/)
  await hears(/^- textbox "Edit transcript"/)
  await page.keyboard.press('End')
  // Two letters go and two come: `Low tied` becomes `Low ti`, and with `de` it is `Low tide`.
  await page.keyboard.press('Backspace')
  await page.keyboard.press('Backspace')
  await page.keyboard.type('de')
  // Escape keeps what was typed here, as the next line demands.
  await leave(page)
  await hears(/^- group "Lyrics, click to edit": Low tide/)

  await pressAt(/^- button "Keep this recording"/)
  // The title of the next one, or that there is none.
  await expect.poll(said).toHaveLength(1)
  await page.keyboard.press('Meta+f')
  await hears(/"Search recordings"/)
  await page.keyboard.type('low tide')
  // Announcements may come while the words are still being typed, so only the latest counts. The
  // song is under Keepers by now, and so Backlog has no match.
  await expect.poll(async () => (await said()).at(-1)).toMatch(/^Nothing under Backlog matches/)
  await pressAt(/^- button "Show 1 recording under Keepers"/)
  await hears(/^- button "Paper boats .*Low tide/)
})
