import { existsSync, mkdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { expect, inject, onTestFinished, test, vi } from 'vitest'
import { makeTempFolder, removeFolder } from '../../src/filesystem/tempFolder.ts'
import { whisperCppBin } from '../../src/runtime/binaries.ts'
import { SYNCED_STORE_RECORDINGS_DIR } from '../../src/voice-memos/syncedStore.ts'
import { makeMemoLibrary, TITLE } from '../memoLibrary.ts'
import type { Answer } from '../mirror.ts'
import { startModelServer } from '../modelServer.ts'
import { startServerProcess } from '../serverProcess.ts'
import { makeCommand, useStandIns } from '../standIns.ts'
import { faults } from './faults.ts'
import { rows } from './openApp.ts'
import { openPage, SERVER_PORT } from './openPage.ts'

// The real engines work on several takes here, on a machine that may have other things to do.
vi.setConfig({ testTimeout: 400_000 })

/** The connection breaks in the middle of the file. */
const breakOff: Answer = (response, file) => {
  // The header promises the whole file but half is sent: of 1000 bytes, 500. Destroying the
  // response in the write callback lets that half go out first, so there is something to resume
  // from.
  response.writeHead(200, { 'content-length': file.length })
  response.write(file.subarray(0, file.length / 2), () => response.destroy())
}

/** A Mac on which nobody has used the app yet. */
async function openNewMac(store: string, ...answers: Answer[]) {
  const home = makeTempFolder('pellucrane-new-mac-')
  // biome-ignore lint/correctness/useHookAtTopLevel: it puts stand-ins for macOS on the PATH, and is no hook of React.
  const mac = useStandIns()
  const models = await startModelServer(...answers)
  const start = () => startServerProcess({ home, store, port: SERVER_PORT, nodeOptions: models.nodeOptions })
  // Reassigned by restartServer. The cleanup below reads the variable when the test ends, so it
  // kills the server that runs then and not the first one.
  let server = await start()
  onTestFinished(async () => {
    await server.kill()
    removeFolder(home)
  })
  const page = await openPage(server.origin)
  page.setDefaultTimeout(120_000)
  return {
    mac,
    models,
    page,
    readHome: (file: string) => JSON.parse(readFileSync(join(home, file), 'utf8')),
    restartServer: async () => {
      await server.kill()
      server = await start()
    },
  }
}

/**
 * The exact name matters: without it Playwright also matches buttons that merely contain the word.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
const next = (page: Page) => press(page, 'Next')
const shutsNobodyOut = async (page: Page) => expect(await faults(page)).toEqual([])
const says = (page: Page, text: string | RegExp) => page.getByText(text).first().waitFor()
/**
 * There are two models, and both have to say so.
 */
const modelsAreReady = (page: Page) =>
  expect.poll(() => page.getByText('Ready', { exact: true }).count()).toBe(2)

test('setup leads past everything that goes wrong at first, to a library with its first titles', async () => {
  // Recordings itself has to be a path that can be removed and replaced later in the test, hence
  // the temporary folder around it.
  const store = join(makeTempFolder('pellucrane-memos-'), 'Recordings')
  // A folder in its place refuses to be opened by anyone.
  mkdirSync(join(store, 'CloudRecordings.db'), { recursive: true })
  // Two broken answers, one for the first request of each model.
  const { mac, models, page, readHome } = await openNewMac(store, breakOff, breakOff)

  await shutsNobodyOut(page)
  await next(page)
  const resume = page.getByRole('button', { name: 'Resume' })
  await expect.poll(() => resume.count()).toBe(2)
  await shutsNobodyOut(page)
  expect(await page.getByRole('button', { name: 'Next' }).isDisabled()).toBe(true)
  await resume.first().click()
  await resume.click()
  await modelsAreReady(page)
  // The first two entries belong to the downloads that broke off. The two after them must ask for
  // a byte range, which shows that Resume goes on with a download instead of starting it again.
  expect(models.ranges().slice(2)).toEqual([
    expect.stringMatching(/^bytes=/),
    expect.stringMatching(/^bytes=/),
  ])
  await next(page)

  await says(page, 'One more step')
  await shutsNobodyOut(page)
  expect(await page.getByRole('button', { name: 'Next' }).isDisabled()).toBe(true)
  // The unreadable store makes way for a link to the shared sample library. Nothing is pressed or
  // reloaded here, so the page has to notice by itself that access now works.
  rmSync(store, { recursive: true })
  symlinkSync(inject('store'), store)
  await says(page, 'Pellucrane found 5,000 memos')
  await next(page)

  // The refusal must be in place before the press, which is what runs into it. After it's lifted
  // the button isn't pressed again: the page has to find the connection on its own.
  mac.refuse('osascript', 'Not authorized to send Apple events to Notes. (-1743)')
  await press(page, 'Import lyrics')
  await says(page, 'macOS kept Notes closed')
  await shutsNobodyOut(page)
  mac.allow('osascript')
  await says(page, 'now connected to Apple Notes')
  await next(page)

  await page.getByRole('textbox', { name: 'Email' }).fill('ada@example.org')
  await shutsNobodyOut(page)
  await page.getByRole('checkbox').check()
  await next(page)

  await says(page, 'All finished')
  await page.getByRole('cell', { name: TITLE }).first().waitFor()
  await shutsNobodyOut(page)
  // Reaching the last step isn't the end of setup. The profile stays pending until the library is
  // opened, and the same two flags are checked the other way round after that.
  expect(readHome('profile.json')).toMatchObject({ firstUseComplete: false, firstUsePending: true })
  // Nothing else goes out before the user has had the choice.
  expect(models.connections()).toEqual(new Set([new URL(models.origin).host]))
  await press(page, 'Open my library')
  await rows(page).filter({ hasText: TITLE }).first().waitFor()
  expect(readHome('profile.json')).toMatchObject({ firstUseComplete: true, firstUsePending: false })
  // What may be sent goes now.
  await expect.poll(() => models.connections().size).toBe(2)
})

/** Goes on from the welcome, doing what each step still asks for. Answers what that was. */
async function goToStep(page: Page, step: number) {
  const email = page.getByRole('textbox', { name: 'Email' })
  const done: string[] = []
  // Position 0 is the task of step 1. There are five, as the sixth step has nothing left to ask.
  const tasks = [
    () => {},
    () => modelsAreReady(page),
    () => says(page, 'Pellucrane found 7 memos'),
    async () => {
      const offer = page.getByRole('button', { name: 'Import lyrics' })
      // Either the offer or the finished connection may be on the page, depending on earlier
      // rounds. Waiting for one of the two comes first, because isVisible answers at once and
      // would take a page that is still loading for one without an offer.
      await offer.or(page.getByText('now connected to Apple Notes')).waitFor()
      if (await offer.isVisible()) {
        await offer.click()
        done.push('notes')
      }
      await says(page, 'now connected to Apple Notes')
    },
    async () => {
      // An address that is already there was kept from an earlier round, so the step counts as
      // done and isn't noted again.
      if (await email.inputValue()) return
      await email.fill('ada@example.org')
      await page.getByRole('checkbox').check()
      done.push('name')
    },
  ]
  // Step 3 runs tasks 1 to 3 and presses Next after the first two, so it stops on step 3 with its
  // task done. Step 6 runs all five and presses Next after each. Work on the step where it stops
  // is thus done but not confirmed with Next before the reload, and still has to be kept.
  for (const [place, task] of tasks.slice(0, step).entries()) {
    await says(page, `Step ${place + 1} of 6`)
    await task()
    if (place + 1 < step || step === 6) await next(page)
  }
  await says(page, `Step ${step} of 6`)
  return done
}

test('a reload or a kill at any step leads back to the welcome, with all that was done still there and nothing done twice', async () => {
  await makeMemoLibrary(['a', 'b', 'c', 'd', 'e', 'f', 'g'])
  const folder = makeTempFolder('pellucrane-heard-')
  onTestFinished(() => removeFolder(folder))
  const [log, hold] = [join(folder, 'log'), join(folder, 'hold')]
  writeFileSync(hold, '')
  // The second take stays in hand until the server has been killed.
  const hear = `echo >> '${log}'
    while [ -e '${hold}' ] && [ "$(wc -l < '${log}')" = 2 ]; do sleep 0.1; done
    exec '${whisperCppBin()}' "$@"`
  // Has to be set before the server starts, since a process gets its environment at its start.
  vi.stubEnv('WHISPER_CPP_BIN', makeCommand(folder, 'whisper-cli', hear))
  const heard = () => (existsSync(log) ? readFileSync(log, 'utf8').length : 0)
  const { models, page, restartServer } = await openNewMac(SYNCED_STORE_RECORDINGS_DIR)

  const done: string[] = []
  for (const step of [1, 2, 3, 4, 5, 6]) {
    done.push(...(await goToStep(page, step)))
    if (step === 6) {
      await page.getByRole('cell', { name: TITLE }).first().waitFor()
      // One take is finished and the second has begun. Only now does the restart hit an engine at
      // work.
      await expect.poll(heard).toBe(2)
    }
    // Steps 2, 4 and 6 get a new server as well as a reload; 1, 3 and 5 get the reload alone.
    if (step % 2 === 0) await restartServer()
    await page.reload()
  }
  rmSync(hold)
  done.push(...(await goToStep(page, 6)))
  await press(page, 'Back')
  await next(page)
  await says(page, 'All finished')
  // Five get a title in setup, though the store holds seven memos.
  expect(await page.getByRole('cell', { name: TITLE }).count()).toBe(5)
  // Over seven walks through the steps, Notes was connected once and the address typed once. The
  // two model requests below show the same for the downloads.
  expect(done).toEqual(['notes', 'name'])
  expect(models.requests).toHaveLength(2)
  // The five takes, and the one that was in hand again.
  expect(heard()).toBe(6)

  await page.reload()
  await goToStep(page, 6)
  await says(page, 'All finished')
  expect(await page.getByRole('cell', { name: TITLE }).count()).toBe(5)
  expect(heard()).toBe(6)
})

test.each([
  ['without Voice Memos', () => {}, 'No Voice Memos on this Mac yet'],
  ['without a recording', () => makeMemoLibrary([]), 'Pellucrane found no voice memos'],
])('a Mac %s is set up too', async (_, make, found) => {
  // The store has to be in its final state before the server first looks at it. In the first case
  // nothing is made at all.
  await make()
  const { page, readHome } = await openNewMac(SYNCED_STORE_RECORDINGS_DIR)
  await next(page)
  await modelsAreReady(page)
  await next(page)
  await says(page, found)
  await next(page)
  // Declining Notes must be enough to go on, with no connection made.
  await press(page, 'Not now')
  await next(page)
  await page.getByRole('textbox', { name: 'Email' }).fill('ada@example.org')
  await page.getByRole('checkbox').check()
  await next(page)
  await says(page, 'There’s nothing to process yet')
  await press(page, 'Open my library')
  await expect.poll(() => readHome('profile.json')).toMatchObject({ firstUseComplete: true })
})
