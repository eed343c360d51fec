import { createHash } from 'node:crypto'
import { existsSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { FEWER_LABELS } from '../src/analysis/runSoundClassify.ts'
import { jsonList } from '../src/database/json.ts'
import { withTempFolder } from '../src/filesystem/tempFolder.ts'
import { getMacosVersion } from '../src/runtime/macosVersion.ts'
import { runChild } from '../src/runtime/runChild.ts'
import { errorMessage } from '../src/shared/errorMessage.ts'
import { isRecord } from '../src/shared/isRecord.ts'
import { parseSpeechTranscriberOutput } from '../src/transcription/speechTranscriber.ts'

/** The packaged app asks for no newer macOS, and these programs are packed into it. */
const TARGET = `${process.arch === 'arm64' ? 'arm64' : 'x86_64'}-apple-macosx26.0`

/** macOS may first fetch its speech model. */
const PATIENCE_MS = 3 * 60_000

/** By then the network, Apple's compiler or a download that macOS had begun may be as it should. */
const TRY_AGAIN_MS = 24 * 3_600_000

/** Long enough for the classifier, which listens to some seconds at a time. */
const SENTENCE = 'This morning I had an idea for a song, and I want to keep it before I forget how it goes.'

const hearsSpeech = (answer: string) =>
  jsonList(answer).some(
    (frame) => isRecord(frame) && isRecord(frame.labels) && Number(frame.labels.speech) > 0,
  )

const hearsWords = (answer: string) =>
  parseSpeechTranscriberOutput(answer)?.results.some(({ text }) => /\p{L}/u.test(text)) ?? false

const EARS = [
  { name: 'soundclassify', options: FEWER_LABELS, isUsable: hearsSpeech },
  { name: 'speechtranscribe', options: [], isUsable: hearsWords },
]

/** What a command answers. One that fails or hangs throws the line that says why. */
async function ask(command: string, args: readonly string[], timeoutMs = PATIENCE_MS) {
  const { code, stdout, stderr, timedOut } = await runChild(command, args, { timeoutMs })
  if (timedOut) throw new Error('it hung')
  if (code !== 0) {
    const lines = stderr.trim().split('\n')
    throw new Error(
      lines.find((line) => line.includes('error:')) ||
        lines.at(-1) ||
        (code === null ? 'it crashed' : `it ended with ${code}`),
    )
  }
  return stdout.toString('utf8')
}

interface Ear {
  name: string
  /** What the app asks of it besides the sound. */
  options: readonly string[]
  isUsable: (answer: string) => boolean
  source: string
  program: string
  /** Stands beside the program's place, and says why there is none. */
  failure: string
}

async function buildIn(folder: string, wanted: readonly Ear[], patienceMs: number) {
  const sentence = join(folder, 'sentence.wav')
  const spoken = ask('say', ['-o', sentence, '--data-format=LEI16@16000', SENTENCE])
  const build = async ({ name, options, isUsable, source, program, failure }: Ear) => {
    try {
      await spoken
      const fresh = join(folder, name)
      await ask('swiftc', ['-O', '-target', TARGET, source, '-o', fresh])
      if (!isUsable(await ask(fresh, [sentence, ...options], patienceMs))) {
        throw new Error('it did not understand a spoken sentence')
      }
      renameSync(fresh, program)
      rmSync(failure, { force: true })
    } catch (error) {
      const reason = errorMessage(error)
      console.log(`macOS's own ${name} is left out, and the portable one stays: ${reason}`)
      writeFileSync(failure, reason)
    }
  }
  await Promise.all(wanted.map(build))
}

interface EarsOptions {
  /** Has a folder with a `main.swift` for each program. */
  tools: string
  /** Keeps what was compiled, and what failed. */
  cache: string
  patienceMs?: number
}

/**
 * Compiles the programs through which macOS's own classifier and recogniser answer, where their source or macOS is new,
 * and has each hear a sentence. Answers where those lie that understood it.
 */
export async function buildAppleEars({ tools, cache, patienceMs = PATIENCE_MS }: EarsOptions) {
  const macosVersion = await getMacosVersion()
  const ears = EARS.map((ear) => {
    const source = join(tools, ear.name, 'main.swift')
    const state = createHash('sha256').update(`${TARGET} ${macosVersion}\n`).update(readFileSync(source))
    const program = join(cache, `${ear.name}-${state.digest('hex').slice(0, 16)}`)
    return { ...ear, source, program, failure: `${program}.failed` }
  })
  const hasJustFailed = (failure: string) =>
    Math.abs(Date.now() - (statSync(failure, { throwIfNoEntry: false })?.mtimeMs ?? 0)) < TRY_AGAIN_MS
  const wanted = ears.filter(({ program, failure }) => !existsSync(program) && !hasJustFailed(failure))
  if (wanted.length > 0) {
    const names = wanted.map(({ name }) => name).join(' and ')
    console.log(`Building ${names} for this macOS, which may first fetch its speech model`)
    await withTempFolder('building-ears-', (folder) => buildIn(folder, wanted, patienceMs), cache)
  }
  const passed = ears.filter(({ program }) => existsSync(program))
  return Object.fromEntries(passed.map(({ name, program }) => [name, program]))
}
