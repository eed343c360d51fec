import { cpSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { seededRandom } from '../../scripts/sample-library/random.ts'
import { recordingOf, startTestServer } from '../../test/apiServer.ts'
import { noteOpenedFiles } from '../../test/openedFiles.ts'
import { type RandomRequest, randomRequest, sendRaw } from '../../test/randomRequests.ts'
import { wavHeader } from '../audio/floatWav.ts'
import { isInside } from '../filesystem/inside.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { repoRoot } from '../filesystem/repoRoot.ts'
import { sourceWordsPath } from '../filesystem/wordFiles.ts'
import { ROUTES } from './routeTable.ts'
import { WEB_DIST_DIR } from './staticFiles.ts'

// More of them: PELLUCRANE_REQUESTS=10000 npx vitest run src/api/randomRequests.test.ts
const REQUESTS = Number(process.env.PELLUCRANE_REQUESTS ?? 500)
const SEED = Number(process.env.PELLUCRANE_SEED ?? 1)
const AT_ONCE = 16

/**
 * What the server says of a request that can't be understood, or that needs a recording or a Mac; else a 500 is a fault
 * of its own.
 */
const UNREADABLE =
  /^(URI malformed|Invalid URL|.*JSON.*|.*"Recording not found".*|.*only available on macOS.*)$/s

const ROOT = repoRoot(import.meta.url)
/** Which version this is, and which words it shipped with, is read from these. */
const ABOUT_THE_APP = [
  ...['package.json', 'dist/build-info.json'].map((name) => join(ROOT, name)),
  ...[sourceWordsPath('help'), sourceWordsPath('setup')],
]
const isTheApps = (path: string) =>
  isInside(WORKBENCH_HOME, path) || isInside(WEB_DIST_DIR, path) || ABOUT_THE_APP.includes(path)

/** A run that was paused answers when somebody resumes it. */
const ASKED = ROUTES.filter(({ path }) => path !== '/api/analyze/pause')

function isTold({ isOwn, method }: RandomRequest, status: number | null, text: string) {
  if (!isOwn) return status === 403 && text === (method === 'HEAD' ? '' : 'Forbidden')
  if (method === 'OPTIONS') return status === 204
  if (method === 'TRACE' || method === 'PROPFIND') return status === 405
  return status === 500 ? method === 'HEAD' || UNREADABLE.test(text) : status !== null && text !== 'Forbidden'
}

test('whatever is asked, the server answers as told and goes on', {
  timeout: 120_000 + REQUESTS * 50,
}, async () => {
  // No request may start one of this machine's programs.
  vi.stubEnv('PATH', '')
  const audio = join(WORKBENCH_HOME, 'song.wav')
  mkdirSync(WORKBENCH_HOME, { recursive: true })
  const sound = new Uint8Array(16_000)
  writeFileSync(audio, Buffer.concat([wavHeader({ sampleRate: 8000, channels: 1 }, sound.length), sound]))
  // The checkout's own words are for people to edit.
  const [helpWordsPath, setupWordsPath] = (['help', 'setup'] as const).map((name) => {
    const path = join(WORKBENCH_HOME, 'words', `${name}.json`)
    cpSync(sourceWordsPath(name), path)
    return path
  })
  const ids = ['memo-1', 'take:2', 'a/b', 'é %']
  const { port, ask } = await startTestServer({
    recordings: ids.map((id) => recordingOf(id, { resolvedBackupPath: audio, fileSizeBytes: 16_044 })),
    helpWordsPath,
    setupWordsPath,
  })
  const opened = noteOpenedFiles()
  const faults: string[] = []
  const send = async (number: number) => {
    const request = randomRequest(seededRandom(SEED, number), ASKED, ids)
    const { status, text } = await sendRaw(port, request.text, request.isValid ? 60_000 : 50)
    if (request.isValid && !isTold(request, status, text)) {
      faults.push(`${number}: ${request.text.slice(0, 400)}\n-> ${status} ${text.slice(0, 200)}`)
    }
  }
  for (let next = 0; next < REQUESTS; next += AT_ONCE) {
    await Promise.all(Array.from({ length: AT_ONCE }, (_, at) => send(next + at)))
  }
  expect(faults).toEqual([])
  await ask('/api/recordings/memo-1/audio')
  expect(opened).toContain(audio)
  expect([...opened].filter((path) => !isTheApps(path))).toEqual([])
  expect((await ask('/api/startup')).status).toBe(200)
})
