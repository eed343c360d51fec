/*
 * Runs ingestPhoneAudio against a throwaway container folder and looks at what lands in
 * WORKBENCH_AUDIO_DIR. supply lays down a sidecar and its sound as a device would leave them,
 * recording makes the matching library entry, and the counts returned are compared with NONE plus
 * what should differ. The container root is new for each test, but the folder of copies is a fixed
 * one, so it has to be emptied in between. Several tests call the same copy function repeatedly,
 * since what an earlier pass left decides what the next one does.
 */
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { type MergedRecording, newMergedRecording } from '../container/mergedRecording.ts'
import { WORKBENCH_AUDIO_DIR, WORKBENCH_HOME } from '../filesystem/paths.ts'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import type { CopyProgress } from '../shared/containerSync.ts'
import { ingestPhoneAudio } from './phoneAudio.ts'

const PHONE = 'phone-1'
const MAC = 'mac:1'

// Copies left by one test would count as present in the next, and the test that expects no audio
// folder at all would fail.
afterEach(() => rmSync(WORKBENCH_AUDIO_DIR, { recursive: true, force: true }))

const recording = (sourceId: string, change: Partial<MergedRecording> = {}): MergedRecording => ({
  ...newMergedRecording(sourceId),
  hasCreated: true,
  createdByDeviceId: PHONE,
  ...change,
})

function put(path: string, content: string) {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
}

interface Supplied {
  owner?: string
  evictable?: boolean
  sizeBytes?: number
  /** Whose folder has the sound. */
  holder?: string
}

/**
 * The sidecar goes under the owner, the sound under the holder, which is the owner unless told
 * otherwise. The default size counts characters, which equals bytes only while the sounds are
 * plain ASCII.
 */
function supply(
  root: string,
  stem: string,
  sound: string,
  { owner = PHONE, evictable = false, sizeBytes = sound.length, holder = owner }: Supplied = {},
) {
  put(join(root, 'audio', owner, `${stem}.meta.json`), JSON.stringify({ evictable, sizeBytes }))
  put(join(root, 'audio', holder, `${stem}.m4a`), sound)
}

const NONE = { copied: 0, present: 0, owed: 0, failed: 0 }
const held = (name: string) => readFileSync(join(WORKBENCH_AUDIO_DIR, PHONE, name), 'utf8')

test('what the phone alone has is copied once, and again when the copy is not whole', () =>
  withTempFolder('pellucrane-test-', (root) => {
    supply(root, 'phone-a', 'first song')
    // This sound lies in another device's folder than its sidecar, so it has to be searched for;
    // its copy still ends up under the phone's name.
    supply(root, 'phone-b', 'second', { holder: 'mac:2' })
    const records = [recording('phone:a'), recording('phone:b')]
    const progress: CopyProgress[] = []
    const copy = () =>
      ingestPhoneAudio(root, records, { selfDeviceId: MAC, onProgress: (report) => progress.push(report) })

    // 'first song' has 10 bytes and 'second' has 6, hence the total of 16 that the reports climb
    // to: one report per sidecar read, one with the totals, one after each copy.
    expect(copy()).toEqual({ ...NONE, copied: 2 })
    // What is to be copied is worked out first, and each file that's read for it is heard of.
    expect(progress.map((report) => Object.values(report))).toEqual([
      [0, 0, 0, 0],
      [0, 0, 0, 0],
      [0, 2, 0, 16],
      [1, 2, 10, 16],
      [2, 2, 16, 16],
    ])
    expect([held('phone-a.m4a'), held('phone-b.m4a')]).toEqual(['first song', 'second'])
    expect(JSON.parse(held('phone-a.meta.json'))).toMatchObject({
      sourceId: 'phone:a',
      ownerDeviceId: PHONE,
      sizeBytes: 10,
      sha256: createHash('sha256').update('first song').digest('hex'),
    })
    expect(copy()).toEqual({ ...NONE, present: 2 })

    // Each copy is broken in its own way: the first loses its sidecar, the second has 3 bytes
    // where its sidecar says 6. isHeld turns down both.
    rmSync(join(WORKBENCH_AUDIO_DIR, PHONE, 'phone-a.meta.json'))
    writeFileSync(join(WORKBENCH_AUDIO_DIR, PHONE, 'phone-b.m4a'), 'sec')
    // As a pass leaves it that is ended in the middle.
    writeFileSync(join(WORKBENCH_AUDIO_DIR, PHONE, 'phone-b.m4a.77.tmp'), 'sec')
    expect(copy()).toEqual({ ...NONE, copied: 2 })
    expect(held('phone-b.m4a')).toBe('second')
    // Two sounds and two sidecars; a fifth name would be the .tmp file that removeLeftovers has to
    // clear.
    expect(readdirSync(join(WORKBENCH_AUDIO_DIR, PHONE))).toHaveLength(4)
  }))

