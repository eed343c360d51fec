/*
 * Runs resetFirstUseProfile against a real profile folder and checks what is left of the files,
 * the index and the stamp. Profiles are filled through the app's own writers and read back through
 * its own readers, so the tests also cover what the next start would make of the result. The order
 * of the reset's steps is checked by looking at the folder as it stands in between, and its way
 * back by a failure at the last moment of the transaction.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join, relative } from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { indexIn } from '../../test/killed.ts'
import { leftAtChanges } from '../../test/leftAtChanges.ts'
import { openWorkbenchIndex } from '../database/open.ts'
import { setUserVersion } from '../database/runMigrations.ts'
import { updateUserTitle } from '../database/titleSuggestions.ts'
import { getTranscript } from '../database/transcripts.ts'
import { updateUserTranscript } from '../database/userTranscripts.ts'
import { withIndex } from '../database/withIndex.ts'
import { claim } from '../filesystem/claim.ts'
import { readJsonFile } from '../filesystem/jsonFile.ts'
import { WORKBENCH_HOME, WORKBENCH_INDEX_DB_PATH } from '../filesystem/paths.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { resetSettingsCache, writeSettings } from '../settings/settings.ts'
import { SYNC_LOGS_DIR } from '../sync/rememberedOps.ts'
import { getInstallId, markAnalyticsChoiceMade, readTelemetryState } from '../telemetry/counters.ts'
import { ensureFirstUseStamped, markFirstUseComplete } from './firstUse.ts'
import { readProfileStamp } from './stamp.ts'
import { firstUseProfileFiles, removeLeftovers, resetFirstUseProfile } from './startOver.ts'
import { checkStartup } from './startupVerdict.ts'

/**
 * Nothing here is missing, so when ensureFirstUseStamped still answers false, that can't be put
 * down to the setup steps themselves.
 */
const READY = { nameOk: true, fdaOk: true, whisperReady: true, titleReady: true }
const START_OVER = { keepModels: true, reason: 'start_over' } as const

// Settings are cached in the process as well, so removing the folder alone could let one test's
// settings reach the next.
beforeEach(() => {
  removeFolder(WORKBENCH_HOME)
  resetSettingsCache()
})

/**
 * Names are relative to the profile folder. An empty object is written so that the files read as
 * JSON also parse.
 */
function put(...names: string[]) {
  for (const name of names) {
    const path = join(WORKBENCH_HOME, name)
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, '{}')
  }
}

/** Somebody who has used the app: with words of their own under a memo and a take. */
function makeProfile() {
  // An opt-out, the opposite of what holds without a settings file. That makes the order in which
  // the reset drops the choice and the settings matter.
  writeSettings({ usageAnalyticsEnabled: false })
  getInstallId()
  markAnalyticsChoiceMade()
  markFirstUseComplete()
  withIndex((index) => {
    // One id of each kind: the reset has to clear what was typed under the memo and keep the same
    // words under the take.
    for (const id of ['memo', 'take:1']) {
      updateUserTitle(index, id, 'Mine')
      updateUserTranscript(index, id, [{ t: 0, text: 'My words' }])
    }
  })
}

test('a profile begins anew, and what the user made in the app stays', async () => {
  makeProfile()
  put(
    relative(WORKBENCH_HOME, join(SYNC_LOGS_DIR, 'of-a-folder')),
    'sync-library.json',
    'cache/peaks/memo',
    'takes/take-1.m4a',
    'takes/.take-2.part.wav',
  )
  // One leftover for each folder: both begin with a dot and end in .part.m4a or .tmp. The
  // .part.wav above ends in neither, so it must stay.
  put('takes/.take-3.part.m4a', 'snippets/.snip-4.tmp', 'snippets/snip-5.m4a', 'models/title.gguf')
  put('sync-identity.json', 'private-links.json', 'library-horizon.json', 'audio/phone.m4a', 'backups/old')
  const { installId } = readTelemetryState()

  // All four profile files have to exist beforehand for this to match. Two of them, the stamp and
  // the telemetry state, count as removed although they are there again afterwards, begun anew.
  expect(await resetFirstUseProfile(START_OVER)).toEqual({
    removed: firstUseProfileFiles(),
    modelsRemoved: [],
    snippetsRemoved: 1,
    takesRemoved: 1,
  })
  // Lock files and the index with its companions are left out, since which of them are lying about
  // isn't the point here.
  const files = readdirSync(WORKBENCH_HOME, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && !/\.lock$|^index/.test(entry.name))
    .map(({ parentPath, name }) => relative(WORKBENCH_HOME, join(parentPath, name)))
  expect(files.sort()).toEqual([
    'audio/phone.m4a',
    'backups/old',
    'library-horizon.json',
    'models/title.gguf',
    'private-links.json',
    'profile.json',
    'snippets/snip-5.m4a',
    'sync-identity.json',
    'sync-logs/of-a-folder',
    'takes/.take-2.part.wav',
    'takes/take-1.m4a',
    'telemetry.json',
  ])
  // The install stays the same one, but its user has to be asked about analytics again.
  expect(readTelemetryState()).toMatchObject({ installId })
  expect(readTelemetryState().analyticsChoiceMade).toBeUndefined()
  expect(withIndex((index) => ['memo', 'take:1'].map((id) => getTranscript(index, id)?.text))).toEqual([
    undefined,
    'My words',
  ])
  // The pending mark in the stamp holds the profile in setup, even with everything ready.
  expect(ensureFirstUseStamped(undefined, READY)).toBe(false)
})

