import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

export const makeTempFolder = (prefix: string) => mkdtempSync(join(tmpdir(), prefix))

export const removeFolder = (folder: string) => rmSync(folder, { recursive: true, force: true })

/** Lends the work a folder of its own, gone again whatever happens. */
export async function withTempFolder<T>(
  prefix: string,
  work: (folder: string) => Promise<T> | T,
): Promise<T> {
  const folder = makeTempFolder(prefix)
  try {
    return await work(folder)
  } finally {
    removeFolder(folder)
  }
}
