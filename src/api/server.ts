import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { currentProduct } from '../app/product.ts'
import { finishImports } from '../apple-notes/lyricsImport.ts'
import { encodeToAacM4a } from '../audio/encodeAac.ts'
import { NewerLibraryError } from '../database/open.ts'
import { protectUserWrittenTranscripts } from '../database/userTranscripts.ts'
import { withIndex } from '../database/withIndex.ts'
import { logger } from '../diagnostics/logger.ts'
import { WORKBENCH_TAKES_DIR } from '../filesystem/paths.ts'
import { startRemoteHelpWatch } from '../help/publishedHelp.ts'
import { buildCompositeSource } from '../library/buildSource.ts'
import { Library, type LibrarySource } from '../library/library.ts'
import { ensureLibraryHorizon } from '../processing/libraryHorizon.ts'
import { ensureFirstUseStamped, isFirstUseComplete } from '../profile/firstUse.ts'
import { finishRestore } from '../profile/replaceProfile.ts'
import { checkStartup } from '../profile/startupVerdict.ts'
import { revealInFinder } from '../runtime/revealInFinder.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import type { StartupVerdict } from '../shared/startup.ts'
import { TakeRecorder } from '../takes/recorder.ts'
import { flushTelemetryIfNeeded, startTelemetryScheduler } from '../telemetry/dailyReport.ts'
import { startFunnelWatch } from '../telemetry/funnelWatch.ts'
import { followChanges } from './changesUnderWay.ts'
import { requestHandler } from './dispatch.ts'
import type { ApiHostHooks } from './hostHooks.ts'
import { IndexQueue } from './indexQueue.ts'
import type { Route } from './route.ts'
import { ROUTES } from './routeTable.ts'
import { recoverTakes } from './savedTakes.ts'
import type { EditedWordPaths, ServerState } from './serverState.ts'

/** A long take takes its time. */
const RESTORE_PAUSE_TIMEOUT_MS = 90_000

export interface ApiServerOptions extends ApiHostHooks, EditedWordPaths {
  takesDir?: string
  /** Answers the library as it is now; asked again whenever it may have changed. */
  buildSource?: () => LibrarySource
  restorePauseTimeoutMs?: number
  routes?: readonly Route[]
}

export interface RunningApiServer {
  readonly port: number
  /** As it stands now: a Start over takes it anew. */
  readonly startup: StartupVerdict
  /** What puts another profile in the place of this one just now. */
  readonly replacedBy: ServerState['replacedBy']
  /** Waits until every change that was sent has its answer, but no longer than that. */
  changesSettled: (timeoutMs: number) => Promise<void>
  /** Sends what is due of the usage report, if the user agreed to that. Never rejects. */
  reportUsage: () => Promise<void>
  /** Leaves a take that is being recorded to the next start, which saves it. */
  close: () => Promise<void>
}

const defaultPort = () => Number(process.env.WORKBENCH_API_PORT || currentProduct().apiPort)

function newServerState({
  takesDir,
  buildSource,
  restorePauseTimeoutMs = RESTORE_PAUSE_TIMEOUT_MS,
  helpWordsPath,
  setupWordsPath,
  setupDraftsDir,
  ...hooks
}: Omit<ApiServerOptions, 'routes'>) {
  finishRestore()
  const startup = checkStartup()
  const state: ServerState = {
    startup,
    // Only a library that this build may use gets its stamp.
    firstUseComplete: startup.kind === 'ok' ? ensureFirstUseStamped() : isFirstUseComplete(),
    startOvers: 0,
    replacedBy: null,
    changesInHand: new Map(),
    indexQueue: new IndexQueue(),
    wordsEdits: new Map(),
    opsBeforeTitles: new Map(),
    placed: new Set(),
    restorePauseTimeoutMs,
    editedWords: { helpWordsPath, setupWordsPath, setupDraftsDir },
    library: new Library(
      buildSource ?? (() => buildCompositeSource(takesDir === undefined ? {} : { takesDir })),
      (work) => state.withIndex(work),
    ),
    takes: new TakeRecorder(takesDir ?? WORKBENCH_TAKES_DIR, encodeToAacM4a),
    hooks: { revealFile: revealInFinder, ...hooks },
    withIndex: (work) => {
      // The profile's stamp may know of a newer version where the index itself doesn't tell.
      if (state.startup.kind === 'newer-profile') throw new NewerLibraryError()
      // The window goes on asking. Each opening would begin the upgrade again, with a copy of the whole library first.
      if (state.startup.kind === 'migration-failed') {
        throw new Error('This library couldn’t be updated, and is left alone until the next start.')
      }
      return withIndex(work)
    },
  }
  return state
}

/** What must be right before anyone can ask for anything, and before the first pass over the library. */
function prepareWork({ startup, firstUseComplete, takes, withIndex }: ServerState) {
  if (startup.kind !== 'ok') return
  try {
    if (firstUseComplete) ensureLibraryHorizon()
    withIndex(protectUserWrittenTranscripts)
    withIndex((index) => finishImports(index, takes.folder))
  } catch (error) {
    logger.warn('server.prepare_failed', { message: errorMessage(error) })
  }
}

/** After Node's own five seconds, a connection would often end just as a busy machine sends the next request on it. */
const KEEP_ALIVE_MS = 10 * 60_000

/**
 * Serves the window and all it asks for, to this machine alone. Rejects when the port can't be had; another call may
 * then try another one.
 */
export async function startApiServer(
  port = defaultPort(),
  { routes = ROUTES, ...options }: ApiServerOptions = {},
): Promise<RunningApiServer> {
  const state = newServerState(options)
  prepareWork(state)
  // Without a Host header Node would answer by itself, before the guard.
  const server = createServer(
    { requireHostHeader: false, keepAliveTimeout: KEEP_ALIVE_MS },
    requestHandler(state, routes),
  )
  const changesSettled = followChanges(server)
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
  const stopAsking = [startRemoteHelpWatch(), startFunnelWatch(state), startTelemetryScheduler(state)]
  return {
    port: bound,
    get startup() {
      return state.startup
    },
    get replacedBy() {
      return state.replacedBy
    },
    changesSettled: (timeoutMs) => {
      state.indexQueue.close()
      return changesSettled(timeoutMs)
    },
    reportUsage: () => flushTelemetryIfNeeded(state),
    close: () =>
      new Promise((resolve) => {
        for (const stop of stopAsking) stop()
        state.takes.closeAll()
        server.close(() => resolve())
        // A player that was paused holds its connection for as long as the window is open.
        server.closeAllConnections()
      }),
  }
}
