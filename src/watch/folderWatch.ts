import type { WatchOptions } from 'node:fs'

interface FolderWatch {
  on: (event: 'error', listener: (error: Error) => void) => unknown
  close: () => void
}

/** Tells of each change in a folder, with the file's name where the system knows it. */
export type WatchFolder = (
  folder: string,
  options: WatchOptions,
  onChange: (event: string, name: string | null) => void,
) => FolderWatch
