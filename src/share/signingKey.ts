import {
  createHash,
  createPrivateKey,
  createPublicKey,
  generateKeyPairSync,
  type KeyObject,
  sign,
} from 'node:crypto'
import { currentProduct } from '../app/product.ts'
import { derivedSyncDeviceId, readHardwareId } from '../container/identity.ts'
import {
  DEVICE_KEY_HEADER,
  DEVICE_SIGNATURE_HEADER,
  DEVICE_TIME_HEADER,
  deviceSigningPayload,
} from '../shared/deviceSignature.ts'
import { fileSecret, keychainSecret, type SecretStore } from './secretStore.ts'

/** By this key the control plane knows this Mac. */
export interface DeviceSigningKey {
  privateKey: KeyObject
  /** In SPKI form, in base64. */
  publicKey: string
  /** The public key's own hash. */
  keyId: string
}

/** Always that of the hardware: a Mac that starts over stays the same one to the control plane. */
export function shareDeviceId() {
  const hardwareId = readHardwareId()
  return hardwareId === null ? 'mac:unknown' : derivedSyncDeviceId(hardwareId)
}

let store: SecretStore | undefined

export function shareKeyStore(): SecretStore {
  if (store) return store
  const { keychainPrefix, displayName } = currentProduct()
  const path = process.env.PELLUCRANE_SHARE_KEY_FILE
  store = path
    ? fileSecret(path)
    : keychainSecret({
        service: `${keychainPrefix}.share-key`,
        account: shareDeviceId(),
        label: `${displayName} share key`,
      })
  return store
}

async function makeKey(secrets: SecretStore) {
  const { privateKey } = generateKeyPairSync('ed25519')
  const text = privateKey.export({ format: 'der', type: 'pkcs8' }).toString('base64')
  await secrets.write(text)
  return text
}

async function loadKey(): Promise<DeviceSigningKey> {
  const secrets = shareKeyStore()
  const text = (await secrets.read()) ?? (await makeKey(secrets))
  const privateKey = createPrivateKey({ key: Buffer.from(text, 'base64'), format: 'der', type: 'pkcs8' })
  const publicKey = createPublicKey(privateKey).export({ format: 'der', type: 'spki' })
  const keyId = createHash('sha256').update(publicKey).digest('base64url').slice(0, 22)
  return { privateKey, publicKey: publicKey.toString('base64'), keyId }
}

let key: Promise<DeviceSigningKey> | undefined

/** Made when it's first needed, then kept for good. All who ask wait for the same one; a failure is tried again. */
export function shareKey() {
  if (key) return key
  const pending = loadKey()
  key = pending
  pending.catch(() => {
    if (key === pending) key = undefined
  })
  return pending
}

/** The headers that prove whose request this is. It must be sent with exactly this body. */
export function signDeviceRequest(
  { privateKey, keyId }: DeviceSigningKey,
  method: string,
  path: string,
  body: string,
  now = Date.now(),
) {
  const time = String(now)
  const bodyDigest = createHash('sha256').update(body).digest('hex')
  const payload = deviceSigningPayload({ method, path, time, bodyDigest })
  return {
    [DEVICE_KEY_HEADER]: keyId,
    [DEVICE_TIME_HEADER]: time,
    [DEVICE_SIGNATURE_HEADER]: sign(null, Buffer.from(payload), privateKey).toString('base64'),
  }
}
