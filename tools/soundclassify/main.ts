/*
 * Prints the label scores of each frame of a WAV file as one line of JSON, strongest label first.
 * Bad arguments and unreadable files both surface as errors thrown in classify, which end as a
 * message on stderr and exit code 1.
 */
import { parseArgs } from 'node:util'
import { hearFrames } from './frames.ts'
import { readWav } from './wav.ts'

/** Tells what a recording sounds like where macOS, which has a classifier for that, isn't there to ask. */
function classify(args: string[]) {
  const { values, positionals } = parseArgs({
    args,
    allowPositionals: true,
    options: { floor: { type: 'string', default: '0' }, top: { type: 'string', default: '1000' } },
  })
  const [path] = positionals
  const floor = Number(values.floor)
  const top = Number(values.top)
  // Comparisons with NaN are false, so negating them also refuses a value that isn't a number.
  if (path === undefined || positionals.length > 1 || !(floor >= 0) || !(top >= 1)) {
    throw new Error('Use: soundclassify <file.wav> [--floor <lowest score>] [--top <most labels in a frame>]')
  }
  return hearFrames(readWav(path)).map(({ time, labels }) => ({
    time,
    labels: Object.fromEntries(
      Object.entries(labels)
        .filter(([, score]) => score >= floor)
        .sort(([, one], [, other]) => other - one)
        .slice(0, top)
        .map(([label, score]) => [label, Number(score.toFixed(4))]),
    ),
  }))
}

try {
  process.stdout.write(`${JSON.stringify(classify(process.argv.slice(2)))}\n`)
} catch (error) {
  console.error(error instanceof Error ? error.message : error)
  process.exitCode = 1
}
