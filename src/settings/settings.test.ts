/*
 * Checks how the user's choices are parsed, written, read back and combined with environment
 * variables and defaults. Most cases work on the real settings file and change it behind the
 * module's back, as another process would, by overwriting, removing or spoiling it. The module
 * keeps its last reading in memory, so what a case sees depends on both the file and that reading.
 * Several steps therefore turn on whether the cache was reset, and their order can't be changed
 * freely.
 */
import { readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, describe, expect, test } from 'vitest'
import { WORKBENCH_SETTINGS_PATH } from '../filesystem/paths.ts'
import {
  getEffectiveSettings,
  parseSettings,
  readSettings,
  resetSettingsCache,
  roundDbfs1,
  writeSettings,
} from './settings.ts'
import { isAppleNotesSyncEnabled, isUsageAnalyticsEnabled } from './switches.ts'

const onDisk = () => JSON.parse(readFileSync(WORKBENCH_SETTINGS_PATH, 'utf8'))

// The remembered reading has to go along with the file: when a read fails, the last reading is the
// answer, and one case's choices could then turn up in the next.
beforeEach(() => {
  rmSync(WORKBENCH_SETTINGS_PATH, { force: true })
  resetSettingsCache()
})

// A value that fails its check drops its own key and leaves the others. 12.345 becomes 123.45, is
// rounded to 123 and kept as 12.3. Labels are trimmed before they are cut to 24 characters. Only
// `~` and `~/` mean the home folder, so `~mary/x` is resolved against the working directory.
test.each([
  [
    { whisperModel: 'medium', nonsense: 1, transcribeBackend: 'whisper_cpp' },
    { transcribeBackend: 'whisper_cpp' },
  ],
  [{ speechGateDbfs: 12.345, trimThresholdDbfs: '-40' }, { speechGateDbfs: 12.3 }],
  [{ triageLabels: { keepers: ' ' } }, {}],
  [{ triageLabels: { hold: `  ${'x'.repeat(30)}` } }, { triageLabels: { hold: 'x'.repeat(24) } }],
  [{ importFolderPath: ' ~/Music/sketches/ ' }, { importFolderPath: join(homedir(), 'Music/sketches') }],
  [{ importFolderPath: '~mary/x' }, { importFolderPath: join(process.cwd(), '~mary/x') }],
  [{ publishBacklog: 1, autoPlayOnClick: false }, { autoPlayOnClick: false }],
  [{ profile: { firstName: ' ', links: [' '] }, termsAcceptance: { acceptedAt: 'now' } }, {}],
  [['a list'], {}],
])('%j is kept as %j', (raw, kept) => {
  expect(parseSettings(raw)).toEqual(kept)
})

test('halves go up', () => {
  // Math.round takes halves towards plus infinity: -452.5 becomes -452, so -45.2, and 123.5
  // becomes 124, so 12.4. -502.6 is no half and goes to -503.
  expect([-45.25, 12.35, -50.26].map(roundDbfs1)).toEqual([-45.2, 12.4, -50.3])
})

test('a patch changes its own keys, and an empty value takes one away', () => {
  writeSettings({ triageLabels: { hold: 'Maybe' }, importFolderPath: '/music', autoPlayOnClick: true })
  // Labels are merged one level deeper than other keys, or naming keepers would lose hold.
  writeSettings({ triageLabels: { keepers: 'Gems' } })
  writeSettings({ triageLabels: { keepers: '' }, importFolderPath: null })
  expect(onDisk()).toEqual({ autoPlayOnClick: true, triageLabels: { hold: 'Maybe' } })
  // Keys stand in the order of the checks, not of the patch, which named autoPlayOnClick last.
  expect(readFileSync(WORKBENCH_SETTINGS_PATH, 'utf8')).toMatch(/^\{\n {2}"autoPlayOnClick": true,\n.*\}\n$/s)
})

test('what another process writes is seen at once, and is the base of the next write', () => {
  writeSettings({ autoPlayOnClick: true })
  // No cache reset is needed here: a write remembers its result without a stamp, so the next read
  // goes to the file.
  writeFileSync(WORKBENCH_SETTINGS_PATH, '{"autoPlayOnClick": true, "speechGateDbfs": -50}')
  expect(readSettings().speechGateDbfs).toBe(-50)
  expect(writeSettings({ publishBacklog: false })).toEqual({
    speechGateDbfs: -50,
    autoPlayOnClick: true,
    publishBacklog: false,
  })
})

