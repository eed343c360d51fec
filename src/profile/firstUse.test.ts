import { mkdirSync, writeFileSync } from 'node:fs'
import { beforeEach, expect, test } from 'vitest'
import { CURRENT_SCHEMA_VERSION } from '../database/migrations.ts'
import { writeJsonFile } from '../filesystem/jsonFile.ts'
import { WORKBENCH_HOME, WORKBENCH_MODELS_DIR } from '../filesystem/paths.ts'
import { removeFolder } from '../filesystem/tempFolder.ts'
import { LOCAL_TITLE_MODEL_SPEC, modelFilePath } from '../runtime/models.ts'
import { writeSettings } from '../settings/settings.ts'
import { SYNCED_STORE_RECORDINGS_DIR, syncedStoreDbPath } from '../voice-memos/syncedStore.ts'
import {
  ensureFirstUseStamped,
  markFirstUseComplete,
  markFirstUsePending,
  readFirstUseInputs,
} from './firstUse.ts'
import { PROFILE_STAMP_PATH, readProfileStamp, writeProfileStamp } from './stamp.ts'

const READY = { nameOk: true, fdaOk: true, whisperReady: true, titleReady: true }
const newBuild = { appVersion: '2.0.0', schemaVersion: CURRENT_SCHEMA_VERSION }

beforeEach(() => removeFolder(WORKBENCH_HOME))

test('a new build says who it is and leaves setup as it stands', () => {
  const states = [markFirstUsePending, markFirstUseComplete].map((mark) => {
    mark()
    writeProfileStamp(newBuild)
    return readProfileStamp()
  })
  expect(states).toMatchObject([
    { ...newBuild, firstUseComplete: false, firstUsePending: true },
    { ...newBuild, firstUseComplete: true, firstUsePending: false },
  ])
})

test('who used the app before setup was noted is past it', () => {
  writeJsonFile(PROFILE_STAMP_PATH, { schemaVersion: 20 })
  expect(ensureFirstUseStamped(PROFILE_STAMP_PATH, { ...READY, titleReady: false })).toBe(false)
  expect(readProfileStamp()).toMatchObject({ appVersion: 'unknown', schemaVersion: 20 })
  expect(ensureFirstUseStamped(PROFILE_STAMP_PATH, READY)).toBe(true)
  expect(readProfileStamp()).toMatchObject({ schemaVersion: CURRENT_SCHEMA_VERSION, firstUseComplete: true })
})

test('after a Start over only the wizard ends setup, however complete the profile looks', () => {
  markFirstUsePending()
  expect(ensureFirstUseStamped(PROFILE_STAMP_PATH, READY)).toBe(false)
})

test('setup asks for a name, the recordings and both models', () => {
  expect(readFirstUseInputs()).toEqual({
    nameOk: false,
    fdaOk: false,
    whisperReady: false,
    titleReady: false,
  })
  writeSettings({ profile: { firstName: 'Ada' }, whisperModel: 'tiny' })
  mkdirSync(SYNCED_STORE_RECORDINGS_DIR, { recursive: true })
  mkdirSync(WORKBENCH_MODELS_DIR)
  const models = [modelFilePath('tiny'), modelFilePath(LOCAL_TITLE_MODEL_SPEC.id)]
  for (const path of [syncedStoreDbPath(SYNCED_STORE_RECORDINGS_DIR), ...models]) {
    if (path) writeFileSync(path, '')
  }
  expect(readFirstUseInputs()).toEqual(READY)
})
