/*
 * Checks which number is taken as the end of a device's own log when iCloud removed, copied or
 * damaged chunk files. Each case lays out chunks and perhaps a device record in a temporary
 * folder, and expects either a number or an error.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { opsOf } from '../../test/syncOps.ts'
import { replaceFile, replaceJsonFile } from '../filesystem/jsonFile.ts'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { serializeChunk } from '../shared/syncChunk.ts'
import { readOwnLogThroughSeq } from './ownLog.ts'

/**
 * Both ends are included: `chunk(3, 5)` holds ops 3, 4 and 5, alike except for `seq`.
 */
const chunk = (from: number, to: number) =>
  serializeChunk(
    opsOf([['10:00', 'state.resurrect']]).flatMap((op) =>
      Array.from({ length: to - from + 1 }, (_, at) => ({ ...op, seq: from + at })),
    ),
  )

const FIRST = '0000000000000001.ndjson'
/**
 * The name gives the number of the chunk's first op, so what is stored under it starts at 3.
 */
const LAST = '0000000000000003.ndjson'
const first = { [FIRST]: chunk(1, 2) }
const UNKNOWN = "The end of this Mac's own log isn't here: 0000000000000003.ndjson"

// The number after the files is what the device record claims; null writes no record. With the
// last chunk emptied, a record of 5 reaches past its first op 3 and settles the end. A record of 2
// doesn't, so the chunk may hold any number of ops and reading must throw.
test.each<[string, Record<string, string>, number | null, number | string]>([
  ['there is none', {}, null, 0],
  ['all is here', { ...first, [LAST]: chunk(3, 5) }, 5, 5],
  ['its record was not written yet', { ...first, [LAST]: chunk(3, 5) }, 2, 5],
  ['iCloud took the last chunk', { ...first, [LAST]: '' }, 5, 5],
  ['iCloud left a placeholder of the last chunk', { ...first, [`.${LAST}.icloud`]: 'bplist' }, 5, 5],
  ['iCloud took all chunks', { [FIRST]: '' }, 5, 5],
  ['only an older chunk is gone', { [FIRST]: '', [LAST]: chunk(3, 5) }, null, 5],
  [
    'iCloud made a copy of a chunk',
    { ...first, [LAST]: chunk(3, 3), '0000000000000003 2.ndjson': chunk(3, 6) },
    3,
    6,
  ],
  ['the last chunk is gone and nothing tells its end', { ...first, [LAST]: '' }, 2, UNKNOWN],
  ['a placeholder is all that is left', { [`.${LAST}.icloud`]: 'bplist' }, null, UNKNOWN],
  ['the last chunk is cut off', { ...first, [LAST]: chunk(3, 5).slice(0, -1) }, 2, UNKNOWN],
  ['the last chunk is damaged', { ...first, [LAST]: `${chunk(3, 3)}{}\n${chunk(5, 5)}` }, 2, UNKNOWN],
])('the end of the own log when %s', (_, chunks, recordedSeq, expected) =>
  withTempFolder('pellucrane-log-', (root) => {
    const device = join(root, 'devices', 'mac:1')
    for (const [name, text] of Object.entries(chunks)) replaceFile(join(device, 'ops', name), text)
    if (recordedSeq !== null) replaceJsonFile(join(device, 'info.json'), { opsThroughSeq: recordedSeq })
    // Wrapped in a function so that `expect` can catch the error.
    const read = () => readOwnLogThroughSeq(root, 'mac:1')
    if (typeof expected === 'number') expect(read()).toBe(expected)
    else expect(read).toThrow(expected)
  }),
)
