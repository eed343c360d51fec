/*
 * Checks the stored list of private links against a real file under `WORKBENCH_HOME` and a local
 * HTTP server that answers for the control plane. `keep` writes the file raw, so that entries of
 * the wrong shape can get in, and `keptTokens` reads back what the store still accepts. The first
 * test covers reading and adding, the second what `listPrivateLinks` returns and which entries it
 * takes out of the file.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { startMirror } from '../../test/mirror.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import {
  addPrivateLink,
  PRIVATE_LINKS_PATH,
  type PrivateLinkEntry,
  readPrivateLinks,
} from './privateLinkStore.ts'
import { listPrivateLinks } from './recordingLinks.ts'

beforeEach(() => {
  vi.stubEnv('PELLUCRANE_SHARE_KEY_FILE', join(WORKBENCH_HOME, 'share-key'))
  return () => vi.unstubAllEnvs()
})

const entry = (token: string, facts: Partial<PrivateLinkEntry> = {}): PrivateLinkEntry => ({
  token,
  link: `https://listen.example/l/${token}#key`,
  recordingId: 'take',
  lifetime: 'unlimited',
  createdAt: '2027-01-01T10:00:00.000Z',
  expiresAt: null,
  ...facts,
})

function keep(links: unknown) {
  mkdirSync(WORKBENCH_HOME, { recursive: true })
  writeFileSync(PRIVATE_LINKS_PATH, JSON.stringify({ links }))
}

const keptTokens = () => readPrivateLinks().map(({ token }) => token)

test('a link that was noted badly hides no other one', () => {
  const range = { startSeconds: 1, endSeconds: 3 }
  const whole = entry('whole', { range, lifetime: '24h', expiresAt: '2027-01-02T10:00:00.000Z' })
  const bad = [null, 'link', { ...entry('a'), link: 3 }, { ...entry('b'), lifetime: 'forever' }]
  // The four entries of `bad` are dropped whole. "half" survives: its numeric expiry is read as
  // null and its range, which has no end, is left out.
  keep([whole, ...bad, { ...entry('half'), expiresAt: 5, range: { startSeconds: 1 } }])
  expect(readPrivateLinks()).toEqual([whole, entry('half')])
  // Adding a token that is already there replaces the old entry and goes to the end, so "whole"
  // loses its range here.
  addPrivateLink(entry('whole'))
  expect(JSON.parse(readFileSync(PRIVATE_LINKS_PATH, 'utf8'))).toEqual({
    links: [entry('half'), entry('whole')],
  })
  for (const text of ['', '[]', '{"links":{}}']) {
    writeFileSync(PRIVATE_LINKS_PATH, text)
    expect(readPrivateLinks()).toEqual([])
  }
})

test('only links that have ended leave the list, and only those of the recording that was asked about', async () => {
  const stats = { lifetime: 'unlimited', createdAt: '', expiresAt: null, listens: 1, log: [] }
  const answers: Record<string, [number, object]> = {
    open: [200, { ...stats, open: true }],
    spent: [200, { ...stats, open: false }],
    revoked: [404, {}],
    unsure: [500, { error: 'Try again later.' }],
  }
  const asked: string[] = []
  const answer: Parameters<typeof startMirror>[1] = (response, _file, { url = '' }) => {
    const token = url.split('/').at(-2) ?? ''
    asked.push(token)
    const [status, body] = answers[token] ?? [200, {}]
    response.writeHead(status).end(JSON.stringify(body))
  }
  const { origin } = await startMirror(Buffer.from('{}'), ...Array(5).fill(answer))
  vi.stubEnv('PELLUCRANE_API_BASE', origin)
  const past = { expiresAt: '2026-01-01T10:00:00.000Z' }
  keep([
    entry('open'),
    entry('spent'),
    entry('expired', past),
    entry('revoked'),
    entry('unsure', { createdAt: '2027-01-01T11:00:00.000Z' }),
    entry('other', { ...past, recordingId: 'other take' }),
  ])
  const links = await listPrivateLinks('take')
  // "unsure" was created an hour after "open", so it comes first although it stands later in the
  // file. An answer of 500 says nothing about the link, hence the unknown status.
  expect(links.map(({ token, status, listens }) => [token, status, listens])).toEqual([
    ['unsure', 'unknown', null],
    ['open', 'open', 1],
  ])
  expect(asked).not.toContain('expired')
  // "other" is past its date as well but stays, since only entries of the asked recording are
  // looked at.
  expect(keptTokens()).toEqual(['open', 'unsure', 'other'])
})
