import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { Edition } from '#shared/edition.ts'
import { type ApiModel, TITLE_MODEL_ID } from '#shared/models.ts'
import { helpIdFor, showsLyricsView, storeEdition, takeNames } from '../../data/edition.ts'
import { DEFAULT_HELP_NAMES, findHelpEntry, helpPages } from '../../data/help.ts'
import { helpPlainText } from '../../data/inlineMarks.ts'
import {
  NEW_RECORDING_EVENT,
  SETTINGS_EVENT,
  sayOnWindow,
  TOGGLE_HELP_EVENT,
} from '../../data/windowEvents.ts'
import { SETTINGS_TABS } from '../../state/settingsTabs.ts'
import { madeUpServer } from '../../testing/madeUpServer.ts'
import { showWindow } from '../../testing/openWindow.tsx'
import { wireRecording, wireWords } from '../../testing/recordings.ts'
import { stubMicrophone } from '../../testing/stubMicrophone.ts'
import { rememberSetupDone } from '../firstUse/onboarding.ts'

/** What has to be on its screen, as the music edition calls it. */
const MUSIC_ONLY = ['notebook-top-bar/tuner', 'notebook-track/text-and-chords-icons']
const IN_BOTH = [
  'notebook-top-bar',
  'notebook-top-bar/pellucrane-menu',
  'notebook-top-bar/sun-or-moon',
  'notebook-ribbon',
  'notebook-filters/search',
  'notebook-filters/backlog-keepers-held-and-trash',
  'notebook-list',
  'notebook-list/rows',
  'notebook-list/faded-or-gray-titles',
  'notebook-quiet',
  'notebook-track',
  'notebook-track/title',
  'notebook-track/keep-hold-and-trash',
  'notebook-track/player',
  'notebook-track/effects',
  'notebook-track/waveform',
  'notebook-track/clipping',
  'notebook-track/clip-marks',
  'notebook-track/track-menu',
  'notebook-track/lyrics',
  'notebook-track/take-tabs',
  'notebook-track/record-a-take',
  'notebook-track/new-takes',
  'notebook-track/new-recording',
  'notebook-track/original-text',
  'notebook-track/no-words-yet',
  'notebook-track/transcribing',
  'notebook-track/linked-apple-notes',
  'settings-top-bar',
  'settings-top-bar/pellucrane-menu',
  'settings-top-bar/recording-pill',
  'settings-top-bar/sun-or-moon',
  'settings-general/missing-model',
  'settings-general/profile',
  'settings-general/incoming-titles',
  'settings-general/auto-play-on-click',
  'settings-general/ask-before-archiving',
  'settings-sync/apple-notes',
  'settings-sync/grant-notes-access',
  'settings-sync/sync-now',
  'settings-sync/find-lyrics-in-notes',
  'settings-sync/undo-import',
  'settings-sync/notes-folder-optional',
  'settings-sync/enable-apple-notes-sync',
  'settings-sync/export-all-lyrics-to-apple-notes',
  'settings-archive',
  'settings-archive/restore-several',
  'settings-backups/snapshots',
  'settings-backups/choose-folder',
  'settings-backups/restore-and-delete',
  'settings-privacy/usage-analytics',
  'settings-privacy/problem-reports',
  'settings-about',
  'settings-about/restart-to-update',
]

const SONG = wireRecording({
  id: 'A',
  transcript: wireWords('The ferry leaves at nine'),
  snippets: [{ id: 'snip:1', startSeconds: 3, endSeconds: 9 }],
  familyTakesUsed: 2,
})
const TAKE = wireRecording({
  id: 'take:1',
  transcript: wireWords('The ferry left'),
  takeOf: {
    familyId: 'A',
    familyTitle: 'Night drive',
    takeNumber: 2,
    familyPresent: true,
    familyNamed: true,
  },
})
const SNAPSHOT = {
  id: 'S',
  createdAt: '2026-03-05T20:15:00.000Z',
  kind: 'manual',
  reason: 'manual',
  appVersion: '1.0.0',
  schemaVersion: 1,
  bytes: 1000,
  restorable: true,
}