test('a broken file is put aside before it is replaced', () => {
  const broken = '{"profile": {"firstName": "Ada"},'
  writeFileSync(WORKBENCH_SETTINGS_PATH, broken)
  expect(readSettings()).toEqual({})
  writeSettings({ autoPlayOnClick: true })
  // The broken text may have held a no to usage analytics, so the replacement stores false until
  // the user says yes.
  expect(onDisk()).toEqual({ usageAnalyticsEnabled: false, autoPlayOnClick: true })
  writeFileSync(WORKBENCH_SETTINGS_PATH, 'broken again')
  writeSettings({ autoPlayOnClick: false })
  // The first copy's name is taken by the time the second file breaks, so the next free number is
  // used and both texts survive.
  const copies = ['.unreadable', '.unreadable-2'].map((end) => WORKBENCH_SETTINGS_PATH + end)
  expect(copies.map((copy) => readFileSync(copy, 'utf8'))).toEqual([broken, 'broken again'])
})

test('nothing is counted while nobody knows whether the user said no', () => {
  // A link to itself is there but can't be followed, so reading it fails with ELOOP; the other
  // spoiler can be read but isn't JSON.
  const unreadable = () => symlinkSync(WORKBENCH_SETTINGS_PATH, WORKBENCH_SETTINGS_PATH)
  const broken = () => writeFileSync(WORKBENCH_SETTINGS_PATH, '{"usageAnalyticsEnabled": tr')
  for (const spoil of [unreadable, broken]) {
    writeSettings({ usageAnalyticsEnabled: true })
    expect(isUsageAnalyticsEnabled()).toBe(true)
    rmSync(WORKBENCH_SETTINGS_PATH)
    spoil()
    // The earlier true may still be remembered at this point, and it must not be relied on.
    expect(isUsageAnalyticsEnabled()).toBe(false)
    // As in a process that starts now.
    resetSettingsCache()
    expect(isUsageAnalyticsEnabled()).toBe(false)
    rmSync(WORKBENCH_SETTINGS_PATH)
    // No file at all isn't the same as an unknown one: nobody has said no, so counting is on.
    expect(isUsageAnalyticsEnabled()).toBe(true)
  }
})

test('a file that cannot be read just now is not written over, and what the user turned off stays off', () => {
  writeSettings({ usageAnalyticsEnabled: false })
  rmSync(WORKBENCH_SETTINGS_PATH)
  symlinkSync(WORKBENCH_SETTINGS_PATH, WORKBENCH_SETTINGS_PATH)
  // Reading falls back on the last good settings, while the write below lets the error through, or
  // it would replace choices it never saw.
  expect(readSettings()).toEqual({ usageAnalyticsEnabled: false })
  expect(() => writeSettings({ autoPlayOnClick: true })).toThrow('ELOOP')
  rmSync(WORKBENCH_SETTINGS_PATH)
  writeFileSync(WORKBENCH_SETTINGS_PATH, '{"usageAnalyticsEnabled": false}')
  expect(readSettings()).toEqual({ usageAnalyticsEnabled: false })
})

test('what is read is safe from its readers', () => {
  writeSettings({ profile: { firstName: 'Ada', links: ['a.org'] } })
  // Callers share one record, so it is frozen down to the inner list; with the outer object alone
  // frozen, this push would succeed and change it for everyone.
  expect(() => readSettings().profile?.links?.push('b.org')).toThrow()
})

describe('speech settings', () => {
  // Backend names are lowercased before they are matched. parseFloat stops at the unit, so
  // '-50.26dB' gives -50.3, while 'low' and '' give no number and leave the default.
  test.each([
    [
      { WHISPER_MODEL: 'tiny', TITLE_TRANSCRIBE_BACKEND: 'WHISPER_LOCAL' },
      { whisperModel: 'tiny', transcribeBackend: 'whisper_local' },
    ],
    [
      { TRANSCRIBE_GATE_DBFS: '-50.26dB', TRIM_THRESHOLD_DBFS: 'low' },
      { speechGateDbfs: -50.3, trimThresholdDbfs: -40 },
    ],
    [{ TRANSCRIBE_GATE_DBFS: '' }, { speechGateDbfs: -45, transcribeBackend: 'whisper_cpp' }],
  ])('%j gives %j', (env, expected) => {
    expect(getEffectiveSettings(env)).toMatchObject(expected)
  })

  test('the file comes first', () => {
    writeSettings({ whisperModel: 'base', speechGateDbfs: -60 })
    expect(getEffectiveSettings({ WHISPER_MODEL: 'tiny', TRANSCRIBE_GATE_DBFS: '-1' })).toMatchObject({
      whisperModel: 'base',
      speechGateDbfs: -60,
    })
  })
})

test('choosing a Notes folder turns Notes on, unless the user said no', () => {
  // The folder counts as a yes only while the switch itself is unset; a stored false wins over it.
  expect(isAppleNotesSyncEnabled({ appleNotesFolder: 'Lyrics' })).toBe(true)
  expect(isAppleNotesSyncEnabled({ appleNotesFolder: 'Lyrics', appleNotesSyncEnabled: false })).toBe(false)
  expect(isAppleNotesSyncEnabled({})).toBe(false)
})
