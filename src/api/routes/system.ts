/*
 * Answers what a page needs to know about the app itself: how the start went, whether the synced
 * recordings can be read, and which edition this is. The handlers keep no state of their own and
 * put each reply together from the server's state and small look-ups. Asking for the startup state
 * also sets off the rescue of a take whose window may be gone.
 */
import { readBuildInfo, readPackageVersion } from '../../app/buildInfo.ts'
import { resolveEdition } from '../../app/edition.ts'
import { showTestMode } from '../../app/gates.ts'
import { APP_DISPLAY_NAME } from '../../app/product.ts'
import type { EditionResponse } from '../../shared/edition.ts'
import type { StartupResponse } from '../../shared/startup.ts'
import { syncedStoreExists, touchSyncedStore } from '../../voice-memos/syncedStore.ts'
import { sendJson } from '../replies.ts'
import type { Route } from '../route.ts'
import { saveTakeIfLost } from '../savedTakes.ts'

export const systemRoutes: Route[] = [
  {
    method: 'GET',
    path: '/api/startup',
    // The rescue isn't awaited, so a take that needs saving doesn't hold the page up.
    handle: ({ server, response }) => {
      // Every page asks this first.
      void saveTakeIfLost(server)
      const body: StartupResponse = {
        ...server.startup,
        appVersion: readPackageVersion(),
        firstUseComplete: server.firstUseComplete,
        showTest: showTestMode(),
        commit: readBuildInfo().commit,
      }
      sendJson(response, 200, body)
    },
  },
  {
    method: 'GET',
    path: '/api/health',
    handle: async ({ server, response }) => {
      const syncedStore = syncedStoreExists()
      // Without a synced store there is nothing to inspect, and the reply falls back to not ok, 0
      // records and no notes.
      const found = syncedStore ? await server.library.source.inspect() : null
      sendJson(response, 200, {
        ok: found?.ok ?? false,
        syncedStore,
        recordCount: found?.voiceMemoRecordCount ?? 0,
        notes: found?.notes ?? [],
      })
    },
  },
  {
    method: 'POST',
    path: '/api/library/request-access',
    // Touching the store is the whole request, and its outcome goes back as it is.
    handle: ({ response }) => sendJson(response, 200, touchSyncedStore()),
  },
  {
    method: 'GET',
    path: '/api/edition',
    handle: ({ response }) => {
      const body: EditionResponse = { edition: resolveEdition(), appName: APP_DISPLAY_NAME }
      sendJson(response, 200, body)
    },
  },
]
