import type { HelperProcess } from '../runtime/forkHelper.ts'
import type { SyncRunner } from './syncCoordinator.ts'
import { isSyncWorkerMessage, type SyncWorkerOrder } from './syncWorkerProtocol.ts'

/**
 * Runs each pass in a new process. Reading a file that iCloud has yet to deliver holds a process up for as long as that takes,
 * which must never be the one with the window, nor the one of the next pass.
 */
export function createUtilityProcessSyncRunner({ fork }: { fork: () => HelperProcess }): SyncRunner {
  let current: HelperProcess | null = null
  return {
    async run(trigger, onProgress) {
      const child = fork()
      current = child
      try {
        return await new Promise((resolve, reject) => {
          child.on('message', (message) => {
            if (!isSyncWorkerMessage(message)) return
            if (message.type === 'progress') {
              // One that comes late would look like a pass that never ends.
              if (current === child) onProgress(message.progress)
            } else if (message.type === 'done') resolve({ pass: message.pass })
            else reject(new Error(message.message))
          })
          child.on('exit', (code) =>
            reject(new Error(`Sync process exited (code ${code}) before reporting a result`)),
          )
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
