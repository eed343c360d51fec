/*
 * Pins the wording for the state of the shared folder, for the age of a time and for a device.
 * Each row changes a few fields of a ready-made status or device, so it shows just what leads to
 * its words.
 */
import { expect, test } from 'vitest'
import type { ContainerPeerStatus, ContainerStatus, PassProgressState } from '#shared/containerSync.ts'
import { PHONE, syncStatus } from '../../testing/syncStatus.ts'
import { agoLabel, containerStatusLine, peerLine, peerName } from './syncStatusWords.ts'

const counted = (visible: number, withAudio: number) => ({ merged: 20, visible, withAudio })

// The first row also has a missing folder, which shows that being turned off is told before
// anything else.
test.each<[Partial<ContainerStatus>, string, string]>([
  [
    { enabled: false, availability: 'missing', readAt: null },
    'idle',
    'Reading from the shared folder is turned',
  ],
  [{ availability: 'unset', readAt: null, peers: [] }, 'warn', 'No folder chosen.'],
  [
    { availability: 'missing', readAt: null, peers: [] },
    'warn',
    'That folder is not there. /shared — it may',
  ],
  [{ readAt: null, progress: {} as PassProgressState }, 'idle', 'Reading the folder now.'],
  [{ readAt: null }, 'idle', 'Folder found; not read yet.'],
  [{ peers: [], recordings: counted(0, 0) }, 'warn', 'Folder readable, but no device has published'],
  [{ recordings: counted(0, 0) }, 'warn', '1 device publishing, but no recordings came out. 100 op(s) read'],
  [{}, 'ok', '12 recordings from 1 device. Audio present for all of them.'],
  [{ peers: [PHONE, PHONE], recordings: counted(1, 1) }, 'ok', '1 recording from 2 devices.'],
  [{ recordings: counted(12, 10) }, 'warn', '12 recordings from 1 device. 10 of 12 have their audio;'],
])('the status of %o is told', (news, tone, words) => {
  // Whatever remains beside the text and detail is compared as a whole, so the tone must match and
  // no further field may appear.
  const { text, detail, ...line } = containerStatusLine(syncStatus(news))
  expect(line).toEqual({ tone })
  expect(`${text} ${detail}`).toContain(words)
})

// The rows sit on the edges of the rounding. 89 seconds are 1.48 minutes and give 1, while 90 give
// 2; 84,600 seconds are 23.5 hours, which round to 24 and so give a date.
test.each([
  [-60, 'just now'],
  [4, 'just now'],
  [59, '59s ago'],
  [89, '1 min ago'],
  [90, '2 min ago'],
  [3570, '1h ago'],
  [84_540, '23h ago'],
  [84_600, 'Mar 4, 2026, 8:45 PM'],
])('%i seconds are %s', (seconds, label) => {
  // Months count from 0, so this is March 5 in local time.
  const now = new Date(2026, 2, 5, 20, 15).getTime()
  expect(agoLabel(new Date(now - seconds * 1000).toISOString(), now)).toBe(label)
})

// 'once' is no time, so it comes through as it stands.
test.each<[Partial<ContainerPeerStatus>, string]>([
  [{}, 'Phone · ios 1.4.0: 100 op(s) in 2 chunk(s), applied through seq 100 · 12 audio file(s)'],
  [
    { name: null, appVersion: null, claimsThroughSeq: 120, hasGap: true, lastSeenAt: 'once' },
    'Unknown device · ios: 100 op(s) in 2 chunk(s), applied through seq 100 of 120 published · still downloading · 12 audio file(s) · seen once',
  ],
])('a device with %o is told', (news, words) => {
  const peer = { ...PHONE, ...news }
  expect(`${peerName(peer)}: ${peerLine(peer)}`).toBe(words)
})
