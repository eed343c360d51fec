/*
 * Runs the whole app on a Mac set up for the test, first through npm start and then as the
 * packaged bundle. The same helper checks both: it takes the address from the process output,
 * fetches the page, records a memo and polls the API until the expected titles are listed. The
 * second run builds on the first, with the same library and settings, so it expects one title
 * more.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { currentProduct } from '../../src/app/product.ts'
import { WORKBENCH_HOME } from '../../src/filesystem/paths.ts'
import { writeLibraryHorizon } from '../../src/processing/libraryHorizon.ts'
import { writeSettings } from '../../src/settings/settings.ts'
import type { ApiRecording } from '../../src/shared/apiRecording.ts'
import { SYNCED_STORE_RECORDINGS_DIR } from '../../src/voice-memos/syncedStore.ts'
import { useBareMac } from '../bareMac.ts'
import { makeMemoLibrary, TITLE } from '../memoLibrary.ts'
import { writtenNote } from '../notesApp.ts'
import { finishSetup } from '../pastSetup.ts'
import { recordMemo } from '../recordMemo.ts'

const named = expect.stringContaining(TITLE)

/** Waits for the window of an app that was just started, records a memo, and waits until these titles are in the library. */
async function recordAndSee({ said }: { said: () => string }, id: string, titles: unknown[]) {
  await expect.poll(said).toContain('[electron] shows http')
  const [, origin] = /shows (http:\/\/[^/]+)/.exec(said()) ?? []
  const page = await fetch(`${origin}/`)
  expect(await page.text()).toContain('<script')
  recordMemo(id)
  const listed = async () => {
    const answer = await fetch(`${origin}/api/recordings`)
    const { recordings } = (await answer.json()) as { recordings: ApiRecording[] }
    // Sorted, because the order of the list is of no interest here; callers must therefore pass
    // their titles in sorted order too.
    return recordings.map(({ title }) => title).sort()
  }
  await expect.poll(listed).toEqual(titles)
}

test('on a bare Mac npm start opens the window and names the next memo, and so does the app packaged there', {
  timeout: 300_000,
}, async () => {
  await makeMemoLibrary(['first'], new Date('2026-03-20T20:00:00Z'))
  writeLibraryHorizon(new Date('2026-03-20T20:00:01Z'))
  finishSetup(WORKBENCH_HOME)
  writeSettings({ appleNotesSyncEnabled: true })
  const mac = useBareMac()
  const sound = { name: 'Chorus.m4a', file: join(SYNCED_STORE_RECORDINGS_DIR, 'first.m4a') }
  const notes = [writtenNote('song', 'Low tide', { attachments: [sound] })]
  const accounts = [{ name: 'iCloud', folders: [{ name: 'Notes', notes }] }]
  writeFileSync(join(mac.state, 'notes.json'), JSON.stringify(accounts))

  const started = mac.npmRun('start')
  await recordAndSee(started, 'second', ['Chorus', 'New Recording', named])
  expect(started.said()).toContain('macOS asks about Terminal, not about Pellucrane')
  // macOS's own classifier and recogniser are in use.
  expect(started.said()).not.toContain('left out')
  // Whoever opens a private link asks the server beside the app.
  const askForLink = () =>
    fetch(`http://127.0.0.1:${currentProduct().apiPort + 1}/`).then(() => 'answered', String)
  // A fetch resolves on whatever status comes back, so "answered" means only that something
  // listens on that port. A refused connection becomes its error text, and the poll tries again.
  await expect.poll(askForLink).toBe('answered')
  await started.stop()

  const identity = '-c user.name=Test -c user.email=test@example.org'
  // The identity is passed with the command, so the commit needs no git configuration on this Mac.
  await mac.run(`git init -q && git ${identity} commit -q --allow-empty -m One`).ended
  const packaging = mac.npmRun('app:dist')
  expect(await packaging.ended, packaging.said()).toBe(0)
  // The path is made absolute before the change to the root folder, so the app can't lean on the
  // project as its working directory. With exec the app takes the shell's place as the process
  // that is watched.
  const packaged = mac.run(
    'app=$PWD/release/mac-arm64/PelluCrane.app; cd / && exec "$app/Contents/MacOS/PelluCrane"',
  )
  // Two generated titles now: the memo from the first run is still listed beside the new one.
  await recordAndSee(packaged, 'third', ['Chorus', 'New Recording', named, named])
  expect(packaged.said()).toContain('"packaged":true')
})
