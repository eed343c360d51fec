import { expect, test } from 'vitest'
import { updateUserTranscript } from '../../src/database/userTranscripts.ts'
import { MICROPHONE } from './microphone.ts'
import { openApp, rows } from './openApp.ts'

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
  const { page, openIndex } = await openApp()
  await page.addInitScript(MICROPHONE)
  await page.addInitScript(LISTEN)
  const open = async () => {
    await page.reload()
    await rows(page).first().waitFor()
  }
  const said = () => page.evaluate<string[]>('said')
  const focus = page.locator(':focus')
  const focused = async () => ((await focus.count()) ? focus.ariaSnapshot() : '')
  const hears = (words: RegExp) => expect.poll(focused).toMatch(words)
  const pressAt = async (words: RegExp) => {
    do await page.keyboard.press('Tab')
    while (!words.test(await focused()))
    await page.keyboard.press('Enter')
  }

  await open()
  await pressAt(/^- button "Add New"/)
  await hears(/^- button "Record"/)
  await page.keyboard.press('Enter')
  await hears(/^- button "Stop recording"/)
  const clock = page.getByRole('timer')
  await clock.getByText('0:01').waitFor()
  const before = await said()
  await clock.getByText('0:03').waitFor()
  // It would be in the recording.
  expect(await said()).toEqual(before)
  await page.keyboard.press('Enter')
  await hears(/^- button "New Recording, /)

  await page.keyboard.press('Enter')
  await hears(/^- textbox "Edit title"/)
  await page.keyboard.type('Paper boats')
  await page.keyboard.press('Enter')
  await hears(/^- button "Paper boats /)

  const id = (await focus.getAttribute('data-id')) ?? ''
  updateUserTranscript(openIndex(), id, [{ t: 0, text: 'Low tied' }])
  await open()
  await pressAt(/^- group "Lyrics, click to edit": Low tied/)
  await hears(/^- textbox "Edit transcript"/)
  await page.keyboard.press('End')
  await page.keyboard.press('Backspace')
  await page.keyboard.press('Backspace')
  await page.keyboard.type('de')
  await page.keyboard.press('Escape')
  await hears(/^- group "Lyrics, click to edit": Low tide/)

  await pressAt(/^- button "Keep this recording"/)
  // The title of the next one, or that there is none.
  await expect.poll(said).toHaveLength(1)
  await page.keyboard.press('Meta+f')
  await hears(/"Search recordings"/)
  await page.keyboard.type('low tide')
  await expect.poll(async () => (await said()).at(-1)).toMatch(/^Nothing under Backlog matches/)
  await pressAt(/^- button "Show 1 recording under Keepers"/)
  await hears(/^- button "Paper boats .*Low tide/)
})
