import { createHash, createPublicKey, type KeyObject, verify } from 'node:crypto'
import {
  DEVICE_KEY_HEADER,
  DEVICE_SIGNATURE_HEADER,
  DEVICE_TIME_HEADER,
  deviceSigningPayload,
} from '../../src/shared/deviceSignature.ts'
import { isRecord } from '../../src/shared/isRecord.ts'
import { storeOf } from './plane.ts'
import { Refusal } from './refusal.ts'
import type { Call } from './route.ts'
import { findJsonObject } from './spaces.ts'

/** A key's id is its own hash, so nobody can register a key under another one's id. */
export const deviceObjectKey = (keyId: string) => `devices/${keyId}.json`

export interface Registration {
  keyId: string
  /** In SPKI form. */
  publicKey: string
  /** Which Mac it says it is. It's a claim, and opens nothing. */
  deviceId: string
}

const DEVICE_ID = /^[A-Za-z0-9:_-]{1,128}$/

function readPublicKey(text: unknown): KeyObject | null {
  if (typeof text !== 'string') return null
  try {
    return createPublicKey({ key: Buffer.from(text, 'base64'), format: 'der', type: 'spki' })
  } catch {
    return null
  }
}

export function readRegistration({ deviceId, publicKey }: Record<string, unknown>): Registration {
  if (typeof deviceId !== 'string' || !DEVICE_ID.test(deviceId))
    throw new Refusal(400, 'deviceId is required')
  const key = readPublicKey(publicKey)
  if (!key) throw new Refusal(400, 'publicKey is not a valid SPKI key')
  if (key.asymmetricKeyType !== 'ed25519') throw new Refusal(400, 'publicKey must be Ed25519')
  // Written anew: the sent text may hold more than the key.
  const der = key.export({ format: 'der', type: 'spki' })
  const keyId = createHash('sha256').update(der).digest('base64url').slice(0, 22)
  return { keyId, publicKey: der.toString('base64'), deviceId }
}

/** `device` is the id of the key that signed. */
export type DeviceCaller = { ok: true; device: string } | { ok: false; status: number; error: string }

const MAX_CLOCK_DIFFERENCE_MS = 5 * 60_000

const refuse = (error: string): DeviceCaller => ({ ok: false, status: 401, error })

/** What can be told without asking the store is told first, and the body is taken in only from a device that's known. */
export async function checkDevice({ plane, method, target, headers, readBody }: Call): Promise<DeviceCaller> {
  const store = storeOf(plane)
  const [device, time, signature] = [DEVICE_KEY_HEADER, DEVICE_TIME_HEADER, DEVICE_SIGNATURE_HEADER].map(
    (name) => String(headers[name] ?? ''),
  ) as [string, string, string]
  if (!/^[\w-]{22}$/.test(device) || !/^\d{1,15}$/.test(time) || !/^[A-Za-z0-9+/]{86}==$/.test(signature)) {
    return refuse("The request isn't signed by a device")
  }
  if (Math.abs(plane.now().getTime() - Number(time)) > MAX_CLOCK_DIFFERENCE_MS) {
    return refuse("This Mac's clock is more than 5 minutes off")
  }
  const registration = await findJsonObject(store, deviceObjectKey(device))
  const key = isRecord(registration) ? readPublicKey(registration.publicKey) : null
  if (!key) return refuse("This Mac isn't registered")
  const bodyDigest = createHash('sha256')
    .update(await readBody())
    .digest('hex')
  const payload = deviceSigningPayload({ method, path: target, time, bodyDigest })
  const isGenuine = verify(null, Buffer.from(payload), key, Buffer.from(signature, 'base64'))
  return isGenuine ? { ok: true, device } : refuse("The signature doesn't fit the request")
}

export async function requireDevice(call: Call) {
  const caller = await checkDevice(call)
  if (!caller.ok) throw new Refusal(caller.status, caller.error)
  return caller.device
}
