import { resolveEdition } from '../src/app/edition.ts'
import { APP_DISPLAY_NAME } from '../src/app/product.ts'
import { isFirstUseComplete } from '../src/profile/firstUse.ts'
import { isMac } from '../src/runtime/hostPlatform.ts'
import { type DesktopApp, tellPage } from './desktopApp.ts'
import type { MenuBar, MenuItem } from './host/shellHost.ts'

interface MenuActions {
  name: string
  /** Tells the page which item was chosen: it does the rest. */
  raise: (id: string) => void
  quit: () => void
  hasTuner?: boolean
}

/** The same items in the same order as in the menu behind the window's logo; Undo has its key alone. */
export function appMenuTemplate({ name, raise, quit, hasTuner = false }: MenuActions): MenuBar {
  const item = (id: string, label: string, shortcut?: string): MenuItem => ({
    kind: 'action',
    id,
    label,
    ...(shortcut && { shortcut }),
    choose: () => raise(id),
  })
  return {
    title: name,
    items: [
      item('about', 'About'),
      item('new-recording', 'New Recording', 'Command+R'),
      ...(hasTuner ? [item('tuner', 'Tuner')] : []),
      item('settings', 'Settings'),
      item('contact-support', 'Contact Support…'),
      { kind: 'separator' },
      { kind: 'action', id: 'exit', label: 'Exit', shortcut: 'Command+Q', choose: quit },
    ],
  }
}

/** During setup the page has no menu either. */
export const setupMenuTemplate = (name: string): MenuBar => ({
  title: name,
  items: [{ kind: 'quit', label: `Quit ${name}` }],
})

/** Puts up the menu bar that fits how far the user is with setup. */
export function installAppMenu(app: DesktopApp) {
  if (!isMac()) return
  const wanted = isFirstUseComplete() ? 'full' : 'setup'
  if (wanted === app.menuShown) return
  app.menuShown = wanted
  app.host.showMenuBar(
    wanted === 'setup'
      ? setupMenuTemplate(APP_DISPLAY_NAME)
      : appMenuTemplate({
          name: APP_DISPLAY_NAME,
          raise: (id) => tellPage(app, id),
          quit: () => app.host.requestQuit(),
          hasTuner: resolveEdition() !== 'work',
        }),
  )
}
