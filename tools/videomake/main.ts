import { resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { errorMessage } from '../../src/shared/errorMessage.ts'
import { encodeAudio, makeVideo } from './encode.ts'
import { measureSeconds } from './measureSeconds.ts'

const USE =
  'Use: videomake <sound> <video.mp4> [--title <text>] [--sender <first name>] [--max-seconds <length>]\n' +
  '     videomake <sound> <sound.m4a> --audio-only [--bitrate <bits per second>]'
const TOO_LONG = 2

// Whoever asked is gone, and ffmpeg ends with this process.
process.stdout.on('error', () => process.exit(1))

const tell = (event: object) => void process.stdout.write(`${JSON.stringify(event)}\n`)

function readArguments(args: string[]) {
  // A title may begin with a hyphen, which strict reading would take for a forgotten value.
  const { values, positionals } = parseArgs({
    args,
    allowPositionals: true,
    strict: false,
    options: {
      title: { type: 'string', default: '' },
      sender: { type: 'string', default: '' },
      'max-seconds': { type: 'string', default: 'Infinity' },
      'audio-only': { type: 'boolean', default: false },
      bitrate: { type: 'string', default: '256000' },
    },
  })
  const [audioPath, outputPath] = positionals
  const maxSeconds = Number(values['max-seconds'])
  const bitrate = Number(values.bitrate)
  if (!audioPath || !outputPath || positionals.length > 2 || !(maxSeconds > 0) || !(bitrate > 0)) {
    throw new Error(USE)
  }
  return {
    audioPath: resolve(audioPath),
    outputPath: resolve(outputPath),
    title: String(values.title),
    sender: String(values.sender),
    maxSeconds,
    isAudioOnly: values['audio-only'] === true,
    bitrate,
  }
}

/** Makes a small video of a recording, or an .m4a of it, with whatever ffmpeg this machine has. */
async function make(args: string[]) {
  const { isAudioOnly, bitrate, title, sender, maxSeconds, ...paths } = readArguments(args)
  const seconds = await measureSeconds(paths.audioPath)
  tell({ duration: seconds })
  // Sound ends with a whole packet, so a part of exactly the longest length is a little longer.
  if (!isAudioOnly && Math.round(seconds) > maxSeconds) {
    tell({ tooLong: seconds })
    process.exitCode = TOO_LONG
    return
  }
  const work = { ...paths, seconds, onProgress: (progress: number) => tell({ progress }) }
  if (isAudioOnly) await encodeAudio(work, bitrate)
  else await makeVideo(work, { title, sender })
  tell({ done: true })
}

make(process.argv.slice(2)).catch((error) => {
  console.error(errorMessage(error))
  process.exitCode = 1
})
