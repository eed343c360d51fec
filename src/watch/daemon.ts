import { watch } from 'node:fs'
import { syncAppleNotes } from '../apple-notes/syncAppleNotes.ts'
import { withIndex as libraryIndex, type WithIndex } from '../database/withIndex.ts'
import { logger } from '../diagnostics/logger.ts'
import { newsFilter } from '../diagnostics/newsFilter.ts'
import { processPendingWithGrouping } from '../processing/processPending.ts'
import type { PassControl } from '../runtime/passControl.ts'
import { readSettings } from '../settings/settings.ts'
import { isAppleNotesSyncEnabled } from '../settings/switches.ts'
import type { SyncTrigger } from '../shared/containerSync.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { pollDeviceSync } from '../sync/deviceSync.ts'
import { requestContainerSync, setContainerWatchEnabled } from '../sync/syncCoordinator.ts'
import { incrementTelemetryCounter } from '../telemetry/counters.ts'
import { unloadLocalTitleModelIfIdle } from '../title/askTitleModel.ts'
import { createTitleModelIdleScheduler, TITLE_MODEL_IDLE_MS } from '../title/idleScheduler.ts'
import { SYNCED_STORE_RECORDINGS_DIR } from '../voice-memos/syncedStore.ts'
import { DaemonWork } from './daemonWork.ts'
import type { WatchFolder } from './folderWatch.ts'
import { createImportFolderWatch } from './importFolderWatch.ts'
import { createMemoFolderWatch } from './memoFolderWatch.ts'
import { createPasses } from './passes.ts'
import { createRequestWake } from './requestWake.ts'
import { runSyncSteps, type SyncStep } from './syncSteps.ts'

/** The quiet period after the last change. */
const DEBOUNCE_MS = 8000
/** How often everything is looked at anyway, whatever the watches told. */
const SAFETY_POLL_MS = 300_000
const REARM_BASE_MS = 2000

export interface WatcherHandle {
  /** Resolves once nothing runs. A quiet period counts as nothing. */
  whenIdle: () => Promise<void>
  /** Asks for a pass, after the quiet period. */
  wake: (reason: string) => void
  /** For good. What runs ends after the take in hand. */
  stop: () => void
}

/** The app gives none of these. They let a watcher run on other folders, at another pace or with other work. */
export interface WatcherOptions {
  recordingsDir?: string
  debounceMs?: number
  safetyPollMs?: number
  rearmBaseMs?: number
  titleModelIdleMs?: number
  onProcess?: (control: PassControl) => Promise<unknown>
  onDeviceSync?: () => Promise<unknown>
  onAppleNotesSync?: (trigger: SyncTrigger) => Promise<unknown>
  onContainerSync?: (trigger: SyncTrigger) => Promise<unknown>
  onTitleModelIdle?: () => Promise<void>
  /** Watches the folder of Voice Memos. */
  watchFn?: WatchFolder
  /** Stands in for the setting; null and blank text for none. */
  importFolderPath?: string | null
  skipDeviceSync?: boolean
  skipAppleNotesSync?: boolean
  skipContainerSync?: boolean
  skipImportFolderRefresh?: boolean
  skipInitialCatchUp?: boolean
}

/** Keeps the library processed while nobody asks: new recordings, and what other devices send or want. */
export function startWatcherDaemon(
  options: WatcherOptions = {},
  withIndex: WithIndex = libraryIndex,
): WatcherHandle {
  const {
    recordingsDir = SYNCED_STORE_RECORDINGS_DIR,
    debounceMs = DEBOUNCE_MS,
    safetyPollMs = SAFETY_POLL_MS,
    rearmBaseMs = REARM_BASE_MS,
    titleModelIdleMs = TITLE_MODEL_IDLE_MS,
    onProcess = (control) => processPendingWithGrouping(control, withIndex),
    onDeviceSync = pollDeviceSync,
    // Nobody wants Notes to open every few minutes.
    onAppleNotesSync = (trigger) => syncAppleNotes({ onlyWhileOpen: trigger === 'safety_poll' }),
    onContainerSync = requestContainerSync,
    onTitleModelIdle = unloadLocalTitleModelIfIdle,
    watchFn = watch,
  } = options
  const ownsContainerWatch = !options.skipContainerSync && !options.onContainerSync
  const work = new DaemonWork()

  const titleModel = createTitleModelIdleScheduler({
    idleMs: titleModelIdleMs,
    isBusy: () => passes.isRunning(),
    async onIdle() {
      try {
        await onTitleModelIdle()
        logger.info('watch.title_model_unloaded')
      } catch (error) {
        logger.error('watch.title_model_unload_failed', { message: errorMessage(error) })
      }
    },
  })
  const passes = createPasses({
    work,
    quietMs: debounceMs,
    onProcess,
    onProcessed: titleModel.noteActivity,
  })
  const memoFolder = createMemoFolderWatch({
    folder: recordingsDir,
    watchFn,
    firstRetryMs: rearmBaseMs,
    longestRetryMs: safetyPollMs,
    onChange: passes.schedule,
  })
  const importFolder = createImportFolderWatch({
    findFolder() {
      const { importFolderPath = readSettings().importFolderPath } = options
      return importFolderPath?.trim() || null
    },
    onChange: passes.schedule,
  })

  const syncSteps: readonly SyncStep[] = [
    {
      name: 'device_sync',
      isOn: () => !options.skipDeviceSync,
      sync: () => onDeviceSync(),
      isNews: newsFilter(),
      onDone: () => incrementTelemetryCounter('deviceSyncRuns'),
    },
    {
      name: 'apple_notes_sync',
      isOn: () => !options.skipAppleNotesSync && isAppleNotesSyncEnabled(),
      sync: onAppleNotesSync,
      isNews: newsFilter(),
    },
    {
      name: 'container_sync',
      isOn: () => !options.skipContainerSync && readSettings().syncContainerEnabled !== false,
      sync: onContainerSync,
      isNews: newsFilter(),
      // A take that another device asks for arrives there, and changes no file that is watched.
      onDone: createRequestWake(withIndex, passes.schedule),
    },
  ]

  async function catchUp() {
    await runSyncSteps(syncSteps, 'startup', work)
    await passes.run('startup')
  }

  async function lookAround() {
    memoFolder.arm('safety_poll')
    if (!options.skipImportFolderRefresh) importFolder.arm('safety_poll')
    await runSyncSteps(syncSteps, 'safety_poll', work)
    passes.schedule('safety_poll')
  }

  if (ownsContainerWatch) setContainerWatchEnabled(true)
  memoFolder.arm('startup')
  importFolder.arm('startup')
  const safetyPoll = setInterval(lookAround, safetyPollMs)
  if (!options.skipInitialCatchUp) catchUp()

  return {
    whenIdle: () => work.whenIdle(),
    wake: passes.schedule,
    stop() {
      work.stop()
      passes.stop()
      clearInterval(safetyPoll)
      titleModel.cancel()
      memoFolder.stop()
      importFolder.stop()
      if (ownsContainerWatch) setContainerWatchEnabled(false)
      logger.info('watch.stopped')
    },
  }
}
