/*
 * Runs the settings paths against a test server to pin down what a change may hold, what is stored
 * of it and what it sets off elsewhere. The tests send patches through startSettings and compare
 * the replies with a later read, with the telemetry state or with the triggers that reach a sync
 * runner. Folders that a patch names are made under WORKBENCH_HOME, because the paths are checked
 * against the real disk.
 */
import { mkdirSync, rmdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { startTestServer } from '../../../test/apiServer.ts'
import { WORKBENCH_HOME } from '../../filesystem/paths.ts'
import { resetSettingsCache } from '../../settings/settings.ts'
import { setSyncRunner } from '../../sync/syncCoordinator.ts'
import { incrementTelemetryCounter, readTelemetryState } from '../../telemetry/counters.ts'
import { readFunnelState } from '../../telemetry/funnelState.ts'
import { markFunnelStep } from '../../telemetry/setupFunnel.ts'

// Settings are cached in the module, so what one test had read could otherwise show up in the
// next.
beforeEach(() => resetSettingsCache())

async function startSettings() {
  // The raw ask is handed out too, for bodies that put can't send, such as broken JSON.
  const { ask, send } = await startTestServer({ recordings: [] })
  return {
    ask,
    read: () => send('GET', '/api/settings'),
    put: (patch: object) => send('PUT', '/api/settings', patch),
  }
}

test('a Mac without settings is told the defaults, and what it can choose from', async () => {
  const { read } = await startSettings()
  expect(await read()).toMatchObject({
    status: 200,
    body: {
      stored: {},
      effective: { transcribeBackend: 'whisper_cpp', speechGateDbfs: -45 },
      analytics: { usageEnabled: true },
      options: { whisperModels: ['large-v3-turbo', 'small', 'base', 'tiny'] },
      meta: { folderPickerAvailable: false, appleNotesSyncEnabled: false, devTools: true },
    },
  })
})

test('a change is kept beside what was there, and null takes a choice back', async () => {
  const { read, put } = await startSettings()
  const folder = join(WORKBENCH_HOME, 'imports')
  mkdirSync(folder, { recursive: true })
  // Gives the second patch something to merge with: hold, the import folder and the notes folder
  // must all outlive it.
  await put({ triageLabels: { hold: 'Later' }, importFolderPath: folder, appleNotesFolder: ' Lyrics ' })
  // Each value shows a rule. The label of a space and 30 letters is trimmed and cut to 24, the
  // text '-45.06' becomes the number -45.1, and null sets the trim threshold back to 0. The time
  // 'once' is replaced by the server's own.
  const { body } = await put({
    triageLabels: { keepers: ` ${'k'.repeat(30)}` },
    speechGateDbfs: '-45.06',
    trimThresholdDbfs: null,
    askBeforeArchiving: false,
    publishBacklog: false,
    profile: { firstName: ' ' },
    termsAcceptance: {
      termsVersion: '2',
      termsUpdated: 'May',
      privacyUpdated: 'June',
      acceptedAt: 'once',
    },
  })
  const stored = {
    triageLabels: { keepers: 'k'.repeat(24), hold: 'Later' },
    speechGateDbfs: -45.1,
    trimThresholdDbfs: 0,
    importFolderPath: folder,
    appleNotesFolder: 'Lyrics',
    askBeforeArchiving: false,
    termsAcceptance: {
      termsVersion: '2',
      termsUpdated: 'May',
      privacyUpdated: 'June',
      acceptedAt: expect.stringMatching(/^\d{4}-/),
      appVersion: expect.any(String),
    },
  }
  expect(body).toMatchObject({ meta: { appleNotesSyncEnabled: true } })
  // An exact comparison, so publishBacklog and the profile with a blank first name must be missing
  // from what is stored.
  expect((body as { stored: unknown }).stored).toEqual(stored)
  // The reply to a change has the same body as a fresh read, so a client needn't ask again.
  expect(await read()).toEqual({ status: 200, body })

  // An empty label, a blank path and null all take a setting away. With both labels gone
  // triageLabels itself goes too, while settings that the patch doesn't name stay.
  const bare = await put({
    triageLabels: { keepers: '', hold: '' },
    importFolderPath: ' ',
    appleNotesFolder: null,
    termsAcceptance: null,
  })
  expect((bare.body as { stored: unknown }).stored).toEqual({
    speechGateDbfs: -45.1,
    trimThresholdDbfs: 0,
    askBeforeArchiving: false,
  })
})

const FILE = join(WORKBENCH_HOME, 'song.txt')

// Each row is a faulty patch and the one error it earns. In the second row both values are wrong
// and the model is reported, which fixes the order of the checks. -80.01 is refused although it
// would round to -80, so the range is tested before rounding. '0x0' and [-5] are there because
// Number() would turn them into 0 and -5, both within range.
test.each([
  [{ triageLabels: { later: 'Later' } }, 'triageLabels takes names for keepers and hold, as text'],
  [
    { deviceSyncEnabled: 'true', whisperModel: 'medium' },
    'whisperModel must be one of: large-v3-turbo, small, base, tiny',
  ],
  [{ deviceSyncEnabled: 'true' }, 'deviceSyncEnabled must be a boolean'],
  [{ speechGateDbfs: -80.01 }, 'speechGateDbfs must be a number between -80 and 0'],
  [{ speechGateDbfs: '0x0' }, 'speechGateDbfs must be a number between -80 and 0'],
  [{ speechGateDbfs: [-5] }, 'speechGateDbfs must be a number between -80 and 0'],
  [
    { trimThresholdDbfs: 'loud' },
    'trimThresholdDbfs must be a number between -80 and 0 (1 decimal, e.g. -20.1)',
  ],
  [{ importFolderPath: 5 }, 'importFolderPath must be a string or null'],
  [
    { importFolderPath: '~/no such folder' },
    `importFolderPath does not exist or is not readable: ${join(homedir(), 'no such folder')}`,
  ],
  [{ snapshotFolderPath: FILE }, `snapshotFolderPath is not a directory: ${FILE}`],
  [
    { termsAcceptance: { termsVersion: '2' } },
    'termsAcceptance names termsVersion, termsUpdated and privacyUpdated',
  ],
  [{ profile: { firstName: 5 } }, 'profile.firstName must be a string'],
])('%j is refused, and nothing of it is kept', async (fault, error) => {
  const { read, put } = await startSettings()
  writeFileSync(FILE, '')
  // The valid askBeforeArchiving travels along to show that a patch is taken whole or not at all.
  expect(await put({ ...fault, askBeforeArchiving: false })).toEqual({ status: 400, body: { error } })
  expect(await read()).toMatchObject({ body: { stored: {} } })
})

test.each(['importFolderPath', 'syncContainerPath', 'snapshotFolderPath'])(
  'a folder that is away keeps nothing else from being saved, but can’t be chosen anew: %s',
  async (key) => {
    const { put } = await startSettings()
    const folder = join(WORKBENCH_HOME, 'drive')
    mkdirSync(folder)
    await put({ [key]: folder })
    rmdirSync(folder)
    // The path equals the stored one, so its absence from the disk is let pass and the other
    // setting is saved.
    expect(await put({ [key]: folder, autoPlayOnClick: true })).toMatchObject({
      status: 200,
      body: { stored: { [key]: folder, autoPlayOnClick: true } },
    })
    // Once cleared, the same path counts as a new choice and has to exist, hence the 400.
    await put({ [key]: null })
    expect((await put({ [key]: folder })).status).toBe(400)
  },
)

test('a body that names no settings is told as a failure', async () => {
  const { ask } = await startSettings()
  // The first isn't JSON at all. The other two parse, but not to an object, and all three end as a
  // 500 and not as the 400 of a refused setting.
  for (const body of ['{', 'null', '"small"']) {
    const reply = await ask('/api/settings', { method: 'PUT', body })
    expect([reply.status, await reply.json()]).toEqual([500, { error: expect.any(String) }])
  }
})

test('turning usage reports off drops what was counted for the next one, and how far setup came', async () => {
  const { put } = await startSettings()
  incrementTelemetryCounter('trashActions', 3)
  markFunnelStep('play.first')
  // Reports are on by default, so this changes nothing and the count of 3 must survive.
  await put({ usageAnalyticsEnabled: true })
  expect(readTelemetryState().counters.trashActions).toBe(3)
  expect(readFunnelState().steps).toHaveProperty(['play.first'])
  await put({ usageAnalyticsEnabled: false })
  expect(readTelemetryState().counters.trashActions).toBe(0)
  expect(readFunnelState().steps).toEqual({})
})

test('what was done while usage reports were off is never told', async () => {
  const { put } = await startSettings()
  await put({ usageAnalyticsEnabled: false })
  incrementTelemetryCounter('trashActions', 3)
  // Going from off to on also clears the counters, or the 3 counted in between would be in the
  // next report.
  await put({ usageAnalyticsEnabled: true })
  expect(readTelemetryState().counters.trashActions).toBe(0)
})

test('the shared folder is read again whenever its settings are sent, and only then', async () => {
  const { put } = await startSettings()
  const triggers: string[] = []
  setSyncRunner({
    // The runner notes its trigger and then fails, so the 200 replies below also prove that a
    // failed pass doesn't spoil the saving of settings.
    async run(trigger) {
      triggers.push(trigger)
      throw new Error('The phone is away')
    },
  })
  // The runner is module state, and left in place it would be called by later tests.
  onTestFinished(() => setSyncRunner(null))
  await put({ askBeforeArchiving: false })
  expect(triggers).toEqual([])
  expect((await put({ syncContainerEnabled: true })).status).toBe(200)
  // Null counts as well: it is the presence of the key that asks for a pass, not its value.
  expect((await put({ syncContainerPath: null })).status).toBe(200)
  expect(triggers).toEqual(['settings', 'settings'])
})
