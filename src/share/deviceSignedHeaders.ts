import { fetchJson, refusalOf } from './fetchJson.ts'
import { type DeviceSigningKey, shareDeviceId, shareKey, signDeviceRequest } from './signingKey.ts'

/** Once for each control plane and key, for the life of the process. */
const registrations = new Map<string, Promise<void>>()

async function register(controlPlane: string, { publicKey }: DeviceSigningKey) {
  const answer = await fetchJson(`${controlPlane}/v1/device/register`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ publicKey, deviceId: shareDeviceId() }),
  })
  if (!answer.ok) throw new Error(refusalOf(answer, "Couldn't set up private links on this Mac"))
}

function ensureRegistered(controlPlane: string, key: DeviceSigningKey) {
  const name = `${controlPlane} ${key.keyId}`
  const known = registrations.get(name)
  if (known) return known
  const pending = register(controlPlane, key)
  registrations.set(name, pending)
  pending.catch(() => registrations.delete(name))
  return pending
}

/** The headers for a request that the control plane has to know this Mac by. The path is what follows its address. */
export async function deviceSignedHeaders(
  controlPlane: string,
  method: string,
  path: string,
  body: string,
  key?: DeviceSigningKey,
) {
  const signer = key ?? (await shareKey())
  await ensureRegistered(controlPlane, signer)
  return signDeviceRequest(signer, method, path, body)
}
