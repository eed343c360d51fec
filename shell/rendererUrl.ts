import { logger } from '../src/diagnostics/logger.ts'
import type { DesktopApp } from './desktopApp.ts'

const PAGE_TIMEOUT_MS = 1000
const HEALTH_TIMEOUT_MS = 1500

const developmentPages = () =>
  [process.env.PELLUCRANE_DEV_UI_URL, 'http://localhost:5173', 'http://127.0.0.1:5173'].filter(
    (url): url is string => Boolean(url),
  )

const fetchWithin = (url: string, timeoutMs: number) => fetch(url, { signal: AbortSignal.timeout(timeoutMs) })

/** A development server passes the page's requests on to one fixed port, where another server may answer, or none. */
async function forwardsApi(url: string) {
  const health = await fetchWithin(`${url.replace(/\/$/, '')}/api/health`, HEALTH_TIMEOUT_MS)
  if (!health.ok) return false
  JSON.parse(await health.text())
  return true
}

async function isUsable(url: string) {
  try {
    return (await fetchWithin(url, PAGE_TIMEOUT_MS)).ok && (await forwardsApi(url))
  } catch {
    return false
  }
}

/** The page that was built with the app, or for a developer the one that's being worked on. */
export async function resolveRendererUrl({ host, isFreshProfile }: DesktopApp, origin: string) {
  const builtPage = `${origin}/`
  if (host.isPackaged || isFreshProfile) return builtPage
  for (const url of developmentPages()) {
    if (!(await isUsable(url))) continue
    logger.info('shell.renderer_dev_ui', { url })
    return url
  }
  logger.info('shell.renderer_built_ui', { url: builtPage })
  return builtPage
}
