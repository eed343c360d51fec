import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openServerIndex, startTestServer } from '../../test/apiServer.ts'
import { makeMemoLibrary } from '../../test/memoLibrary.ts'
import { useNotes } from '../../test/notesApp.ts'
import { makeHeldCommand } from '../../test/standIns.ts'
import { storeSungTake } from '../../test/sungTake.ts'
import { getTranscript } from '../database/transcripts.ts'
import { ffmpegBin } from '../runtime/binaries.ts'
import { writeSettings } from '../settings/settings.ts'
import type { SnapshotSummary } from '../shared/snapshots.ts'
import { startWatcherDaemon } from '../watch/daemon.ts'

test.each([
  ['recordings/verse/export-note', 'osascript', 'the export to Apple Notes'],
  ['notes/export-lyrics', 'osascript', 'the export to Apple Notes'],
  ['recordings/verse/analyze', 'ffmpeg', 'the take being processed'],
])('neither a restore nor a Start over meets %s', async (path, tool, work) => {
  const { state, pathOf } = useNotes([{ name: 'iCloud', folders: [] }])
  const real = tool === 'ffmpeg' ? ffmpegBin() : pathOf(tool)
  const held = makeHeldCommand(join(state, 'bin'), tool, `exec '${real}' "$@"`)
  await makeMemoLibrary(['verse'])
  const pauseBackgroundWork = vi.fn()
  const { send } = await startTestServer({ restorePauseTimeoutMs: 0, pauseBackgroundWork })
  const index = openServerIndex()
  storeSungTake(index, 'verse', ['Low tide'])
  const restore = () => send('POST', '/api/snapshots/gone/restore')
  const startOver = () => send('POST', '/api/profile/start-over')

  if (tool === 'ffmpeg') vi.stubEnv('FFMPEG_PATH', held.path)
  onTestFinished(() => void vi.unstubAllEnvs())
  const working = send('POST', `/api/${path}`)
  await held.hasBegun()
  const error = `Wait for ${work} to finish (or cancel it), then restore.`
  expect(await restore()).toEqual({ status: 409, body: { error, code: 'busy' } })
  expect((await startOver()).status).toBe(503)
  expect(getTranscript(index, 'verse')).not.toBeNull()

  held.release()
  await working
  pauseBackgroundWork.mockClear()
  await expect.poll(restore).toMatchObject({ status: 404 })
  expect(pauseBackgroundWork).not.toHaveBeenCalled()
  expect((await startOver()).status).toBe(200)
})

test.each(['restore', 'Start over'])('a Notes that doesn’t answer holds no %s up', async (work) => {
  const { state, replace } = useNotes()
  replace('osascript', `echo >> '${state}/asked'; exec sleep 60`)
  writeSettings({ appleNotesSyncEnabled: true })
  const watcher = startWatcherDaemon({
    recordingsDir: state,
    skipDeviceSync: true,
    skipContainerSync: true,
    onProcess: async () => {},
  })
  const { send } = await startTestServer({
    recordings: [],
    restorePauseTimeoutMs: 20_000,
    pauseBackgroundWork() {
      watcher.stop()
      return { whenIdle: watcher.whenIdle(), resume: () => {} }
    },
  })
  const { snapshot } = (await send('POST', '/api/snapshots')).body as { snapshot: SnapshotSummary }
  const syncing = send('POST', '/api/apple-notes/sync')
  await expect.poll(() => readFileSync(join(state, 'asked'), 'utf8')).toBe('\n\n')
  const path = work === 'restore' ? `/api/snapshots/${snapshot.id}/restore` : '/api/profile/start-over'
  expect((await send('POST', path)).status).toBe(200)
  expect((await syncing).status).toBe(500)
})
