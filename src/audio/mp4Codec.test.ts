/*
 * Builds MP4 files atom by atom, whole and damaged, and checks which codec is read from each and
 * whether it counts as playable in a browser. An atom is a size, four letters and its content, and
 * the helpers nest them just as the reader descends, from moov to stsd.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { isBrowserPlayableMp4, readMp4AudioCodec } from './mp4Codec.ts'

const uint32 = (value: number) => {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32BE(value)
  return bytes
}
/**
 * Writes the size it is told, even one that doesn't fit the content; `atom` adds 8 bytes of header
 * to the content and tells the truth.
 */
const sized = (size: number, type: string, ...content: Buffer[]) =>
  Buffer.concat([uint32(size), Buffer.from(type, 'latin1'), ...content])
const atom = (type: string, ...content: Buffer[]) =>
  sized(8 + Buffer.concat(content).length, type, ...content)
/**
 * A size of 1 says that the real one follows in 64 bits, written here as two halves. The header
 * then has 16 bytes.
 */
const longAtom = (type: string, content: Buffer) =>
  sized(1, type, uint32(0), uint32(16 + content.length), content)
/**
 * A size of 0 means that the atom runs to the end of what holds it.
 */
const toTheEnd = (type: string, content: Buffer) => sized(0, type, content)

/**
 * Version and flags, the count and the entry's size take 12 bytes, so the codec stands at 12 to
 * 16, where the reader looks for it.
 */
const stsd = (codec: string, entries = 1) => atom('stsd', uint32(0), uint32(entries), sized(16, codec))
const track = (samples: Buffer) => atom('trak', atom('mdia', atom('minf', atom('stbl', samples))))
const ftyp = atom('ftyp', Buffer.from('M4A '))
const samples = atom('mdat', Buffer.alloc(5000))

// The "free" behind the stsd without an entry lies just where a codec would stand, so a reader
// that ran past the stsd's end would answer "free" instead of null.
test.each([
  ['a movie header after the samples', [ftyp, samples, atom('moov', track(stsd('mp4a')))], 'mp4a'],
  [
    'sizes of 64 bits',
    [ftyp, longAtom('mdat', Buffer.alloc(99)), longAtom('moov', track(stsd('alac')))],
    'alac',
  ],
  ['a last atom that runs to the end', [ftyp, toTheEnd('moov', track(stsd('mp4a')))], 'mp4a'],
  [
    'a track that describes nothing',
    [ftyp, atom('moov', track(stsd('mp4a', 0)), track(stsd('alac')))],
    'alac',
  ],
  [
    'a description that ends before its first entry',
    [ftyp, atom('moov', track(Buffer.concat([atom('stsd', uint32(0), uint32(1)), atom('free')])))],
    null,
  ],
  ['no ftyp at the start', [samples, ftyp, atom('moov', track(stsd('alac')))], null],
  ['a size smaller than a header', [ftyp, sized(4, 'free'), atom('moov', track(stsd('alac')))], null],
  ['a size of 64 bits that is zero', [ftyp, sized(1, 'free', uint32(0), uint32(0))], null],
  [
    'an end in the middle of the description',
    [ftyp, atom('moov', track(stsd('alac'))).subarray(0, -6)],
    null,
  ],
  ['nothing in it', [], null],
])('the codec of a file with %s', (_, atoms, codec) =>
  withTempFolder('pellucrane-test-', (folder) => {
    const path = join(folder, 'sound.m4a')
    writeFileSync(path, Buffer.concat(atoms))
    expect(readMp4AudioCodec(path)).toBe(codec)
    // A codec that can't be told counts as playable, so null gives true here as well.
    expect(isBrowserPlayableMp4(path)).toBe(codec !== 'alac')
  }),
)
