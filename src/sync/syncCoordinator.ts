import { resolveContainer } from '../container/place.ts'
import { logger } from '../diagnostics/logger.ts'
import { readSettings } from '../settings/settings.ts'
import { recordContainerError, recordContainerPass } from './containerStatus.ts'

/** Why a pass over the folder shared with the phone runs. */
export type SyncTrigger = 'startup' | 'safety_poll' | 'settings' | 'manual'

export interface ContainerPassRecord {
  at: string
  trigger: SyncTrigger
  /** Null when there was no container. */
  root: null
}

const NOT_YET = "Pellucrane can't exchange recordings with the phone yet."

function containerRoot() {
  const { syncContainerEnabled, syncContainerPath } = readSettings()
  return syncContainerEnabled === false ? null : resolveContainer(syncContainerPath).root
}

export interface SyncRunner {
  run(trigger: SyncTrigger): Promise<{ pass: ContainerPassRecord }>
  /** Ends the pass in hand. */
  stop?(): void
}

export const inProcessSyncRunner: SyncRunner = {
  async run(trigger) {
    if (containerRoot() !== null) throw new Error(NOT_YET)
    return { pass: { at: new Date().toISOString(), trigger, root: null } }
  },
}

let runner = inProcessSyncRunner

/** Where passes run from now on. Null: in this process. */
export function setSyncRunner(next: SyncRunner | null) {
  runner = next ?? inProcessSyncRunner
}

let running: ReturnType<SyncRunner['run']> | null = null
let queued: SyncTrigger | null = null

async function runPass(trigger: SyncTrigger) {
  try {
    const done = await runner.run(trigger)
    recordContainerPass(done.pass)
    return done
  } catch (error) {
    recordContainerError(trigger, error)
    throw error
  } finally {
    running = null
    const next = queued
    queued = null
    // Nobody waits for it; how it went stands in the status.
    if (next) requestContainerSync(next).catch(() => {})
  }
}

/**
 * Two passes never run at once. Who asks during one learns how that one went, and another follows it, for whatever arrived
 * in the meantime.
 */
export function requestContainerSync(trigger: SyncTrigger) {
  if (running) queued = trigger
  else running = runPass(trigger)
  return running
}

export const isContainerSyncRunning = () => running !== null

/** Resolves when no pass runs and none waits to. */
export async function awaitContainerSyncIdle() {
  while (running) await running.catch(() => {})
}

/** Whether what other devices write into the container starts a pass. */
export function setContainerWatchEnabled(enabled: boolean) {
  const root = enabled ? containerRoot() : null
  if (root !== null) logger.warn('sync.container_watch_failed', { root, message: NOT_YET })
}
