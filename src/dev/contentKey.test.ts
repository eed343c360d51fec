import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { useStandIns } from '../../test/standIns.ts'
import { pretendPlatform } from '../runtime/hostPlatform.ts'
import { contentKeyStore } from './contentKey.ts'

test('the publishing key lies in the Keychain, under its own name, until it is forgotten', async () => {
  pretendPlatform('darwin')
  // Must come before the store is first asked for, because its choice between file and Keychain is
  // made once and kept.
  vi.stubEnv('PELLUCRANE_CONTENT_KEY_FILE', '')
  onTestFinished(() => void vi.unstubAllEnvs())
  const { state, refuse } = useStandIns()
  const keys = contentKeyStore()
  expect(await keys.read()).toBeNull()
  // Nothing is stored yet, and forgetting must succeed even so.
  await keys.clear()
  await keys.write('secret')
  expect(await keys.read()).toBe('secret')
  await keys.clear()
  expect(await keys.read()).toBeNull()
  const item = 'com.pellucrane.content-admin-key publish'
  // One command for each of the six calls above, in their order. The logged add command doesn't
  // contain the secret itself.
  expect(readFileSync(join(state, 'security.log'), 'utf8').trim().split('\n')).toEqual([
    `find-generic-password ${item}`,
    `delete-generic-password ${item}`,
    `add-generic-password ${item} PelluCrane help publishing key`,
    `find-generic-password ${item}`,
    `delete-generic-password ${item}`,
    `find-generic-password ${item}`,
  ])
  // Unlike a missing item, a refusal by the Keychain has to reach the caller.
  refuse('security', 'The user name or passphrase you entered is not correct.')
  await expect(keys.clear()).rejects.toThrow('Keychain delete failed (36)')
})
