import type { HelperProcess } from '../runtime/forkHelper.ts'
import { startTimer } from '../runtime/startTimer.ts'
import type { SyncRunner } from './syncCoordinator.ts'
import { isSyncWorkerMessage, type SyncWorkerOrder } from './syncWorkerProtocol.ts'

/** Over a slow line a long recording takes that long, and the process can't say a word meanwhile. */
const SILENT_MINUTES = 30
const HELD_UP = `A file did not arrive within ${SILENT_MINUTES} minutes, so this pass was ended. The next one tries again.`

/** Calls back once nothing was heard for too long, however long the whole takes. */
function listenForSilence(onSilence: () => void) {
  const listen = () => startTimer(SILENT_MINUTES * 60_000, onSilence)
  let stop = listen()
  return {
    hear() {
      stop()
      stop = listen()
    },
    stop: () => stop(),
  }
}

/**
 * Runs each pass in a new process. Reading a file that iCloud has yet to deliver holds a process up for as long as that takes,
 * which must never be the one with the window, nor the one of the next pass. One that iCloud never delivers costs that pass.
 */
export function createUtilityProcessSyncRunner({ fork }: { fork: () => HelperProcess }): SyncRunner {
  let current: HelperProcess | null = null
  return {
    async run(trigger, onProgress) {
      const child = fork()
      current = child
      try {
        return await new Promise((resolve, reject) => {
          const silence = listenForSilence(() => {
            reject(new Error(HELD_UP))
            child.kill()
          })
          child.on('message', (message) => {
            if (!isSyncWorkerMessage(message)) return
            silence.hear()
            if (message.type === 'progress') {
              // Progress that comes after its pass has ended would look like a pass that never ends.
              if (current === child) onProgress(message.progress)
            } else if (message.type === 'done') resolve({ pass: message.pass })
            else reject(new Error(message.message))
          })
          child.on('exit', (code) => {
            silence.stop()
            reject(new Error(`Sync process exited (code ${code}) before reporting a result`))
          })
          child.postMessage({ type: 'run', trigger } satisfies SyncWorkerOrder)
        })
      } finally {
        if (current === child) current = null
      }
    },
    stop() {
      current?.kill()
      current = null
    },
  }
}
