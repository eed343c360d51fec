/*
 * Picks the place of the publishing key on the first call, a file if the environment names one and
 * the Keychain otherwise.
 */
import { currentProduct } from '../app/product.ts'
import { fileSecret, keychainSecret, type SecretStore } from '../share/secretStore.ts'

/**
 * Kept for the life of the process, so later changes to the environment have no effect.
 */
let store: SecretStore | undefined

/** Keeps the key by which a tester may publish help. */
export function contentKeyStore(): SecretStore {
  if (store) return store
  const { keychainPrefix, displayName } = currentProduct()
  const path = process.env.PELLUCRANE_CONTENT_KEY_FILE
  store = path
    ? fileSecret(path)
    : keychainSecret({
        service: `${keychainPrefix}.content-admin-key`,
        account: 'publish',
        label: `${displayName} help publishing key`,
      })
  return store
}
