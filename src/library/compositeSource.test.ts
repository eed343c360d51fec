import { expect, test } from 'vitest'
import { folderInspection, type VoiceMemoRecord, type VoiceMemoSource } from '../voice-memos/types.ts'
import { CompositeSource } from './compositeSource.ts'

/**
 * The title names both the id and the device, which shows whose copy won when two sources list the
 * same id.
 */
const record = (sourceId: string, deviceId: string): VoiceMemoRecord => ({
  sourceId,
  deviceId,
  title: `${sourceId} of ${deviceId}`,
  recordedAt: null,
  durationSeconds: null,
  originalRelativePath: null,
  resolvedBackupPath: null,
  fileSizeBytes: null,
  deleted: false,
  rawMetadata: {},
})

/** A source with these ids, and what it was asked for. */
function leg(deviceId: string, ids: string[], audio: string | null = null) {
  // Holds one entry per call, undefined when no limit was given; a source that was passed over
  // adds none.
  const asked: unknown[] = []
  const source: VoiceMemoSource = {
    inspect: async () =>
      folderInspection(`/${deviceId}`, {
        ok: true,
        voiceMemoRecordCount: ids.length,
        notes: [`${ids.length} here`],
      }),
    // slice treats an undefined limit as no limit and 0 as nothing, so one expression covers each
    // case.
    listRecordings: async (options) => {
      asked.push(options?.limit)
      return ids.slice(0, options?.limit).map((id) => record(id, deviceId))
    },
    // Gives the same answer for whatever record is asked about; null means no audio was found.
    resolveAudio: async () => audio,
  }
  return { source, asked }
}

/**
 * ids('s', 3) gives s0, s1 and s2; different prefixes keep the sources from overlapping.
 */
const ids = (prefix: string, count: number) => Array.from({ length: count }, (_, n) => `${prefix}${n}`)

test('local sources share the limit; the phone, clips and takes each get all of it', async () => {
  const synced = leg('mac-synced-store', ids('s', 80))
  const imported = leg('import-folder', ids('i', 50))
  const appleNotes = leg('apple-notes', ids('n', 5))
  const container = leg('container', ids('c', 3))
  const snippets = leg('snippets', ids('p', 2))
  const takes = leg('takes', ids('t', 2))
  const library = new CompositeSource({
    synced: synced.source,
    imported: imported.source,
    appleNotes: appleNotes.source,
    container: container.source,
    snippets: snippets.source,
    takes: takes.source,
  })
  // The store's 80 and 20 from the import folder fill the limit of 100; the phone's 3, 2 clips and
  // 2 takes come on top.
  expect(await library.listRecordings({ limit: 100 })).toHaveLength(107)
  // Without a limit all are listed: 80 + 50 + 5 + 3 + 2 + 2.
  expect(await library.listRecordings()).toHaveLength(142)
  expect(await library.listRecordings({ limit: 0 })).toEqual([])
  expect(synced.asked).toEqual([100, undefined, 0])
  // After the store's 80 only 20 of the 100 are left to ask for. With a limit of 0 nothing is
  // left, so the folder isn't asked at all.
  expect(imported.asked).toEqual([20, undefined])
  // The first two sources had used up the 100, so Apple Notes are asked only in the unlimited
  // listing.
  expect(appleNotes.asked).toEqual([undefined])
  for (const whole of [container, snippets, takes]) expect(whole.asked).toEqual([100, undefined, 0])
})

test('a recording told twice keeps its first place and its best source', async () => {
  const library = new CompositeSource({
    container: leg('container', ['a', 'b', 'c']).source,
    synced: leg('mac-synced-store', ['d', 'b']).source,
    imported: leg('import-folder', ['c', 'e']).source,
  })
  const listed = await library.listRecordings({ limit: 10 })
  // The phone lists b and c first, so they keep its places but carry the records of the Mac's own
  // sources. The import folder's e comes before the store's d, whatever the order of the keys
  // above.
  expect(listed.map(({ title }) => title)).toEqual([
    'a of container',
    'b of mac-synced-store',
    'c of import-folder',
    'e of import-folder',
    'd of mac-synced-store',
  ])
})

test('audio comes from the source that listed it; an unknown one tries what lies on this Mac, then the phone', async () => {
  const library = new CompositeSource({
    synced: leg('mac-synced-store', []).source,
    appleNotes: leg('apple-notes', [], '/notes.m4a').source,
    container: leg('container', [], '/phone.m4a').source,
    takes: leg('takes', [], '/take.m4a').source,
  })
  const find = (deviceId: string) => library.resolveAudio(record('x', deviceId))
  expect(await find('takes')).toBe('/take.m4a')
  // There is no clip source here, and the others aren't tried in its place although they have
  // audio.
  expect(await find('snippets')).toBeNull()
  expect(await find('import-folder')).toBeNull()
  // The synced store has no audio for it, so the search goes on to Apple Notes, which come before
  // the phone.
  expect(await find('mac-synced-store')).toBe('/notes.m4a')
})

test('clips alone are no library', async () => {
  const alone = await new CompositeSource({ snippets: leg('snippets', ['p']).source }).inspect()
  // The clip is counted, yet the library isn't ok.
  expect(alone).toMatchObject({ ok: false, backupPath: null, hasManifestDb: false, voiceMemoRecordCount: 1 })
  // A missing synced store gets a note of its own, while the other absent sources go unmentioned.
  expect(alone.notes).toEqual(['[synced] No Mac Voice Memos store available.', '[snippets] 1 here'])

  const both = await new CompositeSource({
    synced: leg('mac-synced-store', ['s']).source,
    imported: leg('import-folder', ['i']).source,
  }).inspect()
  // The path is the synced store's, and the counts of both sources are added up.
  expect(both).toMatchObject({ ok: true, backupPath: '/mac-synced-store', voiceMemoRecordCount: 2 })
  expect(both.notes).toEqual(['[synced] 1 here', '[import] 1 here'])
})
