/*
 * Runs chooseScreen over sample library states and checks which screen each one gives. The table
 * keeps setup at 'done', so that loading, errors and the view decide; the last test keeps a full
 * library and varies the setup instead.
 */
import { expect, test } from 'vitest'
import { UNREACHABLE } from '../data/api/requests.ts'
import { library } from '../testing/library.ts'
import { recording } from '../testing/recordings.ts'
import { chooseScreen } from './chooseScreen.ts'

/**
 * One recording is enough, since the choice depends only on whether the list is empty.
 */
const FULL = [recording('A')]

test.each([
  ['while it first loads', [], { loadStatus: 'loading' }, 'loading'],
  ['while it loads again', FULL, { loadStatus: 'loading' }, 'notebook'],
  ['an empty library', [], { loadStatus: 'ready' }, 'notebook'],
  ['a refusal of macOS', FULL, { loadStatus: 'error', loadError: 'open: EPERM' }, 'full-disk-access'],
  ['another failure', FULL, { loadStatus: 'error', loadError: 'The disk is full' }, 'load-error'],
  ['no server, before anything was read', [], { loadStatus: 'error', loadError: UNREACHABLE }, 'load-error'],
  [
    'Settings, without a server',
    FULL,
    { loadStatus: 'error', loadError: UNREACHABLE, viewMode: 'settings' },
    'settings',
  ],
  ['no server any more', FULL, { loadStatus: 'error', loadError: UNREACHABLE }, 'notebook'],
] as const)('%s', (_what, recordings, known, screen) => {
  expect(chooseScreen('done', library(recordings, known))).toBe(screen)
})

test('the library shows only once setup is known to be over', () => {
  // 'done' is left out because the other two states decide before the library is looked at.
  const screens = (['checking', 'needed'] as const).map((onboarding) =>
    chooseScreen(onboarding, library(FULL)),
  )
  expect(screens).toEqual(['loading', 'setup'])
})
