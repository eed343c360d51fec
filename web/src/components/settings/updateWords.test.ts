/*
 * Checks both wordings of an update's state side by side: the standing line and the answer to
 * someone who has just looked.
 */
import { expect, test } from 'vitest'
import { unavailableUpdateStatus } from '#shared/updateStatus.ts'
import { checkedUpdateMessage, updateStatusLine } from './updateWords.ts'

/**
 * The rows are laid over this status, so an empty row tests the plain unavailable state, and a
 * download without a percentage tests the wording without a figure.
 */
const status = unavailableUpdateStatus('2.0.0')

test.each([
  [{ state: 'downloading' }, 'Downloading update…', 'Downloading update in the background…'],
  [
    { state: 'downloading', downloadPercent: 40 },
    'Downloading update… 40%',
    'Downloading update in the background…',
  ],
  [{ state: 'ready' }, 'Update ready — restart to install', 'An update is ready to install.'],
  [
    { state: 'ready', availableVersion: '2.1.0' },
    'Update 2.1.0 ready — restart to install',
    'Update 2.1.0 is ready to install.',
  ],
  [{ state: 'error', error: 'No answer' }, 'Update check failed: No answer', null],
  [
    {},
    'Auto-update is available in the desktop app',
    'Auto-update is available in the packaged desktop app.',
  ],
  [
    { unavailableBecause: 'test-build' },
    'Updates are off in test builds.',
    'Updates are off in test builds.',
  ],
] as const)('%o reads %s, after a check %s', (known, line, message) => {
  // A failed check has a line of its own but gives null as message.
  const now = { ...status, ...known }
  expect([updateStatusLine(now), checkedUpdateMessage(now)]).toEqual([line, message])
})
