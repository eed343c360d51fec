/*
 * Turns the command line into one call of makeSampleLibrary and prints how it went. readArguments
 * gives null for --help, which skips the making and prints the usage on standard output. A wrong
 * argument throws, as does a making that fails, and both end in the one catch: the message on
 * standard error, and 1 as the exit code.
 */
import { parseArgs } from 'node:util'
import { makeSampleLibrary } from './sampleLibrary.ts'

const USAGE = `Makes a Voice Memos library to try the app on.

  npm run sample-library -- <folder> [--count 12] [--seed 1]

Start the app with PELLUCRANE_SYNCED_STORE_DIR=<folder> to open it.`

const MOST = 5000

function readArguments() {
  const { values, positionals } = parseArgs({
    allowPositionals: true,
    options: {
      count: { type: 'string', default: '12' },
      seed: { type: 'string', default: '1' },
      help: { type: 'boolean' },
    },
  })
  if (values.help) return null
  const [folder, ...others] = positionals
  const count = Number(values.count)
  const seed = Number(values.seed)
  if (!folder || others.length > 0) throw new Error(USAGE)
  // Number gives NaN for text such as "ten", and isInteger refuses that as it refuses 2.5.
  if (!Number.isInteger(count) || count < 1 || count > MOST)
    throw new Error(`--count goes from 1 to ${MOST}.`)
  if (!Number.isInteger(seed)) throw new Error('--seed is a whole number.')
  return { folder, count, seed }
}

try {
  const options = readArguments()
  const recordings = options && (await makeSampleLibrary(options))
  console.log(recordings ? `${recordings.length} recordings are in ${options.folder}` : USAGE)
} catch (error) {
  console.error(error instanceof Error ? error.message : error)
  process.exitCode = 1
}
