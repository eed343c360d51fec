/*
 * Lists the recordings of the library, shows one as JSON, or plays one. Each command first parses
 * its arguments strictly, so an unknown one throws before the library is touched. Inspecting and
 * playing share `namedMemo`, which finds the recording and reports what's wrong itself; its
 * callers just stop when they get null. A missing library or recording is told on standard output
 * and leaves the exit code alone, unlike a missing `--id`.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { parseArgs } from 'node:util'
import { type BuiltSource, resolveVoiceMemoSource } from '../library/buildSource.ts'
import { listEverything } from '../library/library.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'

const DEFAULT_LIMIT = 20

export const NO_SOURCE =
  'No Voice Memos source found. Enable iCloud Voice Memos sync, or grant Full Disk Access.'

function sourceOrWord() {
  const found = resolveVoiceMemoSource()
  if (!found) console.log(NO_SOURCE)
  return found
}

function line({ sourceId, recordedAt, durationSeconds, title, resolvedBackupPath }: VoiceMemoRecord) {
  // The length is rounded to whole seconds, and an unknown one reads `?s`. Padded to six
  // characters, 45 seconds becomes three spaces and `45s`, which keeps the titles in line.
  const length = `${durationSeconds === null ? '?' : Math.round(durationSeconds)}s`
  return [
    sourceId.slice(0, 16),
    recordedAt ?? 'unknown date',
    length.padStart(6),
    title ?? '(untitled)',
    resolvedBackupPath ? 'audio=found' : 'audio=MISSING',
  ].join('  ')
}

export async function runMemosListCommand(args: string[]) {
  const { values } = parseArgs({ args, options: { limit: { type: 'string' } } })
  // Both 0 and text that isn't a number are falsy after parsing, so they give 20. `parseInt` stops
  // at the first odd character, so `5x` gives 5.
  const limit = Number.parseInt(values.limit ?? '', 10) || DEFAULT_LIMIT
  const found = sourceOrWord()
  if (!found) return
  console.log(`Source: ${found.description}`)
  const records = await found.source.listRecordings({ limit })
  // No records join to an empty string, which is what brings up the other sentence.
  console.log(records.map(line).join('\n') || 'No Voice Memos recordings found.')
}

interface FoundMemo {
  source: BuiltSource['source']
  memo: VoiceMemoRecord
}

/** The recording that the command's `--id` names, whole or by its beginning; what's wrong is told here. */
async function namedMemo(command: string, args: string[]): Promise<FoundMemo | null> {
  const { id } = parseArgs({ args, options: { id: { type: 'string' } } }).values
  if (!id) {
    console.error(`Usage: ${command} --id <source-id>`)
    process.exitCode = 1
    return null
  }
  const found = sourceOrWord()
  if (!found) return null
  // The search covers the whole library and not just the 20 that a listing shows by default.
  const records = await listEverything(found.source)
  // When several ids share the beginning, the first in the library's order is taken.
  const memo = records.find(({ sourceId }) => sourceId.startsWith(id))
  if (!memo) console.log(`No recording found matching id "${id}".`)
  return memo ? { source: found.source, memo } : null
}

export async function runMemoInspectCommand(args: string[]) {
  const found = await namedMemo('memo:inspect', args)
  if (found) console.log(JSON.stringify(found.memo, null, 2))
}

export async function runMemoPlayCommand(args: string[]) {
  const found = await namedMemo('memo:play', args)
  if (!found) return
  const { source, memo } = found
  const path = await source.resolveAudio(memo)
  // A path may name a file that has since gone, so its existence is checked just before playing.
  if (!path || !existsSync(path)) {
    console.log(`Could not resolve an audio file for "${memo.title ?? memo.sourceId}".`)
    return
  }
  console.log(`Playing: ${memo.title ?? '(untitled)'} (${path})`)
  // Waits until the player ends. If it can't be started at all, `once` rejects on the child's
  // `error` event. An end by signal gives a null code, which also counts as failure below.
  const [code] = await once(spawn('afplay', [path], { stdio: 'inherit' }), 'exit')
  if (code !== 0) throw new Error(`afplay exited with code ${code}`)
}
