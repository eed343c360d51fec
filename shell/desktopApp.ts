import type { RunningApiServer } from '../src/api/server.ts'
import type { SyncRunner } from '../src/sync/syncCoordinator.ts'
import type { WatchingApp } from '../src/watch/appWatcher.ts'
import type { ShellHost, ShellWindow } from './host/shellHost.ts'
import type { AppUpdater } from './updater.ts'

/** What the parts of the main process share. Each reads it when it needs it: a window may be closed and made again. */
export interface DesktopApp extends WatchingApp {
  readonly host: ShellHost
  window: ShellWindow | null
  server: RunningApiServer | null
  updater: AppUpdater | null
  syncRunner: SyncRunner | null
  iCloudRetry: NodeJS.Timeout | undefined
  menuShown: 'full' | 'setup' | null
  /** Whoever started the app reads in it whether it could start. */
  exitCode: number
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
  exitCode: 0,
  isQuitting: false,
})

/** Nothing else reaches the page from here. Without a window, or while it loads, nobody hears it. */
export function tellPage({ window }: DesktopApp, event: string) {
  window?.run(`window.dispatchEvent(new Event('pellucrane:${event}'))`).catch(() => {})
}
