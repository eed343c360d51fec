import { createCipheriv, randomBytes, webcrypto } from 'node:crypto'
import { expect, test } from 'vitest'
import { registerDevice, startTestControlPlane } from '../../../test/controlPlane.ts'

const AUDIO_LABEL = Buffer.from('a label for the sound')

function encrypt(key: Buffer, sound: Buffer) {
  const iv = randomBytes(12)
  const cipher = createCipheriv('aes-256-gcm', key, iv).setAAD(AUDIO_LABEL)
  return Buffer.concat([iv, cipher.update(sound), cipher.final(), cipher.getAuthTag()])
}

/** As the page of a listener does it, with what a browser has. */
async function decrypt(key: Buffer, blob: ArrayBuffer) {
  const algorithm = { name: 'AES-GCM', iv: blob.slice(0, 12), additionalData: AUDIO_LABEL }
  const opened = await webcrypto.subtle.importKey('raw', key, 'AES-GCM', false, ['decrypt'])
  return Buffer.from(await webcrypto.subtle.decrypt(algorithm, opened, blob.slice(12)))
}

async function shareSomething(lifetime: string) {
  const plane = await startTestControlPlane()
  const mac = await registerDevice(plane.origin)
  const { status, body } = await mac.send('POST', '/v1/share', {
    sizeBytes: 100,
    lifetime,
    header: 'aGVhZGVy',
  })
  expect(status).toBe(200)
  return { ...plane, mac, ...(body as { token: string; uploadUrl: string; expiresAt: string | null }) }
}

test('a shared recording opens with the key of its link', async () => {
  const plane = await startTestControlPlane()
  const mac = await registerDevice(plane.origin)
  const key = randomBytes(32)
  const sound = randomBytes(300_000)
  const blob = encrypt(key, sound)
  const fields = { sizeBytes: blob.length, lifetime: 'unlimited', header: 'aGVhZGVy' }
  const { body: share } = await mac.send('POST', '/v1/share', fields)
  expect(share).toEqual({
    token: expect.stringMatching(/^[\w-]{22}$/),
    uploadUrl: expect.any(String),
    expiresAt: null,
  })
  const headers = { 'Content-Type': 'application/octet-stream' }
  expect((await fetch(share.uploadUrl, { method: 'PUT', headers, body: blob })).status).toBe(200)

  const path = `/v1/share/${share.token}`
  expect((await plane.send('GET', path)).body).toEqual({ header: 'aGVhZGVy', open: true })
  const { body: listening } = await plane.send('POST', `${path}/listen`)
  const fetched = await fetch(listening.audioUrl, { headers: { Origin: 'https://page.example' } })
  expect(fetched.headers.get('access-control-allow-origin')).toBe('*')
  expect(sound.equals(await decrypt(key, await fetched.arrayBuffer()))).toBe(true)
})

test('only the announced sound can be uploaded', async () => {
  const { uploadUrl } = await shareSomething('unlimited')
  const upload = async (bytes: number, type = 'application/octet-stream') => {
    const headers = { 'Content-Type': type }
    return (await fetch(uploadUrl, { method: 'PUT', headers, body: Buffer.alloc(bytes) })).status
  }
  expect(await upload(101)).toBe(403)
  expect(await upload(100, 'text/html')).toBe(403)
  expect(await upload(100)).toBe(200)
})
