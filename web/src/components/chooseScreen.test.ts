import { expect, test } from 'vitest'
import { UNREACHABLE } from '../data/api/requests.ts'
import { library } from '../testing/library.ts'
import { recording } from '../testing/recordings.ts'
import { chooseScreen } from './chooseScreen.ts'

const FULL = [recording('A')]

test.each([
  ['while it first loads', [], { loadStatus: 'loading' }, 'loading'],
  ['while it loads again', FULL, { loadStatus: 'loading' }, 'notebook'],
  ['an empty library', [], { loadStatus: 'ready' }, 'notebook'],
  ['a refusal of macOS', FULL, { loadStatus: 'error', loadError: 'open: EPERM' }, 'full-disk-access'],
  ['another failure', FULL, { loadStatus: 'error', loadError: 'The disk is full' }, 'load-error'],
  ['no server, before anything was read', [], { loadStatus: 'error', loadError: UNREACHABLE }, 'load-error'],
  ['no server any more', FULL, { loadStatus: 'error', loadError: UNREACHABLE }, 'notebook'],
] as const)('%s', (_what, recordings, known, screen) => {
  expect(chooseScreen(library(recordings, known))).toBe(screen)
})
