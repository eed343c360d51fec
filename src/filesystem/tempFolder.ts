import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { readdir, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

const made = new Set<string>()

// Work that's cut off by the end of the process can't clear up any more, and a long recording's sound is large.
process.on('exit', () => {
  for (const folder of made) discardFolder(folder)
})

export function makeTempFolder(prefix: string, parent = tmpdir()) {
  mkdirSync(parent, { recursive: true })
  // With the process that uses it in its name, since nobody else can tell whether it still does.
  const folder = mkdtempSync(join(parent, `${prefix}${process.pid}-`))
  made.add(folder)
  return folder
}

export function removeFolder(folder: string) {
  rmSync(folder, { recursive: true, force: true })
  made.delete(folder)
}

/** For folders whose loss or stay changes nothing: the system clears its temporary folder in time. */
export function discardFolder(folder: string) {
  try {
    removeFolder(folder)
  } catch {}
}

function isRunning(pid: number) {
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    // Another user's process runs, too.
    return (error as NodeJS.ErrnoException).code !== 'ESRCH'
  }
}

/** Earlier versions left their process out of the name. */
const NAMED_BEFORE = /^kpl-(?:embed-window|full-tx|stems|title-sample|windows)-[^-]+$/
/** Longer than any work with a folder takes. */
const DAY_MS = 24 * 60 * 60_000

async function isAbandoned(parent: string, name: string) {
  const pid = /^kpl-.+-(\d+)-[^-]+$/.exec(name)?.[1]
  if (pid) return !isRunning(Number(pid))
  return NAMED_BEFORE.test(name) && Date.now() - (await stat(join(parent, name))).mtimeMs > DAY_MS
}

/** Removes the sound that processes had in hand when they were killed. The other product and the watcher work beside this one. */
export async function clearAbandonedFolders(parent = tmpdir()) {
  for (const name of await readdir(parent).catch(() => [])) {
    try {
      if (await isAbandoned(parent, name)) await rm(join(parent, name), { recursive: true, force: true })
    } catch {}
  }
}

/** Lends the work a folder of its own, gone again whatever happens. */
export async function withTempFolder<T>(
  prefix: string,
  work: (folder: string) => Promise<T> | T,
  parent?: string,
): Promise<T> {
  const folder = makeTempFolder(prefix, parent)
  try {
    return await work(folder)
  } finally {
    discardFolder(folder)
  }
}

/** Has a new folder filled for the caller, who removes it. When that fails nobody else could, so it goes at once. */
export async function fillTempFolder<T>(prefix: string, fill: (folder: string) => Promise<T>): Promise<T> {
  const folder = makeTempFolder(prefix)
  try {
    return await fill(folder)
  } catch (error) {
    discardFolder(folder)
    throw error
  }
}
