/*
 * Checks share encryption from the listener's side. `decrypt` takes a blob apart with Node's own
 * decipher, so a change to the byte layout or the bound purpose fails here. The header test goes
 * on through base64url and JSON, and the link test lets `URL` find the key in the fragment.
 */
import { createDecipheriv } from 'node:crypto'
import { expect, test } from 'vitest'
import {
  encryptForShare,
  encryptShareHeader,
  generateShareKey,
  privateShareLink,
  SHARE_AAD,
  type ShareHeader,
} from './shareCrypto.ts'

const key = generateShareKey()

function decrypt(blob: Buffer, purpose: keyof typeof SHARE_AAD) {
  const decipher = createDecipheriv('aes-256-gcm', key, blob.subarray(0, 12))
  decipher.setAAD(Buffer.from(SHARE_AAD[purpose])).setAuthTag(blob.subarray(-16))
  return Buffer.concat([decipher.update(blob.subarray(12, -16)), decipher.final()])
}

test('what is encrypted for one purpose opens for no other, and never looks the same twice', () => {
  const sound = Buffer.from('la la la')
  const blob = encryptForShare(key, sound, 'audio')
  expect(decrypt(blob, 'audio')).toEqual(sound)
  // The purpose is authenticated along with the bytes, so the right key alone isn't enough and
  // `final` throws.
  expect(() => decrypt(blob, 'header')).toThrow()
  expect(encryptForShare(key, sound, 'audio')).not.toEqual(blob)
  // With nothing to encrypt, 12 bytes of IV and 16 of tag remain.
  expect(encryptForShare(key, Buffer.alloc(0), 'audio')).toHaveLength(28)
})

const HEADER: ShareHeader = { title: null, contentType: 'audio/mp4', durationSeconds: 12.5 }
const address = (length: number) => 'https://ada.example/'.padEnd(length, 'a')

// A guitar is two UTF-16 units but counts as one character. The sender is trimmed, cut after 200
// characters, which leaves a blank at the end, and trimmed again to 199.
test.each<[string, Partial<ShareHeader>, object]>([
  ['nothing more than there is', {}, {}],
  ['a title of 200 whole characters', { title: '🎸'.repeat(250) }, { title: '🎸'.repeat(200) }],
  ['a title as it is', { title: ' Quay ' }, { title: ' Quay ' }],
  ['a sender without blanks', { senderName: ` ${'a'.repeat(199)} b` }, { senderName: 'a'.repeat(199) }],
  ['no sender of blanks', { senderName: '  ', senderUrl: ' ' }, {}],
  ['a whole address', { senderUrl: ` ${address(500)} ` }, { senderUrl: address(500) }],
  ['no half address', { senderUrl: address(501) }, {}],
])('a listener is told %s', (_what, given, told) => {
  const text = decrypt(Buffer.from(encryptShareHeader(key, { ...HEADER, ...given }), 'base64url'), 'header')
  expect(JSON.parse(text.toString())).toEqual({ ...HEADER, ...told })
})

test('a link holds the key where browsers keep it to themselves', () => {
  const link = privateShareLink('https://listen.example/', 'token', key)
  expect(link).toBe(privateShareLink('https://listen.example', 'token', key))
  expect(new URL(link)).toMatchObject({ pathname: '/l/token', hash: `#${key.toString('base64url')}` })
})
