import type { ContainerPassRecord, SyncTrigger } from '../shared/containerSync.ts'
import { recordContainerError, recordContainerPass, recordSyncProgress } from './containerStatus.ts'
import { createContainerWatch } from './containerWatch.ts'
import type { ReportProgress } from './passProgress.ts'
import { runContainerIngest } from './syncRun.ts'

export interface SyncRunner {
  run(trigger: SyncTrigger, onProgress: ReportProgress): Promise<{ pass: ContainerPassRecord }>
  /** Ends the pass in hand. */
  stop?(): void
}

export const inProcessSyncRunner: SyncRunner = {
  async run(trigger, onProgress) {
    // Without the rest, which is as large as the library: whoever asked may log what they get.
    const { pass } = await runContainerIngest({ trigger, onProgress })
    return { pass }
  },
}

let runner = inProcessSyncRunner

/** Where passes run from now on. Null: in this process. */
export function setSyncRunner(next: SyncRunner | null) {
  runner = next ?? inProcessSyncRunner
}

let running: ReturnType<SyncRunner['run']> | null = null
let queued: SyncTrigger | null = null

// Nobody waits for a pass that wasn't asked for by somebody; how it went stands in the status.
const syncUnasked = (trigger: SyncTrigger) => void requestContainerSync(trigger).catch(() => {})

/** Off, so that a command ends when its work is done. */
let isWatchEnabled = false
const containerWatch = createContainerWatch(() => syncUnasked('container_change'))

async function runPass(trigger: SyncTrigger) {
  try {
    const done = await runner.run(trigger, recordSyncProgress)
    recordContainerPass(done.pass)
    if (isWatchEnabled) containerWatch.follow(done.pass.root)
    return done
  } catch (error) {
    recordContainerError(trigger, error)
    throw error
  } finally {
    recordSyncProgress(null)
    running = null
    const next = queued
    queued = null
    if (next) syncUnasked(next)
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
  isWatchEnabled = enabled
  if (!enabled) containerWatch.stop()
}
