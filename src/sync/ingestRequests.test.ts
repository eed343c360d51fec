/*
 * Checks how request files that devices leave under `requests/<device>/` are read, and how reading
 * them again and again changes the index. The first test covers parsing alone, against a temporary
 * folder. The second runs the whole ingest repeatedly over one folder and one index, so each step
 * builds on the rows and files left by the steps before it.
 */
import { utimesSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import {
  getProcessingRequest,
  markProcessingRequestHonoured,
  openProcessingRequestIds,
} from '../database/processingRequests.ts'
import { replaceFile } from '../filesystem/jsonFile.ts'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { ingestProcessingRequests, readRequestFiles } from './ingestRequests.ts'

const SELF = 'mac:1'
const at = (time: string) => `2026-03-01T${time}:00.000Z`
const asked = (sourceId: string, time: string) => JSON.stringify({ sourceId, requestedAt: at(time) })

test('whatever of a request can be read counts', () =>
  withTempFolder('pellucrane-requests-', (root) => {
    const write = (path: string, text: string) => {
      const file = join(root, 'requests', path)
      replaceFile(file, text)
      // A request without a usable time of its own falls back to the file's modification time, so
      // that is pinned here; otherwise the expected values would depend on when the test runs.
      utimesSync(file, new Date(at('12:00')), new Date(at('12:00')))
    }
    expect(readRequestFiles(root, SELF)).toEqual([])
    // Padding is trimmed, the extra key is ignored, and the stated 10:00 wins over the file's
    // 12:00.
    write(
      'phone-1/take-1.json',
      JSON.stringify({ sourceId: ' take:1 ', requestedAt: ` ${at('10:00')} `, by: 'thumb' }),
    )
    // With no readable id or time, the file name gives `4C0E` and the file's time gives 12:00. The
    // blank id and numeric time below end the same way.
    write('phone-1/4C0E.json', 'not JSON')
    write('phone-1/5D1F.json', JSON.stringify({ sourceId: ' ', requestedAt: 7 }))
    // An empty file yields no request, unlike the broken one above. The next three are passed over
    // as well: not a `.json` name, this device's own folder, and a plain file where a device
    // folder belongs.
    write('phone-1/on-its-way.json', '')
    write('phone-1/notes.txt', asked('take:2', '10:00'))
    write(`${SELF}/take-3.json`, asked('take:3', '10:00'))
    write('a file', '')
    const requestedBy = 'phone-1'
    expect(readRequestFiles(root, SELF)).toEqual([
      { sourceId: '4C0E', requestedAt: at('12:00'), requestedBy },
      { sourceId: '5D1F', requestedAt: at('12:00'), requestedBy },
      { sourceId: 'take:1', requestedAt: at('10:00'), requestedBy },
    ])
  }))

test('a request counts once, until it’s made anew', () =>
  withTempFolder('pellucrane-requests-', (root) => {
    const index = openTestIndex()
    // The file name depends on device and id only, so asking again from the same device replaces
    // the file and `seen` stays the same.
    const ask = (device: string, sourceId: string, time: string) =>
      replaceFile(join(root, 'requests', device, `${sourceId.replace(':', '-')}.json`), asked(sourceId, time))
    const ingest = () =>
      ingestProcessingRequests({ root, selfDeviceId: SELF, index, knows: (id) => id !== 'take:unknown' })
    const nothing = { opened: 0, openedSourceIds: [], ignored: 0, honouredAtOnce: 0 }
    // `take:done` already has an analysis and a title row, so its request is honoured at once,
    // although both are dated before it.
    index.exec(`
      INSERT INTO analysis VALUES ('take:done', 'Sung', 1, '{}', NULL, '3', '2026-01-09', 'ready', NULL, NULL);
      INSERT INTO title_suggestions (source_id, status, sample_start_seconds, sample_seconds, transcribe_backend,
        transcribe_model, latency_ms, estimated_cost_usd, suggested_at)
        VALUES ('take:done', 'skipped_semantic', 0, 0, '', '', 0, 0, '2026-01-09');`)

    for (const id of ['take:1', 'take:done', 'take:unknown', 'phone:1']) ask('phone-1', id, '10:00')
    expect(ingest()).toEqual({
      seen: 4,
      opened: 1,
      openedSourceIds: ['take:1'],
      ignored: 2,
      honouredAtOnce: 1,
    })
    expect(getProcessingRequest(index, 'take:unknown')?.ignoredReason).toBe('unknown')
    // `knows` accepts this id, so the refusal comes from whose recording it is.
    expect(getProcessingRequest(index, 'phone:1')?.ignoredReason).toBe('not_owned')
    expect(ingest()).toEqual({ seen: 4, ...nothing })

    markProcessingRequestHonoured(index, 'take:1')
    // 09:00 is earlier than the honoured 10:00 request, so nothing reopens; 11:00 from another
    // device does reopen it, as a fifth file.
    ask('phone-1', 'take:1', '09:00')
    expect(ingest()).toEqual({ seen: 4, ...nothing })
    ask('phone-2', 'take:1', '11:00')
    expect(ingest()).toMatchObject({ seen: 5, opened: 1 })
    expect(openProcessingRequestIds(index)).toEqual(['take:1'])
    expect(getProcessingRequest(index, 'take:1')?.requestedBy).toBe('phone-2')
  }))
