import { logger } from '../diagnostics/logger.ts'
import { exitAfterGoodbye, openParentChannel } from '../runtime/parentChannel.ts'
import { inProcessTitleBackend } from './inProcessTitleBackend.ts'
import {
  sentError,
  type TitleWorkerMessage,
  type TitleWorkerOrder,
  type TitleWorkerQuestion,
} from './titleWorkerProtocol.ts'

// The title process: it holds the title model, so that the app itself never stands still while that loads.

const { send, listen } = openParentChannel<TitleWorkerMessage, TitleWorkerOrder | null>()
const running = new Map<number, AbortController>()

async function answer({ type, id, request }: TitleWorkerQuestion) {
  const control = new AbortController()
  running.set(id, control)
  try {
    const result = await inProcessTitleBackend[type](request, control.signal)
    send({ type, id, result })
  } catch (error) {
    send({ type: 'error', id, error: sentError(error) })
  } finally {
    running.delete(id)
  }
}

async function end() {
  await inProcessTitleBackend.unload().catch(() => {})
  send({ type: 'unloaded' })
  exitAfterGoodbye(0)
}

listen((order) => {
  if (order?.type === 'abort') running.get(order.id)?.abort()
  else if (order?.type === 'unload') end()
  else if (order?.type === 'title' || order?.type === 'ask') answer(order)
})

// Ctrl-C and a shutdown reach this process as well as the app, which may still wait for an answer. It ends when the app does.
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => {})

logger.info('title.worker_started', { pid: process.pid, parentPid: process.ppid })
