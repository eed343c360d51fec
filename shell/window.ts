import { APP_DISPLAY_NAME } from '../src/app/product.ts'
import { logger } from '../src/diagnostics/logger.ts'
import { errorMessage } from '../src/shared/errorMessage.ts'
import { type DesktopApp, tellPage } from './desktopApp.ts'
import { installEditingKeys } from './editingKeys.ts'
import { placeOfLink } from './links.ts'
import { loadWithRetry } from './loadWithRetry.ts'
import { installAppMenu } from './menu.ts'
import { resolveRendererUrl } from './rendererUrl.ts'

/** The page's own ground, so that the window doesn't flash white before it's there. */
const GROUND = '#1c1c1e'

/** macOS would hide the app at the first, and the page decides what either does. */
const PAGE_KEYS = [
  { key: 'h', shift: false, event: 'toggle-help' },
  { key: 's', shift: true, event: 'start-over' },
]

/** Resolves once the page is there, or doesn't come: the user may then load it again. */
export async function createWindow(app: DesktopApp) {
  if (!app.server) throw new Error('API server not started')
  const { host } = app
  const origin = `http://127.0.0.1:${app.server.port}`
  const window = host.openWindow({
    title: app.isFreshProfile ? `${APP_DISPLAY_NAME} (new-user test)` : APP_DISPLAY_NAME,
    width: 1280,
    height: 840,
    minWidth: 800,
    minHeight: 560,
    backgroundColor: GROUND,
    mayNavigate(url) {
      const place = placeOfLink(url, origin)
      if (place === 'outside') host.openOutside(url)
      return place === 'window'
    },
  })
  app.window = window
  window.onClosed(() => {
    if (app.window === window) app.window = null
  })
  installEditingKeys(window)
  for (const { event, ...key } of PAGE_KEYS) {
    window.onKey({ ...key, command: true, control: false, option: false, withheld: true }, () =>
      tellPage(app, event),
    )
  }
  // Start over loads the page anew, and setup has a menu bar of its own.
  window.onLoaded(() => installAppMenu(app))

  const url = await resolveRendererUrl(app, origin)
  const isLoaded = await loadWithRetry(() => window.load(url), {
    gone: () => window.isGone,
    onFailure: (attempt, error) =>
      logger.error('shell.renderer_load_failed', { attempt, message: errorMessage(error) }),
  })
  if (isLoaded) logger.info('shell.renderer_loaded')
}