test('sound that has not arrived is waited for, and the copy of before stays', () =>
  withTempFolder('pellucrane-test-', (root) => {
    const copy = () => ingestPhoneAudio(root, [recording('phone:a')], { selfDeviceId: MAC })
    supply(root, 'phone-a', 'song')
    expect(copy()).toEqual({ ...NONE, copied: 1 })
    // Two bytes against the nine announced: the file is counted as owed before it can become a
    // master, so the held copy isn't touched.
    supply(root, 'phone-a', 'so', { sizeBytes: 9 })
    expect(copy()).toEqual({ ...NONE, owed: 1 })
    supply(root, 'phone-a', '')
    expect(copy()).toEqual({ ...NONE, owed: 1 })
    expect(held('phone-a.m4a')).toBe('song')
    // Now whole at 9 bytes, while the held copy has 4, so the difference in size alone brings a
    // new copy.
    supply(root, 'phone-a', 'songsongs')
    expect(copy()).toEqual({ ...NONE, copied: 1 })
  }))

test('nothing is copied that is safe elsewhere, is not in the library, or has no plain name', () =>
  withTempFolder('pellucrane-test-', (root) => {
    supply(root, 'phone-kept', 'song', { evictable: true })
    supply(root, 'phone-own', 'song', { owner: MAC })
    // Complete and not evictable, so only the trashed state of its record keeps it from being
    // copied.
    supply(root, 'phone-gone', 'song')
    put(join(root, 'audio', PHONE, 'phone-bare.m4a'), 'song')
    // Joined unchanged, both '../../outside' below audio/phone-1 and 'outside' below the owner
    // '..' lead to these two files. They would qualify for copying, which leaves the check of the
    // names to stop them.
    put(join(root, 'outside.meta.json'), '{"evictable":false}')
    put(join(root, 'outside.m4a'), 'song')
    const records = [
      recording('phone:kept'),
      recording('phone:own', { createdByDeviceId: MAC }),
      recording('phone:gone', { state: { value: 'trashed', stamp: null, rank: 0 } }),
      recording('phone:bare'),
      recording('../../outside'),
      recording('outside', { createdByDeviceId: '..' }),
      recording('phone:a', { createdByDeviceId: null }),
    ]
    expect(ingestPhoneAudio(root, records, { selfDeviceId: MAC })).toEqual(NONE)
    expect(existsSync(WORKBENCH_AUDIO_DIR)).toBe(false)
    // The same climb on the receiving side would end beside the audio folder, directly in
    // WORKBENCH_HOME.
    expect(readdirSync(WORKBENCH_HOME).filter((name) => name.startsWith('outside'))).toEqual([])
  }))

test('a copy that fails stops no other', () =>
  withTempFolder('pellucrane-test-', (root) => {
    supply(root, 'phone-a', 'song')
    supply(root, 'phone-b', 'song')
    // A folder where the sound should go makes replaceFile throw for the first recording;
    // copyMaster turns that into 'failed' and the loop goes on to the second.
    mkdirSync(join(WORKBENCH_AUDIO_DIR, PHONE, 'phone-a.m4a'), { recursive: true })
    const records = [recording('phone:a'), recording('phone:b')]
    expect(ingestPhoneAudio(root, records, { selfDeviceId: MAC })).toEqual({ ...NONE, copied: 1, failed: 1 })
  }))
