import { cpSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { onTestFinished } from 'vitest'
import type { Random } from '../scripts/sample-library/random.ts'
import { withIndexAt } from '../src/database/withIndex.ts'
import { readJsonFile } from '../src/filesystem/jsonFile.ts'
import { makeTempFolder, removeFolder } from '../src/filesystem/tempFolder.ts'
import type { ApiRecording } from '../src/shared/apiRecording.ts'
import type { SnapshotList } from '../src/shared/snapshots.ts'
import { type Cloud, ICloudFolder } from './iCloudFolder.ts'
import { runFirst, startServerProcess } from './serverProcess.ts'

const SAMPLES = new Float32Array(800).fill(0.1)

const withClockAhead = (hours: number) =>
  runFirst(`
    const { now } = Date
    const ahead = ${hours * 3_600_000}
    globalThis.Date = class extends Date {
      constructor(...time) { time.length ? super(...time) : super(now() + ahead) }
      static now() { return now() + ahead }
    }`)

interface MacOptions {
  cloud: Cloud
  /** Of Voice Memos; two Macs of one owner have the same memos. */
  store: string
  random: Random
  hoursAhead: number
  /** What its hardware goes by. Without it, it tells nothing of that. */
  hardwareId?: string
  /** The home folder of another one, from whose copy it's set up. */
  copyOf?: string
}

/** The app's server on a Mac of its own, with that Mac's view of the folder it shares. It can be killed at any time. */
export async function startMac({ cloud, store, random, hoursAhead, hardwareId, copyOf }: MacOptions) {
  const home = makeTempFolder('pellucrane-mac-')
  if (copyOf) cpSync(copyOf, home, { recursive: true })
  const root = join(home, 'iCloud')
  mkdirSync(root, { recursive: true })
  if (hardwareId) writeFileSync(join(home, 'ioreg.answer'), `"IOPlatformUUID" = "${hardwareId}"`)
  const start = () =>
    startServerProcess({
      home,
      store,
      nodeOptions: [withClockAhead(hoursAhead)],
      env: {
        PELLUCRANE_SYNC_CONTAINER_DEFAULT: root,
        ...(hardwareId && { PELLUCRANE_PLATFORM: 'darwin', STAND_IN_STATE: home, HOME: home }),
      },
    })
  let server = await start()
  onTestFinished(async () => {
    await server.kill()
    removeFolder(home)
  })

  async function send(method: string, path: string, body?: unknown) {
    const init = { method, ...(body !== undefined && { body: JSON.stringify(body) }) }
    const reply = await fetch(`${server.origin}/api/${path}`, init)
    return { ok: reply.ok, status: reply.status, body: (await reply.json()) as Record<string, unknown> }
  }
  const sync = () => send('POST', 'sync/container/scan')
  await sync()
  const identity = readJsonFile(join(home, 'sync-identity.json')) as { syncDeviceId: string }
  const index = join(home, 'index', 'index.sqlite')

  return {
    home,
    deviceId: identity.syncDeviceId,
    send,
    sync,
    folder: new ICloudFolder(root, identity.syncDeviceId, cloud, random),
    withIndex: withIndexAt(index),
    async list() {
      const { recordings } = (await send('GET', 'recordings?limit=5000')).body
      return recordings as ApiRecording[]
    },
    /** Answers the id of the new recording. */
    async record() {
      const begun = await send('POST', 'new-recording', { sampleRate: 8000, channels: 1 })
      const id = String(begun.body.id)
      await fetch(`${server.origin}/api/takes/${id}/audio?offset=0`, { method: 'POST', body: SAMPLES })
      await send('POST', `takes/${id}/finish`)
      return id
    },
    async snapshots() {
      return (await send('GET', 'snapshots')).body as unknown as SnapshotList
    },
    /** Pulls the plug in the middle of whatever it's doing. */
    async crash() {
      await server.kill()
      server = await start()
    },
    /** All words that can still be had on this Mac: in its library, among the saved texts, and in its snapshots. */
    async everyText() {
      const { folder, snapshots } = await this.snapshots()
      const saved = snapshots.map(({ id }) => join(folder, id, 'index', 'index.sqlite'))
      return [index, ...saved].flatMap((path) => {
        const database = new Database(path, { readonly: true })
        try {
          const texts = 'SELECT text FROM transcripts UNION ALL SELECT text FROM saved_texts'
          return database.prepare<[], string>(texts).pluck().all()
        } finally {
          database.close()
        }
      })
    },
  }
}

export type SimulatedMac = Awaited<ReturnType<typeof startMac>>