/** Everything there is help about has something to show in this library. */
function showFullWindow() {
  const unheard = wireRecording({ id: 'B', title: 'Unheard' })
  const server = madeUpServer([SONG, TAKE, unheard, wireRecording({ id: 'C', deleted: true })])
  Object.assign(server.replies, {
    'GET recordings/A/saved-texts': { texts: [{ n: 1, text: 'Old', savedAt: SNAPSHOT.createdAt }] },
    'GET recordings/A/apple-notes': { notes: [{ id: 'N', title: 'Ferry', bodyText: '', links: [] }] },
    'GET notes-import/batches': {
      batches: [{ batchId: '1', createdAt: SNAPSHOT.createdAt, count: 1, undoneAt: null, live: 1 }],
    },
    'GET snapshots': { folder: '/s', defaultFolder: '/s', snapshots: [SNAPSHOT] },
    'GET app/update': { state: 'ready', availableVersion: '2.0.0', currentVersion: '1.0.0' },
  })
  server.models = [{ id: TITLE_MODEL_ID, approxBytes: 1e6, downloaded: false } as ApiModel]
  rememberSetupDone()
  showWindow()
  return server
}

/** Clicks that reach help and nothing after it: what is clicked must stay as it is. */
function clickForHelp(part: Element) {
  const keep = (event: Event) => event.stopPropagation()
  document.addEventListener('click', keep, true)
  part.dispatchEvent(new MouseEvent('click', { bubbles: true }))
  document.removeEventListener('click', keep, true)
}

beforeEach(() => () => {
  vi.restoreAllMocks()
  localStorage.removeItem('pellucrane.edition')
  localStorage.removeItem('pellucrane.settingsTab')
})

test.each<Edition>(['music', 'work'])('each part of the %s window has its help', async (edition) => {
  storeEdition(edition)
  stubMicrophone()
  const server = showFullWindow()
  const pages = helpPages(DEFAULT_HELP_NAMES, { lyrics: showsLyricsView(edition) })
  const topic = page.getByRole('region', { name: 'Help', exact: true }).getByRole('heading', { level: 3 })
  const seen = new Set<string>()
  const withoutHelp: string[] = []

  const lookAround = async () => {
    for (const part of document.querySelectorAll<HTMLElement>('[data-help]')) {
      const { help: id = '' } = part.dataset
      if (seen.has(id)) continue
      seen.add(id)
      const entry = findHelpEntry(pages, id)
      if (!entry) {
        withoutHelp.push(id)
        continue
      }
      clickForHelp(part)
      await expect.element(topic).toHaveTextContent(helpPlainText(entry.item?.term ?? entry.section.heading))
    }
  }
  const click = (name: string) => userEvent.click(page.getByRole('button', { name, exact: true }))
  const openTrack = async (id: string) => {
    await expect.poll(() => document.querySelector(`[data-id="${id}"]`)).not.toBeNull()
    await userEvent.click(document.querySelector(`[data-id="${id}"]`) as HTMLElement)
  }

  await openTrack('A')
  sayOnWindow(TOGGLE_HELP_EVENT)
  await expect.element(page.getByRole('button', { name: 'Original text 1', exact: true })).toBeVisible()
  await expect.element(page.getByRole('heading', { name: 'Linked Apple Notes' })).toBeVisible()
  await lookAround()

  await openTrack('B')
  await expect.element(page.getByText('No words yet')).toBeVisible()
  await lookAround()
  server.holdNext('recordings/B/process')
  await click('Memo actions')
  await userEvent.click(page.getByRole('menuitem', { name: 'Re-process' }))
  await expect.element(page.getByRole('region', { name: 'Lyrics' })).toHaveTextContent('Transcribing')
  await lookAround()

  sayOnWindow(NEW_RECORDING_EVENT)
  await expect.element(page.getByRole('heading', { name: 'New Recording', exact: true })).toBeVisible()
  await lookAround()

  await openTrack('A')
  const record = page.getByRole('button', { name: takeNames(edition).record, exact: true })
  await userEvent.click(record)
  await expect.element(page.getByRole('button', { name: 'Stop recording' })).toBeVisible()
  sayOnWindow(SETTINGS_EVENT)
  for (const { label } of SETTINGS_TABS) {
    await userEvent.click(page.getByRole('tab', { name: label }))
    await lookAround()
  }
  await userEvent.click(page.getByTitle('Go to the track being recorded'))
  await click('Stop recording')
  // The next test has a server of its own, which must know nothing of this take.
  await expect.element(record).toHaveAttribute('aria-disabled', 'false')

  const told = [...IN_BOTH.map((id) => helpIdFor(id, edition)), ...(edition === 'music' ? MUSIC_ONLY : [])]
  expect({ withoutHelp, notOnScreen: told.filter((id) => !seen.has(id)) }).toEqual({
    withoutHelp: [],
    notOnScreen: [],
  })
})
