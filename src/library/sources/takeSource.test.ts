/*
 * Checks TakeSource against real files in temporary folders. The first test lays out takes in
 * different states, lists them once, and then resolves the same records twice with a file swapped
 * in between, so stale paths are tried too. The second begins without a folder and creates it
 * halfway, which shows that the source looks at the disk anew at each call.
 */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { withTempFolder } from '../../filesystem/tempFolder.ts'
import { TakeSource } from './takeSource.ts'

test('finished takes, new recordings and typed words are listed with what was noted beside them', () =>
  withTempFolder('pellucrane-takes-', async (folder) => {
    const recordedAt = '2026-10-22T10:00:00.000Z'
    const put = (name: string, content: unknown) => writeFileSync(join(folder, name), JSON.stringify(content))
    // JSON.stringify puts quotes around the text, so the 7 letters of "encoded" make the 9 bytes
    // expected as fileSizeBytes below.
    put('take-0a.m4a', 'encoded')
    put('take-0a.wav', 'not yet removed')
    // No sample rate or channel count is noted here, yet the record is expected to carry 48,000
    // and 1.
    put('take-0a.meta.json', { recordedAt, takeNumber: 3, inputName: 'Scarlett', durationSeconds: 12.5 })
    put('take-0b.wav', 'not yet encoded')
    put('.take-0c.part.wav', 'being recorded')
    put('rec-0d.m4a', 'without a sidecar')
    put('note-0e.meta.json', { recordedAt, title: 'Typed', kind: 'typed' })
    // Without a recordedAt this note must not show up in the list.
    put('note-0f.meta.json', { title: 'undated' })

    const source = new TakeSource(folder)
    const records = await source.listRecordings()
    // Audio comes by descending id, so take:0b precedes take:0a and both precede rec:0d; the
    // words-only note follows last. Neither the partial file nor the second file of take:0a gets
    // an entry.
    expect(records).toMatchObject([
      { sourceId: 'take:0b', title: 'New take', originalRelativePath: 'take-0b.wav', durationSeconds: null },
      {
        sourceId: 'take:0a',
        title: 'Take 3',
        recordedAt,
        durationSeconds: 12.5,
        originalRelativePath: 'take-0a.m4a',
        fileSizeBytes: 9,
        rawMetadata: {
          take: true,
          takesFolder: folder,
          inputName: 'Scarlett',
          sampleRate: 48_000,
          channels: 1,
        },
      },
      { sourceId: 'rec:0d', title: 'New Recording', rawMetadata: { inputName: null, sampleRate: null } },
      { sourceId: 'note:0e', title: 'Typed', durationSeconds: 0, resolvedBackupPath: null, fileSizeBytes: 0 },
    ])
    // A precision of -5 allows a difference below 50,000 ms: a take without a sidecar must still
    // be dated within 50 seconds of now.
    expect(Date.parse(records[0]?.recordedAt ?? '')).toBeCloseTo(Date.now(), -5)
    expect(await source.listRecordings({ limit: 1 })).toHaveLength(1)
    // The count covers the three with audio and leaves out the note.
    expect(await source.inspect()).toMatchObject({ ok: true, voiceMemoRecordCount: 3 })

    const paths = () => Promise.all(records.map((record) => source.resolveAudio(record)))
    const inFolder = (name: string) => join(folder, name)
    const others = [inFolder('rec-0d.m4a'), null]
    expect(await paths()).toEqual([inFolder('take-0b.wav'), inFolder('take-0a.m4a'), ...others])
    // Encoded since it was listed.
    rmSync(inFolder('take-0b.wav'))
    put('take-0b.m4a', 'encoded')
    expect(await paths()).toEqual([inFolder('take-0b.m4a'), inFolder('take-0a.m4a'), ...others])
  }))

test('a folder that is not there yet lists nothing', () =>
  withTempFolder('pellucrane-takes-', async (folder) => {
    const missing = join(folder, 'takes')
    const source = new TakeSource(missing)
    expect(await source.listRecordings()).toEqual([])
    const notes = [`No takes recorded yet (${missing})`]
    expect(await source.inspect()).toMatchObject({ ok: false, backupPath: null, notes })
    mkdirSync(missing)
    expect(await source.inspect()).toMatchObject({ ok: true, backupPath: missing, voiceMemoRecordCount: 0 })
  }))
