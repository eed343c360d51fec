/*
 * Collects facts about the machine, the recordings store and the separator into one plain object,
 * then turns that object into text. `runDoctor` does the looking and `formatDoctorReport` works
 * from the report alone. A fact that couldn't be learned travels as null and becomes a word or a
 * question mark when it is printed.
 */
import { readdirSync } from 'node:fs'
import { APP_DISPLAY_NAME } from '../app/product.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { getMacosVersion } from '../runtime/macosVersion.ts'
import { separatorAvailability } from '../stems/availability.ts'
import {
  isStoreAudioFile,
  SYNCED_STORE_RECORDINGS_DIR,
  SyncedStoreSource,
  syncedStoreExists,
} from '../voice-memos/syncedStore.ts'

export interface DoctorReport {
  generatedAt: string
  macosVersion: string | null
  runtimeVersion: string
  /**
   * A count of null means unknown, while 0 means that the store was read and held none.
   */
  syncedStore: { present: boolean; path: string; recordCount: number | null; audioFileCount: number | null }
  separator: { binaryPresent: boolean; binaryPath: string; modelPresent: boolean; modelPath: string }
  workbenchHome: string
  errors: string[]
}

async function checkSyncedStore(path: string) {
  const store: DoctorReport['syncedStore'] = {
    present: syncedStoreExists(path),
    path,
    recordCount: null,
    audioFileCount: null,
  }
  // An absent store keeps both counts at null, and nothing tries to open it.
  if (!store.present) return store
  store.recordCount = (await new SyncedStoreSource(path).inspect()).voiceMemoRecordCount
  // The listing has its own guard, so when it fails the record count found above is kept.
  try {
    store.audioFileCount = readdirSync(path).filter(isStoreAudioFile).length
  } catch {
    // Without Full Disk Access the folder can't be listed; the report then shows a question mark.
  }
  return store
}

/** A short health report of this Mac. What it finds wrong is told in the report, never thrown. */
export async function runDoctor(storeFolder = SYNCED_STORE_RECORDINGS_DIR): Promise<DoctorReport> {
  // Neither lookup needs the other's result, so they run side by side.
  const [macosVersion, syncedStore] = await Promise.all([getMacosVersion(), checkSyncedStore(storeFolder)])
  const { binaryPresent, binaryPath, modelPresent, modelPath } = separatorAvailability()
  // Of all that is looked at, a missing store alone becomes an error. An unknown macOS version or
  // a missing separator shows in its own line.
  return {
    generatedAt: new Date().toISOString(),
    macosVersion,
    runtimeVersion: process.version,
    syncedStore,
    separator: { binaryPresent, binaryPath, modelPresent, modelPath },
    workbenchHome: WORKBENCH_HOME,
    errors: syncedStore.present
      ? []
      : [
          `Mac synced Voice Memos store not found. Enable iCloud Voice Memos sync, or grant Full Disk Access so ${APP_DISPLAY_NAME} can read it.`,
        ],
  }
}

function storeLines({ present, path, recordCount, audioFileCount }: DoctorReport['syncedStore']) {
  if (!present) return ['Mac synced Voice Memos store: not found']
  // `??` replaces null but keeps 0, so an empty store reads `0 records` and an unreadable one `?
  // records`.
  const counts = `${recordCount ?? '?'} records, ${audioFileCount ?? '?'} local audio files`
  return [`Mac synced Voice Memos store: FOUND (${counts})`, `  ${path}`]
}

/**
 * The issues and their heading are left out when there are no errors, and the report then ends
 * with the separator's line.
 */
export function formatDoctorReport(report: DoctorReport) {
  const { separator, errors } = report
  const binary = separator.binaryPresent ? 'found' : 'missing'
  const model = separator.modelPresent ? 'downloaded' : 'not downloaded'
  return [
    `Pellucrane — doctor report (${report.generatedAt})`,
    '',
    `macOS version: ${report.macosVersion ?? 'unknown'}`,
    `Node.js version: ${report.runtimeVersion}`,
    `App home: ${report.workbenchHome}`,
    '',
    ...storeLines(report.syncedStore),
    '',
    `Vocal separator (lab tool, not in the pipeline): binary ${binary}, model ${model}`,
    ...(errors.length ? ['', 'Issues found:', ...errors.map((error) => `  ! ${error}`)] : []),
  ].join('\n')
}
