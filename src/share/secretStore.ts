import { chmodSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { ITEM_NOT_FOUND, runSecurity } from './runSecurity.ts'

/** Keeps one secret text. */
export interface SecretStore {
  read: () => Promise<string | null>
  write: (secret: string) => Promise<void>
  /** Goes well also when there is none. */
  clear: () => Promise<void>
}

/** A generic password in the login Keychain. */
export interface KeychainItem {
  service: string
  account: string
  label: string
}

export function keychainSecret({ service, account, label }: KeychainItem): SecretStore {
  const item = ['-s', service, '-a', account]
  return {
    async read() {
      const { status, stdout } = await runSecurity(['find-generic-password', ...item, '-w'])
      if (status === ITEM_NOT_FOUND) return null
      if (status !== 0) throw new Error(`Keychain read failed (${status})`)
      return stdout.trim() || null
    },
    async write(secret) {
      const { status } = await runSecurity(['add-generic-password', '-U', ...item, '-l', label, '-w', secret])
      if (status !== 0) throw new Error(`Keychain write failed (${status})`)
    },
    async clear() {
      const { status } = await runSecurity(['delete-generic-password', ...item])
      if (status !== 0 && status !== ITEM_NOT_FOUND) throw new Error(`Keychain delete failed (${status})`)
    },
  }
}

/** For a run that mustn't touch the user's Keychain. */
export const fileSecret = (path: string): SecretStore => ({
  async read() {
    return existsSync(path) ? readFileSync(path, 'utf8').trim() || null : null
  },
  async write(secret) {
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, `${secret}\n`, { mode: 0o600 })
    // The mode above counts only for a new file.
    chmodSync(path, 0o600)
  },
  async clear() {
    rmSync(path, { force: true })
  },
})
