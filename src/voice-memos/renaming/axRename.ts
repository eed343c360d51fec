/*
 * Runs the axrename program as a child process and turns the JSON it prints into plain values.
 * Every request goes through one runner, which checks the binary, the exit code and the output in
 * that order and throws when one of them fails. A rename that doesn't throw may still carry text
 * in `error`, so a caller has to look at the reply as well as catch.
 */
import { existsSync } from 'node:fs'
import { axrenameBin } from '../../runtime/binaries.ts'
import { runChild } from '../../runtime/runChild.ts'
import { isRecord } from '../../shared/isRecord.ts'
import { readSyncedStoreRecordingMeta } from './readStoreTitles.ts'

const SHOWN_CHARS = 200
/** Longer than a long list takes to be searched. */
export const WINDOW_WORK_MS = 90_000

export const axRenameBinaryAvailable = () => existsSync(axrenameBin())

/** Off unless asked for: the scripts have proved themselves. */
export const axRenameEnabled = () => process.env.PELLUCRANE_AX_RENAME === '1' && axRenameBinaryAvailable()

async function runAxJson(args: readonly string[]) {
  const tool = axrenameBin()
  if (!existsSync(tool)) throw new Error(`axrename binary not found at ${tool}`)
  const { code, stdout, stderr } = await runChild(tool, args, { timeoutMs: WINDOW_WORK_MS })
  const output = stdout.toString('utf8')
  // The first text that isn't blank becomes the message: stderr, then stdout, then the exit code.
  if (code !== 0) throw new Error(stderr.trim() || output.trim() || `axrename exited ${code ?? 'unknown'}`)
  try {
    const reply: unknown = JSON.parse(output)
    // Valid JSON that isn't an object counts as an empty reply. The callers then see empty
    // strings, or `locked` as false, rather than an exception.
    return isRecord(reply) ? reply : {}
  } catch {
    throw new Error(`axrename returned invalid JSON: ${output.slice(0, SHOWN_CHARS)}`)
  }
}

export interface AxRenameRequest {
  findTitle: string
  newTitle: string
  /** Its date and length tell it apart from others of the same name. */
  sourceId?: string | undefined
  hiddenFirst?: boolean
  skipLaunch?: boolean
}

/** Has the app's own tool rename a recording in the window of Voice Memos. */
export async function runAxRename(request: AxRenameRequest) {
  const { findTitle, newTitle, sourceId, hiddenFirst = true, skipLaunch = false } = request
  // Without a `sourceId` the store isn't read and neither flag is passed. Only null leaves a flag
  // out, so a length of 0 is still sent.
  const { dateIso = null, durationSeconds = null } =
    sourceId === undefined ? {} : readSyncedStoreRecordingMeta(sourceId)
  const { result, error, valueAfter } = await runAxJson([
    ...['--find', findTitle, '--new-title', newTitle],
    ...(dateIso === null ? [] : ['--date', dateIso]),
    ...(durationSeconds === null ? [] : ['--duration', String(durationSeconds)]),
    ...(hiddenFirst ? ['--hidden-first'] : []),
    ...(skipLaunch ? ['--skip-launch'] : []),
  ])
  const textIn = (value: unknown) => (typeof value === 'string' ? value : '')
  return { result: textIn(result), error: textIn(error), valueAfter: textIn(valueAfter) }
}

export async function runAxPrepareOffScreen() {
  await runAxJson(['--prepare-offscreen'])
}

export async function runAxRestoreWindow() {
  await runAxJson(['--restore-window'])
}

export const runAxSessionCheck = async () => ({
  locked: Boolean((await runAxJson(['--session-check'])).locked),
})
