import { onTestFinished } from 'vitest'
import { type ApiServerOptions, startApiServer } from '../src/api/server.ts'
import { openWorkbenchIndex } from '../src/database/open.ts'
import { WORKBENCH_HOME, WORKBENCH_INDEX_DB_PATH } from '../src/filesystem/paths.ts'
import { removeFolder } from '../src/filesystem/tempFolder.ts'
import { CompositeSource } from '../src/library/compositeSource.ts'
import { folderInspection, type VoiceMemoRecord, type VoiceMemoSource } from '../src/voice-memos/types.ts'

export const recordingOf = (sourceId: string, facts: Partial<VoiceMemoRecord> = {}): VoiceMemoRecord => ({
  sourceId,
  deviceId: 'mac-synced-store',
  title: null,
  recordedAt: '2026-03-01T20:00:00.000Z',
  durationSeconds: 30,
  originalRelativePath: null,
  resolvedBackupPath: null,
  fileSizeBytes: null,
  deleted: false,
  rawMetadata: {},
  ...facts,
})

/** A library of these recordings, in this order. Change the list to change the library. */
export function madeUpSource(recordings: readonly VoiceMemoRecord[]) {
  const synced: VoiceMemoSource = {
    inspect: async () =>
      folderInspection('/made-up', { ok: true, voiceMemoRecordCount: recordings.length, notes: [] }),
    listRecordings: async ({ limit } = {}) => recordings.slice(0, limit),
    resolveAudio: async ({ resolvedBackupPath }) => resolvedBackupPath,
  }
  return { source: new CompositeSource({ synced }), description: 'made up' }
}

export interface TestServerOptions extends ApiServerOptions {
  /** The whole library; without it the server lists what the settings name, takes and clips included. */
  recordings?: readonly VoiceMemoRecord[]
}

/**
 * The real server on a free port, with the test file's own home folder. It is closed when the test ends, and what the
 * home held is gone then. `ask` is fetch with the server's address before the path.
 */
export async function startTestServer({ recordings, ...options }: TestServerOptions = {}) {
  const { port, startup, replacedBy, changesSettled, reportUsage, close } = await startApiServer(0, {
    ...(recordings && { buildSource: () => madeUpSource(recordings) }),
    ...options,
  })
  const origin = `http://127.0.0.1:${port}`
  onTestFinished(async () => {
    await close()
    removeFolder(WORKBENCH_HOME)
  })
  return {
    port,
    startup,
    replacedBy,
    changesSettled,
    reportUsage,
    origin,
    close,
    ask: (path: string, init?: RequestInit) => fetch(`${origin}${path}`, init),
    /** Sends a JSON body and answers the status with the reply's JSON. */
    send: async (method: string, path: string, body?: unknown) => {
      const reply = await fetch(`${origin}${path}`, {
        method,
        ...(body !== undefined && { body: JSON.stringify(body) }),
      })
      return { status: reply.status, body: (await reply.json()) as unknown }
    },
  }
}

/** The library index that the started server uses, for the length of the test. */
export function openServerIndex() {
  const index = openWorkbenchIndex(WORKBENCH_INDEX_DB_PATH)
  onTestFinished(() => void index.close())
  return index
}