test('whenever it is killed, an emptied library is in setup, and nothing is sent that was not agreed to', async () => {
  makeProfile()
  put('cache/peaks/memo', 'takes/.take-3.part.m4a')
  const left = await leftAtChanges(WORKBENCH_HOME, () => resetFirstUseProfile(START_OVER))
  const states = left.map((home) => {
    const index = indexIn(join(home, 'index'))
    const isEmptied = getTranscript(index, 'memo') === null
    // Holds at every point where the reset may be cut off, not only at its end.
    expect(getTranscript(index, 'take:1')?.text).toBe('My words')
    index.close()
    return [
      isEmptied ? 'emptied' : 'full',
      ensureFirstUseStamped(join(home, 'profile.json'), READY) ? 'set up' : 'in setup',
      /"analyticsChoiceMade"/.test(readFileSync(join(home, 'telemetry.json'), 'utf8'))
        ? 'asked'
        : 'not asked',
      existsSync(join(home, 'settings.json')) ? 'with settings' : 'without',
    ].join(', ')
  })
  // A Set keeps the order of first sight, so this pins the sequence too: index, then choice, then
  // settings. Were the settings to go before the choice, a cut in between would give "asked,
  // without": a choice on record, but the opt-out lost.
  expect([...new Set(states)]).toEqual([
    'full, set up, asked, with settings',
    'emptied, in setup, asked, with settings',
    'emptied, in setup, not asked, with settings',
    'emptied, in setup, not asked, without',
  ])
})

test('a library that cannot be emptied is left as it was', async () => {
  makeProfile()
  // Noticed only when all is to be stored.
  withIndex((index) =>
    index.exec(`
      CREATE TABLE held (id REFERENCES transcripts (source_id) DEFERRABLE INITIALLY DEFERRED);
      INSERT INTO held VALUES ('memo');
    `),
  )
  // The deferred key fails at the commit, when emptyIndex has already marked the profile as
  // pending.
  await expect(resetFirstUseProfile(START_OVER)).rejects.toThrow('FOREIGN KEY')
  // The stamp is a file outside the transaction, so the rollback doesn't bring it back. emptyIndex
  // writes the old one again, or a full library would be stuck in setup.
  expect(readProfileStamp()?.firstUseComplete).toBe(true)
  expect(withIndex((index) => getTranscript(index, 'memo')?.text)).toBe('My words')
})

test('a profile of a newer version is this one’s after it', async () => {
  const index = openWorkbenchIndex(WORKBENCH_INDEX_DB_PATH)
  setUserVersion(index, 99)
  index.close()
  expect(checkStartup().kind).toBe('newer-profile')
  // The verdict goes by the higher of the stamp's and the index's version, so a new stamp alone
  // wouldn't do: the index has to come down from 99 as well.
  await resetFirstUseProfile(START_OVER)
  expect(checkStartup()).toEqual({ kind: 'ok' })
})

test('developers may have the models gone, too, but not what a link leads to', async () => {
  put('models/title.gguf', 'models/clap/model.onnx')
  const forDevelopers = () => resetFirstUseProfile({ keepModels: false, reason: 'dev' })
  // Only names directly in the models folder are reported: clap goes as a whole, without its
  // model.onnx being listed.
  expect((await forDevelopers()).modelsRemoved).toEqual(['clap', 'title.gguf'])
  expect(readJsonFile(join(WORKBENCH_HOME, 'dev-reset-horizon.json'))).toEqual({ at: expect.any(String) })

  const elsewhere = makeTempFolder('pellucrane-models-')
  onTestFinished(() => removeFolder(elsewhere))
  writeFileSync(join(elsewhere, 'title.gguf'), '')
  // A link can't be made where a folder still stands.
  removeFolder(join(WORKBENCH_HOME, 'models'))
  symlinkSync(elsewhere, join(WORKBENCH_HOME, 'models'))
  // The link itself is removed and reported as one entry; the file behind it is checked next.
  expect((await forDevelopers()).modelsRemoved).toEqual(['(link)'])
  expect(readdirSync(elsewhere)).toEqual(['title.gguf'])
  // With the link gone there is no models folder at all, which gives an empty list and no error.
  expect((await forDevelopers()).modelsRemoved).toEqual([])
})

test('what is being cut or encoded just now is no leftover', () => {
  put('snippets/.snip-1.part.m4a')
  const folder = join(WORKBENCH_HOME, 'snippets')
  // The lock's name is the leftover's without its ending: .snip-1.part.m4a belongs to
  // .snip-1.lock. While it is held, removeLeftovers can't claim it and passes the file over.
  const release = claim(join(folder, '.snip-1.lock'))
  expect(removeLeftovers(folder)).toBe(0)
  release?.()
  expect(removeLeftovers(folder)).toBe(1)
})
