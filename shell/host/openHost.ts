import type { ShellHost } from './shellHost.ts'

/** Each is loaded only where it can answer: in plain Node, Electron's packages would start a download. */
export const openHost = async (): Promise<ShellHost> =>
  'electron' in process.versions
    ? (await import('./electronHost.ts')).electronHost()
    : (await import('./chromiumHost.ts')).chromiumHost()
