import { webcrypto } from 'node:crypto'
import { ask } from './controlPlane.ts'

/** Opens what was encrypted for a link, as a listener's page does it with what a browser has. */
async function decrypt(keyText: string, blob: Uint8Array, label: string) {
  const algorithm = {
    name: 'AES-GCM',
    iv: blob.subarray(0, 12),
    additionalData: new TextEncoder().encode(label),
  }
  const key = await webcrypto.subtle.importKey('raw', Buffer.from(keyText, 'base64url'), 'AES-GCM', false, [
    'decrypt',
  ])
  return Buffer.from(await webcrypto.subtle.decrypt(algorithm, key, blob.subarray(12)))
}

/** What a listener is told before they press play. Fails without the link's own key. */
export async function lookAtPrivateLink(link: string) {
  const { origin, pathname, hash } = new URL(link)
  const { body } = await ask(`${origin}${pathname.replace(/^\/l\//, '/v1/share/')}`)
  const header = Buffer.from(body.header, 'base64url')
  const text = (await decrypt(hash.slice(1), header, 'pellucrane-share-header-v1')).toString()
  return { open: body.open as boolean, header: JSON.parse(text) as Record<string, unknown> }
}

/** Listens: what the store holds, and what it sounds like. Both are empty where the control plane refuses. */
export async function listenToPrivateLink(link: string) {
  const { origin, pathname, hash } = new URL(link)
  const { status, body } = await ask(`${origin}${pathname.replace(/^\/l\//, '/v1/share/')}/listen`, 'POST')
  if (status !== 200) return { status, stored: Buffer.alloc(0), sound: Buffer.alloc(0) }
  const stored = Buffer.from(await (await fetch(body.audioUrl)).arrayBuffer())
  return { status, stored, sound: await decrypt(hash.slice(1), stored, 'pellucrane-share-audio-v1') }
}
