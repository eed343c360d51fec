import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { makeTempFolder, removeFolder } from '../src/filesystem/tempFolder.ts'

/**
 * Does some work. Answers a copy of the folder for each change that it made to files: what a process killed there would
 * have left behind.
 */
export async function leftAtChanges(folder: string, work: () => Promise<unknown>) {
  const copies = makeTempFolder('pellucrane-killed-')
  onTestFinished(() => removeFolder(copies))
  const left: string[] = []
  const apply = (change: (...args: never[]) => unknown, self: unknown, args: unknown[]) => {
    const copy = join(copies, String(left.length))
    left.push(copy)
    // The memory that processes share is not on the disk; the next one makes it anew.
    fs.cpSync(folder, copy, { recursive: true, filter: (path) => !path.endsWith('-shm') })
    return Reflect.apply(change, self, args)
  }
  const { writeFileSync, renameSync, rmSync } = fs
  const { rm } = fs.promises
  const put = (changes: object, promised: object) => {
    Object.assign(fs, changes)
    Object.assign(fs.promises, promised)
    syncBuiltinESMExports()
  }
  put(
    {
      writeFileSync: new Proxy(writeFileSync, { apply }),
      renameSync: new Proxy(renameSync, { apply }),
      rmSync: new Proxy(rmSync, { apply }),
    },
    { rm: new Proxy(rm, { apply }) },
  )
  try {
    await work()
  } finally {
    put({ writeFileSync, renameSync, rmSync }, { rm })
  }
  return left
}
