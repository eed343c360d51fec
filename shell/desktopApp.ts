import type { RunningApiServer } from '../src/api/server.ts'
import type { SyncRunner } from '../src/sync/syncCoordinator.ts'
import type { WatcherHandle } from '../src/watch/daemon.ts'
import type { ShellHost, ShellWindow } from './host/shellHost.ts'
import type { AppUpdater } from './updater.ts'

/** What the parts of the main process share. Each reads it when it needs it: a window may be closed and made again. */
export interface DesktopApp {
  readonly host: ShellHost
  /** A trial launch as somebody who has never used the app. */
  readonly isFreshProfile: boolean
  window: ShellWindow | null
  server: RunningApiServer | null
  /** None while setup runs, and where launchd runs one. */
  watcher: WatcherHandle | null
  updater: AppUpdater | null
  syncRunner: SyncRunner | null
  iCloudRetry: NodeJS.Timeout | undefined
  menuShown: 'full' | 'setup' | null
  isQuitting: boolean
}

export const createDesktopApp = (host: ShellHost): DesktopApp => ({
  host,
  isFreshProfile: process.env.PELLUCRANE_FRESH_PROFILE === '1',
  window: null,
  server: null,
  watcher: null,
  updater: null,
  syncRunner: null,
  iCloudRetry: undefined,
  menuShown: null,
  isQuitting: false,
})

/** Nothing else reaches the page from here. Without a window, or while it loads, nobody hears it. */
export function tellPage({ window }: DesktopApp, event: string) {
  window?.run(`window.dispatchEvent(new Event('pellucrane:${event}'))`).catch(() => {})
}
