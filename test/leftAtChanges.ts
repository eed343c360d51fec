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
  const watched = <Changes extends object>(changes: Changes) =>
    Object.fromEntries(Object.entries(changes).map(([name, change]) => [name, new Proxy(change, { apply })]))
  const { writeFileSync, renameSync, rmSync } = fs
  const { rm, rename, link, copyFile } = fs.promises
  const changes = { writeFileSync, renameSync, rmSync }
  const promised = { rm, rename, link, copyFile }
  const put = (own: object, ownPromised: object) => {
    Object.assign(fs, own)
    Object.assign(fs.promises, ownPromised)
    syncBuiltinESMExports()
  }
  put(watched(changes), watched(promised))
  try {
    await work()
  } finally {
    put(changes, promised)
  }
  return left
}
