import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { currentProduct } from '../app/product.ts'
import { encodeToAacM4a } from '../audio/encodeAac.ts'
import { openWorkbenchIndex } from '../database/open.ts'
import { logger } from '../diagnostics/logger.ts'
import { WORKBENCH_INDEX_DB_PATH, WORKBENCH_TAKES_DIR } from '../filesystem/paths.ts'
import { ensureFirstUseStamped, isFirstUseComplete } from '../profile/firstUse.ts'
import { checkStartup } from '../profile/startupVerdict.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import type { StartupVerdict } from '../shared/startup.ts'
import { TakeRecorder } from '../takes/recorder.ts'
import { buildCompositeSource } from '../voice-memos/buildSource.ts'
import type { CompositeSource } from '../voice-memos/compositeSource.ts'
import { requestHandler } from './dispatch.ts'
import { findRecording } from './findRecording.ts'
import type { ApiHostHooks } from './hostHooks.ts'
import type { Route } from './route.ts'
import { ROUTES } from './routeTable.ts'
import type { ServerState } from './serverState.ts'

export interface ApiServerOptions extends ApiHostHooks {
  takesDir?: string
  /** Answers the library as it is now; asked again whenever it may have changed. */
  buildSource?: () => CompositeSource
  routes?: readonly Route[]
}

export interface RunningApiServer {
  server: Server
  port: number
  startup: StartupVerdict
}

const defaultPort = () => Number(process.env.WORKBENCH_API_PORT || currentProduct().apiPort)

function openIndex(startup: StartupVerdict) {
  if (startup.kind === 'newer-profile') {
    throw new Error('This library was made by a newer version of the app, so this one leaves it as it is.')
  }
  return openWorkbenchIndex(WORKBENCH_INDEX_DB_PATH)
}

function newServerState(options: ApiServerOptions): ServerState {
  const startup = checkStartup()
  const firstUseComplete = startup.kind === 'ok' ? ensureFirstUseStamped() : isFirstUseComplete()
  const { takesDir } = options
  const buildSource =
    options.buildSource ?? (() => buildCompositeSource(takesDir === undefined ? {} : { takesDir }).source)
  let source = buildSource()
  const state: ServerState = {
    startup,
    firstUseComplete,
    get source() {
      return source
    },
    refreshSource() {
      source = buildSource()
    },
    takes: new TakeRecorder(takesDir ?? WORKBENCH_TAKES_DIR, encodeToAacM4a),
    hooks: options,
    withIndex: (work) => {
      const index = openIndex(state.startup)
      try {
        return work(index)
      } finally {
        index.close()
      }
    },
    findRecording: (id) => findRecording(source, id),
  }
  return state
}

/**
 * Serves the window and all it asks for, to this machine alone. Rejects when the port can't be had; another call may
 * then try another one.
 */
export async function startApiServer(
  port = defaultPort(),
  options: ApiServerOptions = {},
): Promise<RunningApiServer> {
  const state = newServerState(options)
  // Without a Host header Node would answer by itself, before the guard.
  const server = createServer({ requireHostHeader: false }, requestHandler(state, options.routes ?? ROUTES))
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, '127.0.0.1', () => {
      server.off('error', reject)
      resolve()
    })
  })
  const bound = (server.address() as AddressInfo).port
  console.log(`PelluCrane API listening on http://127.0.0.1:${bound}`)
  server.once('close', () => state.takes.closeAll())
  state.takes.recover().then(
    () => state.refreshSource(),
    (error) => logger.warn('take.recover_failed', { message: errorMessage(error) }),
  )
  return { server, port: bound, startup: state.startup }
}
