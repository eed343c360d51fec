import type { ShellHost } from './shellHost.ts'

export const openHost = async (): Promise<ShellHost> => (await import('./chromiumHost.ts')).chromiumHost()
