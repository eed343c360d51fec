/*
 * Checks SnippetSource on one temporary folder, from listing and inspecting to finding a clip's
 * audio again. The clips differ in what the JSON file beside each one tells: usable facts, useless
 * ones or broken text.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { withTempFolder } from '../../filesystem/tempFolder.ts'
import { SnippetSource } from './snippetSource.ts'

test('every finished clip is listed, however little is known of it', () =>
  withTempFolder('pellucrane-clips-', async (folder) => {
    // Clips are written empty, so they are listed by name, whatever they contain.
    const put = (name: string, text = '') => writeFileSync(join(folder, name), text)
    const createdAt = '2026-10-22T10:00:00.000Z'
    for (const name of ['snip-a.m4a', 'snip-b.m4a', 'snip-c.m4a']) put(name)
    // None of these count: capital letters, no id after the dash, a hidden partial file and a
    // foreign name.
    for (const name of ['snip-D.M4A', 'snip-.m4a', '.snip-e.part.m4a', 'other.m4a']) put(name)
    put('snip-a.meta.json', JSON.stringify({ title: ' My clip ', createdAt, durationSeconds: 7.5 }))
    // Each value is unusable by itself: the blank title becomes Snippet and the zero length null.
    put('snip-b.meta.json', JSON.stringify({ title: ' ', createdAt: 'some day', durationSeconds: 0 }))
    put('snip-c.meta.json', '{')

    const source = new SnippetSource(folder)
    const records = await source.listRecordings()
    expect(records).toMatchObject([
      { sourceId: 'snip:c', title: 'Snippet', durationSeconds: null, fileSizeBytes: 0 },
      { sourceId: 'snip:b', title: 'Snippet', durationSeconds: null },
      { sourceId: 'snip:a', title: 'My clip', durationSeconds: 7.5, recordedAt: createdAt },
    ])
    // A precision of -5 allows a difference of just under 50 seconds.
    expect(Date.parse(records[0]?.recordedAt ?? '')).toBeCloseTo(Date.now(), -5)
    expect(await source.listRecordings({ limit: 2 })).toEqual(records.slice(0, 2))
    expect(await source.inspect()).toMatchObject({ ok: true, voiceMemoRecordCount: 3 })

    const [record] = records
    if (!record) throw new Error('nothing listed')
    const path = join(folder, 'snip-c.m4a')
    // The stored path is gone, so the clip is found in the folder again.
    expect(await source.resolveAudio({ ...record, resolvedBackupPath: '/gone' })).toBe(path)
    expect(await source.resolveAudio({ ...record, sourceId: 'other', resolvedBackupPath: null })).toBeNull()
  }))
