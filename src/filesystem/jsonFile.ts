import { mkdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { threadId } from 'node:worker_threads'

export const jsonText = (value: unknown) => `${JSON.stringify(value, null, 2)}\n`

/** The thread that groups the library writes beside the app's own, which has the number 0. */
const WRITER = threadId === 0 ? process.pid : `${process.pid}-${threadId}`

/**
 * Puts a whole file in place at once: whoever reads meanwhile, or after a power cut, finds the old text or the new, never
 * half of one. Without the flush, which takes the disk some milliseconds, a power cut may cost the file.
 */
export function replaceFile(
  path: string,
  text: string | Uint8Array,
  { temporary = `${path}.${WRITER}.tmp`, flush = true } = {},
) {
  mkdirSync(dirname(path), { recursive: true })
  try {
    writeFileSync(temporary, text, { flush })
    renameSync(temporary, path)
  } catch (error) {
    rmSync(temporary, { force: true })
    throw error
  }
}

export const replaceJsonFile = (path: string, value: unknown) => replaceFile(path, jsonText(value))

/** For small files that only this process reads while it writes. */
export function writeJsonFile(path: string, value: unknown) {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, jsonText(value))
}

/** The parsed file, or null when it's missing, unreadable or no JSON. */
export function readJsonFile(path: string): unknown {
  try {
    return JSON.parse(readFileSync(path, 'utf8'))
  } catch {
    return null
  }
}

/**
 * Changes whenever the file does; null while there is none. Two files of one length may have replaced each other within
 * one tick of the file system's clock.
 */
export function fileStamp(path: string) {
  const facts = statSync(path, { throwIfNoEntry: false })
  return facts ? `${facts.mtimeMs}:${facts.size}:${facts.ino}` : null
}
