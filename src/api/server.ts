import { createServer } from 'node:http'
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
import { joinTakeFamilies } from './joinTakeFamilies.ts'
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
  port: number
  startup: StartupVerdict
  /** Leaves a take that is being recorded to the next start, which saves it. */
  close: () => Promise<void>
}

const defaultPort = () => Number(process.env.WORKBENCH_API_PORT || currentProduct().apiPort)

function newServerState({ takesDir, buildSource, ...hooks }: Omit<ApiServerOptions, 'routes'>) {
  const startup = checkStartup()
  const newSource =
    buildSource ?? (() => buildCompositeSource(takesDir === undefined ? {} : { takesDir }).source)
  let source = newSource()
  const state: ServerState = {
    startup,
    // Only a library that this build may use gets its stamp.
    firstUseComplete: startup.kind === 'ok' ? ensureFirstUseStamped() : isFirstUseComplete(),
    get source() {
      return source
    },
    refreshSource: () => {
      source = newSource()
    },
    takes: new TakeRecorder(takesDir ?? WORKBENCH_TAKES_DIR, encodeToAacM4a),
    hooks,
    openIndex: () => {
      if (state.startup.kind === 'newer-profile') {
        throw new Error(
          'This library was made by a newer Pellucrane, so this one changes nothing in it. Get the latest version to open it.',
        )
      }
      return openWorkbenchIndex(WORKBENCH_INDEX_DB_PATH)
    },
    withIndex: (work) => {
      const index = state.openIndex()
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

/** Saves what was being recorded when the app last stopped. */
async function recoverTakes(state: ServerState) {
  // The version that left them there finishes them.
  if (state.startup.kind === 'newer-profile') return
  try {
    await state.takes.recover()
    await joinTakeFamilies(state)
    state.refreshSource()
  } catch (error) {
    logger.warn('take.recover_failed', { message: errorMessage(error) })
  }
}

/**
 * Serves the window and all it asks for, to this machine alone. Rejects when the port can't be had; another call may
 * then try another one.
 */
export async function startApiServer(
  port = defaultPort(),
  { routes = ROUTES, ...options }: ApiServerOptions = {},
): Promise<RunningApiServer> {
  const state = newServerState(options)
  // Without a Host header Node would answer by itself, before the guard.
  const server = createServer({ requireHostHeader: false }, requestHandler(state, routes))
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, '127.0.0.1', () => {
      server.off('error', reject)
      resolve()
    })
  })
  const bound = (server.address() as AddressInfo).port
  console.log(`PelluCrane API listening on http://127.0.0.1:${bound}`)
  recoverTakes(state)
  return {
    port: bound,
    startup: state.startup,
    close: () =>
      new Promise((resolve) => {
        state.takes.closeAll()
        server.close(() => resolve())
        // A player that was paused holds its connection for as long as the window is open.
        server.closeAllConnections()
      }),
  }
}
