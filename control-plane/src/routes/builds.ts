import { isRecord } from '../../../src/shared/isRecord.ts'
import { requireKey } from '../credentials.ts'
import { storeOf } from '../plane.ts'
import type { Route } from '../route.ts'
import { findJsonObject, presignGetUrl } from '../spaces.ts'

/** Each product has a list of its own, so that no page shows the other's. */
const prefixOf = (app: string | null) => (app === 'pro' ? 'builds-pro/' : 'builds/')

/** What testers may install, newest first, each with an address from which it can be fetched for some minutes. */
export const buildRoutes: readonly Route[] = [
  {
    method: 'GET',
    path: '/v1/builds',
    async handle(call) {
      requireKey(call, 'CONTROL_PLANE_BUILDS_KEY')
      const store = storeOf(call.plane)
      const prefix = prefixOf(call.query.get('app'))
      const manifest = await findJsonObject(store, `${prefix}index.json`)
      const listed = isRecord(manifest) && Array.isArray(manifest.builds) ? manifest.builds : []
      const builds = listed.flatMap((build: unknown) => {
        if (!isRecord(build) || typeof build.key !== 'string' || !build.key.startsWith(prefix)) return []
        return presignGetUrl(store, build.key).then((downloadUrl) => ({ ...build, downloadUrl }))
      })
      return { status: 200, body: { builds: await Promise.all(builds) } }
    },
  },
]
