import { cpSync } from 'node:fs'
import { join } from 'node:path'
import type { Database } from 'better-sqlite3'
import { onTestFinished } from 'vitest'
import { openWorkbenchIndex } from '../src/database/open.ts'
import { makeTempFolder, removeFolder } from '../src/filesystem/tempFolder.ts'

export const indexIn = (folder: string) => openWorkbenchIndex(join(folder, 'index.sqlite'))

/**
 * Does some work on the index in a folder. Answers a copy of the folder for each statement of it: what a process killed
 * there would have left behind.
 */
export async function leftByKills(folder: string, work: (index: Database) => unknown) {
  const copies = makeTempFolder('pellucrane-killed-')
  onTestFinished(() => removeFolder(copies))
  const left: string[] = []
  const index = indexIn(folder)
  const watched = new Proxy(index, {
    get(target, name) {
      if (name === 'prepare') {
        const copy = join(copies, String(left.length))
        // The memory that processes share is not on the disk; the next one makes it anew.
        cpSync(folder, copy, { recursive: true, filter: (path) => !path.endsWith('-shm') })
        left.push(copy)
      }
      const value = Reflect.get(target, name, target)
      return typeof value === 'function' ? value.bind(target) : value
    },
  })
  try {
    await work(watched)
  } finally {
    index.close()
  }
  return left
}
