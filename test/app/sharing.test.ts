/*
 * Checks that four ways of handing on a track all carry its trim and its effects. The trim and the
 * effects are set through the API, then the page saves a video and an audio file, shares a file
 * and makes a private link. All four results land in one temporary folder. They are measured
 * against a reference that the test cuts itself from the recording with ffmpeg, which has the trim
 * but not the softer level.
 */
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { probeFileFacts } from '../../src/audio/fileFacts.ts'
import { computePeaks } from '../../src/audio/peaks.ts'
import { runFfmpeg } from '../../src/audio/runFfmpeg.ts'
import { makeTempFolder, removeFolder } from '../../src/filesystem/tempFolder.ts'
import { startTestControlPlane } from '../controlPlane.ts'
import { listenToPrivateLink } from '../openPrivateLink.ts'
import { stopClock } from '../stoppedClock.ts'
import { openApp, rows } from './openApp.ts'

const TRIM = { trimStartSeconds: 2, trimEndSeconds: 6 }
const SOFTER = { bypass: true, masterDb: -12 }

afterEach(() => vi.unstubAllEnvs())

/** The length and the loudest moment of a file. */
async function hear(path: string) {
  const [{ durationSeconds }, { maxAmplitude }] = await Promise.all([
    probeFileFacts(path),
    computePeaks(path),
  ])
  return { seconds: Number(durationSeconds), loudest: maxAmplitude }
}

/**
 * Several names walk into a submenu: the first opens it and the next is chosen inside.
 */
async function choose(page: Page, ...names: string[]) {
  await page.getByRole('button', { name: 'Memo actions' }).click()
  for (const name of names) await page.getByRole('menuitem', { name, exact: true }).click()
}

test('a trimmed track with effects is saved, shared, linked and made a video just as it’s heard', async () => {
  const folder = makeTempFolder('pellucrane-handed-on-')
  onTestFinished(() => removeFolder(folder))
  const downloads = join(folder, 'Downloads')
  mkdirSync(downloads)
  const { origin } = await startTestControlPlane()
  // The environment has to be set before openApp, so that links go to the test's control plane and
  // files to its own folders.
  vi.stubEnv('PELLUCRANE_API_BASE', origin)
  vi.stubEnv('PELLUCRANE_VIDEO_DIR', downloads)
  vi.stubEnv('PELLUCRANE_SHARE_TMP_DIR', join(folder, 'share'))
  vi.stubEnv('PELLUCRANE_SHARE_KEY_FILE', join(folder, 'share-key'))
  const { page, send } = await openApp()
  const id = (await rows(page).first().getAttribute('data-id')) ?? ''
  await send('PUT', 'recordings/labels', { items: [{ id, ...TRIM }] })
  await send('POST', 'recording-effects', { set: { [id]: SOFTER } })
  const recording = await fetch(new URL(`/api/recordings/${id}/audio`, page.url()))
  const whole = join(folder, 'whole.m4a')
  const part = join(folder, 'part.wav')
  writeFileSync(whole, Buffer.from(await recording.arrayBuffer()))
  // Cuts the same seconds as TRIM, 2 to 6. If TRIM changes, this has to follow.
  await runFfmpeg(['-ss', '2', '-to', '6', '-i', whole, part])
  await page.reload()
  await rows(page).first().click()

  for (const name of ['Save as Video…', 'Save Audio to Downloads']) {
    await choose(page, name)
    await page.getByText('Saved “').waitFor()
    await page.getByRole('button', { name: 'Close' }).click()
  }
  // Listening starts before the menu is used, as a download that begins earlier than the wait
  // would be missed.
  const download = page.waitForEvent('download')
  await choose(page, 'Share to Other…')
  await (await download).saveAs(join(downloads, 'shared.m4a'))
  await choose(page, 'Share private link', 'One listen')
  const { sound } = await listenToPrivateLink(
    await page.getByLabel('Private link', { exact: true }).inputValue(),
  )
  writeFileSync(join(downloads, 'linked.m4a'), sound)

  stopClock()
  const { loudest } = await hear(part)
  const files = readdirSync(downloads)
  // The video, the saved audio, the shared file and the linked one. The count keeps the loop below
  // from passing with a file too few.
  expect(files).toHaveLength(4)
  for (const name of files) {
    const heard = await hear(join(downloads, name))
    // Six minus two is 4 seconds, and zero digits allow just under half a second either way.
    expect(heard.seconds).toBeCloseTo(4, 0)
    // A change of -12 dB is a factor of 10^(-12/20), about 0.25. One digit allows 0.05 either way,
    // so 0.20 to 0.30 passes, whereas a file without the effect would give about 1.
    expect(heard.loudest / loudest).toBeCloseTo(0.25, 1)
  }
})
