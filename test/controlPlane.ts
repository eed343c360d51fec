import { createHash, generateKeyPairSync, randomBytes, sign } from 'node:crypto'
import { onTestFinished } from 'vitest'
import { type ControlPlaneOptions, startControlPlane } from '../control-plane/src/server.ts'
import { readSpacesConfig } from '../control-plane/src/spaces.ts'
import { makeTempFolder, removeFolder } from '../src/filesystem/tempFolder.ts'
import { startLocalStore } from './localStore.ts'

/** The keys that open a test's control plane. */
export const TEST_KEYS = {
  CONTROL_PLANE_ADMIN_KEY: 'admin-key',
  CONTROL_PLANE_BUILDS_KEY: 'builds-key',
  CONTROL_PLANE_HELP_KEY: 'help-key',
}

/** An empty store of its own for the length of the test, and the settings by which a control plane finds it. */
export async function startTestStore() {
  const folder = makeTempFolder('pellucrane-store-')
  const { settings, close } = await startLocalStore(folder)
  onTestFinished(async () => {
    await close()
    removeFolder(folder)
  })
  const config = readSpacesConfig(settings)
  if (!config) throw new Error("The local store's settings are incomplete")
  return { settings, config }
}

interface Asking {
  /** Sent as JSON, unless it's text or bytes. */
  body?: unknown
  headers?: Record<string, string>
}

/** Sends a request and answers the status with the reply's JSON, which is null for an empty one. */
export async function ask(address: string, method = 'GET', { body, headers = {} }: Asking = {}) {
  const isRaw = typeof body === 'string' || body instanceof Uint8Array
  const reply = await fetch(address, {
    method,
    headers,
    ...(body !== undefined && { body: isRaw ? body : JSON.stringify(body) }),
  })
  const text = await reply.text()
  return { status: reply.status, headers: reply.headers, body: text ? JSON.parse(text) : null }
}

/** The real control plane beside a store, both on free ports, for the length of the test. */
export async function startTestControlPlane({ env, ...options }: ControlPlaneOptions = {}) {
  const { settings, config } = await startTestStore()
  const { origin, close } = await startControlPlane({
    env: { ...TEST_KEYS, ...settings, ...env },
    ...options,
  })
  onTestFinished(close)
  return {
    origin,
    store: config,
    send: (method: string, path: string, asking?: Asking) => ask(`${origin}${path}`, method, asking),
  }
}

/** A Mac as the control plane sees it. It signs on its own, so that it would notice when the app and the server erred alike. */
export function makeDevice(deviceId = 'mac:test') {
  const { privateKey, publicKey } = generateKeyPairSync('ed25519')
  const der = publicKey.export({ format: 'der', type: 'spki' })
  const keyId = createHash('sha256').update(der).digest('base64url').slice(0, 22)
  return {
    keyId,
    registration: { publicKey: der.toString('base64'), deviceId },
    sign(method: string, path: string, body = '', now = Date.now()) {
      const digest = createHash('sha256').update(body).digest('hex')
      const payload = Buffer.from(`${method}\n${path}\n${now}\n${digest}`)
      return {
        'x-device-key': keyId,
        'x-device-time': String(now),
        'x-device-signature': sign(null, payload, privateKey).toString('base64'),
      }
    },
  }
}

/** A registered device's way to ask: every request is signed. */
export async function registerDevice(origin: string, now = () => new Date(), device = makeDevice()) {
  await ask(`${origin}/v1/device/register`, 'POST', { body: device.registration })
  return {
    ...device,
    send(method: string, path: string, fields?: unknown, headers?: Record<string, string>) {
      const body = fields === undefined ? '' : JSON.stringify(fields)
      return ask(`${origin}${path}`, method, {
        ...(body && { body }),
        headers: { ...headers, ...device.sign(method, path, body, now().getTime()) },
      })
    },
  }
}

/** What a phone and its Mac share, as both send it. */
export const makeAccount = () => ({ authorization: `Bearer ${randomBytes(32).toString('base64url')}` })
