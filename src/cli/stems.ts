/*
 * Separates a window of a library recording or of any sound file, describes the stems and, if
 * asked, keeps them. Arguments become one options object; then come the optional download, the
 * check for the tool, the search for the sound and the separation. The stems are temporary files
 * that the command must clear away itself, so all work on them sits between `separateStems` and
 * `cleanupStems`. A failure that is foreseen prints its message and sets the exit code through
 * `fail` instead of throwing.
 */
import { existsSync } from 'node:fs'
import { parse, resolve } from 'node:path'
import { moveToFolder } from '../filesystem/moveToFolder.ts'
import { resolveVoiceMemoSource } from '../library/buildSource.ts'
import { listEverything } from '../library/library.ts'
import { downloadSeparatorModel } from '../runtime/separatorModel.ts'
import { separatorAvailability } from '../stems/availability.ts'
import { describeStems, identifyStems, type StemIdentification } from '../stems/identify.ts'
import { cleanupStems, type StemSeparation, separateStems } from '../stems/separate.ts'

const USAGE = `Usage: stems:separate (--id <sourceId> | --file <path>) [options]

  --start <s>        Window start in seconds (default 0)
  --seconds <s>      Window length in seconds (default 45)
  --out <dir>        Copy the stems here instead of discarding them
  --no-identify      Skip per-stem classification
  --download-model   Download the separator weights first if missing`

/** Each value option takes what follows it, whatever that is. Anything unknown is passed over. */
function readArguments(args: readonly string[]) {
  const options = {
    target: '',
    isFile: false,
    start: 0,
    seconds: 45,
    out: null as string | null,
    identifies: true,
    downloads: false,
  }
  const rest = [...args]
  // An option at the very end gets an empty string. `--seconds` then becomes 0, and `--out`
  // becomes the current folder.
  const value = () => rest.shift() ?? ''
  for (let name = rest.shift(); name !== undefined; name = rest.shift()) {
    if (name === '--id' || name === '--file') {
      options.target = value()
      // Target and kind are set together, so when `--id` and `--file` are both given the later one
      // holds for both.
      options.isFile = name === '--file'
    } else if (name === '--start') options.start = Number(value())
    else if (name === '--seconds') options.seconds = Number(value())
    else if (name === '--out') options.out = resolve(value())
    else if (name === '--no-identify') options.identifies = false
    else if (name === '--download-model') options.downloads = true
    else if (!name.startsWith('--')) options.target ||= name
  }
  return options
}

/**
 * Returning null lets a caller print, set the exit code and hand back "nothing" in a single
 * statement.
 */
function fail(message: string) {
  console.error(message)
  process.exitCode = 1
  return null
}

async function downloadModel() {
  console.log('Downloading separator weights…')
  await downloadSeparatorModel(({ percent }) => {
    // The carriage return writes each percentage over the last one, and the spaces at the end
    // cover what is left of a longer text. Progress without a known percentage isn't shown.
    if (percent !== null) process.stdout.write(`\r  ${percent}%   `)
  })
  process.stdout.write('\n')
}

/** The sound to separate, and what its stems are called. */
async function findAudio({ target, isFile }: Pick<ReturnType<typeof readArguments>, 'target' | 'isFile'>) {
  // A file is taken as it is, without looking at the library. Its stems are named after it without
  // folder and extension, so `/a/take.m4a` gives `take`.
  if (isFile) return { path: target, name: parse(target).name }
  const found = resolveVoiceMemoSource()
  if (!found) return fail('No Voice Memos source found.')
  const records = await listEverything(found.source)
  const memo = records.find(({ sourceId }) => sourceId.startsWith(target))
  // A recording that is unknown and one whose sound isn't on this Mac get the same message.
  if (!memo?.resolvedBackupPath) return fail(`No audio found for recording "${target}"`)
  console.log(`${memo.title ?? '(untitled)'} — ${memo.resolvedBackupPath}`)
  return { path: memo.resolvedBackupPath, name: memo.sourceId }
}

function identificationLine({ stem, contentStyle, components }: StemIdentification) {
  // Confidence is a fraction, so 0.876 is shown as 88%.
  const heard = components.map(({ label, confidence }) => `${label} ${Math.round(confidence * 100)}%`)
  return `  ${stem.padEnd(7)} ${contentStyle.padEnd(13)} ${heard.join(', ') || '(nothing detected)'}`
}

async function identify(separation: StemSeparation) {
  const identifications = await identifyStems(separation)
  for (const identification of identifications) console.log(identificationLine(identification))
  const contents = describeStems(identifications)
  if (contents) console.log(`\nContents: ${contents}`)
}

async function keepStems({ stems }: StemSeparation, folder: string, name: string) {
  for (const [stem, path] of stems) {
    // Stems without a file are passed over. The others are moved, not copied, under names such as
    // `take-vocals`, and the path printed is the one `moveToFolder` settled on, which may carry a
    // number.
    if (existsSync(path)) console.log(`Wrote ${await moveToFolder(path, folder, `${name}-${stem}`)}`)
  }
}

/** Takes a part of a recording apart into voice and instruments, and tells what each stem holds. */
export async function runStemsSeparateCommand(args: string[]) {
  const options = readArguments(args)
  const { target, start, seconds, out, identifies, downloads } = options
  if (!target) return void fail(USAGE)
  // The download must come before the check, because missing weights would make the separator
  // count as unavailable.
  if (downloads) await downloadModel()
  const { available, reason } = separatorAvailability()
  if (!available) return void fail(reason ?? 'Separator unavailable')
  const audio = await findAudio(options)
  if (!audio) return
  console.log(`Separating ${seconds}s from ${start}s…`)
  const separation = await separateStems(audio.path, { startSeconds: start, durationSeconds: seconds })
  // From here on temporary files exist, so they are cleared even when identifying or keeping the
  // stems throws.
  try {
    console.log(`Done in ${(separation.latencyMs / 1000).toFixed(1)}s`)
    // Identification goes first, while the stem files are still where `separation` says; keeping
    // them moves them away.
    if (identifies) await identify(separation)
    if (out !== null) await keepStems(separation, out, audio.name)
  } finally {
    cleanupStems(separation)
  }
}
