import { existsSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { repoRoot } from '../filesystem/repoRoot.ts'
import { isMac } from '../runtime/hostPlatform.ts'
import { errorMessage } from '../shared/errorMessage.ts'

const ICLOUD_CONTAINER_ID = 'iCloud.com.pellucrane'
const LOOKUP_MS = 5000

export type ICloudLookupResult =
  | { status: 'available'; path: string }
  | {
      status: 'unavailable'
      /** `not-granted`: there is an account, but this process isn't the signed app. */
      reason: 'not-macos' | 'module-missing' | 'error' | 'timeout' | 'not-granted' | 'signed-out'
      detail?: string
    }

/** macOS makes the container when it's first asked for it. */
export interface ICloudModule {
  containerPath(identifier: string): Promise<string | null | undefined>
  iCloudSignedIn(): boolean
}

/** The packaged app's own, or that of the development build. Null when there is none. */
function loadICloudNativeModule(): ICloudModule | null {
  const { resourcesPath } = process as { resourcesPath?: string }
  const candidates = [
    ...(resourcesPath ? [join(resourcesPath, 'native', 'icloud.node')] : []),
    join(repoRoot(import.meta.url), 'tools', 'icloud', 'build', 'Release', 'icloud.node'),
  ]
  const path = candidates.find((candidate) => existsSync(candidate))
  return path === undefined ? null : createRequire(import.meta.url)(path)
}

const unavailable = (reason: Extract<ICloudLookupResult, { reason: string }>['reason']) =>
  ({ status: 'unavailable', reason }) as const

/** Asks macOS where the folder shared with the phone lies. Every failure is an answer, since the app starts all the same. */
export async function lookupICloudContainer({
  timeoutMs = LOOKUP_MS,
  loadModule = loadICloudNativeModule,
} = {}): Promise<ICloudLookupResult> {
  if (!isMac()) return unavailable('not-macos')
  let timer: NodeJS.Timeout | undefined
  try {
    const iCloud = loadModule()
    if (!iCloud) return unavailable('module-missing')
    const tooLate = new Promise<'late'>((resolve) => {
      timer = setTimeout(resolve, timeoutMs, 'late')
    })
    const answer = await Promise.race([
      iCloud.containerPath(ICLOUD_CONTAINER_ID).then((path) => ({ path })),
      tooLate,
    ])
    if (answer === 'late') return unavailable('timeout')
    if (answer.path) return { status: 'available', path: answer.path }
    return unavailable(iCloud.iCloudSignedIn() ? 'not-granted' : 'signed-out')
  } catch (error) {
    return { ...unavailable('error'), detail: errorMessage(error) }
  } finally {
    clearTimeout(timer)
  }
}
