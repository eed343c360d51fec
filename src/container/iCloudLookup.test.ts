/*
 * Runs the lookup against made-up modules and platforms and compares the whole answer. The module
 * is passed in as `loadModule`, so the Mac cases need no native code.
 */
import { expect, onTestFinished, test } from 'vitest'
import { pretendPlatform } from '../runtime/hostPlatform.ts'
import { type ICloudModule, lookupICloudContainer } from './iCloudLookup.ts'

const answering = (containerPath: ICloudModule['containerPath'], signedIn = false) => ({
  containerPath,
  iCloudSignedIn: () => signedIn,
})
const path = '/Users/ada/Library/Mobile Documents/iCloud~com~pellucrane'
const unavailable = (reason: string) => ({ status: 'unavailable', reason })

// The sign-in state is asked for only when no path came back: null with an account gives
// `not-granted`, an empty path without one gives `signed-out`. The promise that never settles
// loses to the 20 ms timer.
test.each([
  [answering(async () => path), { status: 'available', path }],
  [answering(async () => null, true), unavailable('not-granted')],
  [answering(async () => ''), unavailable('signed-out')],
  [answering(() => new Promise(() => {})), unavailable('timeout')],
  [answering(() => Promise.reject(new Error('no daemon'))), { ...unavailable('error'), detail: 'no daemon' }],
  [null, unavailable('module-missing')],
])('case %#: where the container lies, or why nobody can say', async (module, answer) => {
  pretendPlatform('darwin')
  onTestFinished(() => pretendPlatform())
  expect(await lookupICloudContainer({ timeoutMs: 20, loadModule: () => module })).toEqual(answer)
})

test('elsewhere than on a Mac there is none', async () => {
  pretendPlatform('linux')
  onTestFinished(() => pretendPlatform())
  expect(await lookupICloudContainer()).toEqual(unavailable('not-macos'))
})
