import { describeFile } from '../audio/fileFacts.ts'

/** What an audio file says of its sound. */
export interface CaptureFacts {
  audioFormat: string
  /** In Hz; 0 when it isn't told. */
  sampleRate: number
  channels: number
  /** In bits per second. */
  bitrate: number | null
}

const PROBE_TIMEOUT_MS = 2000

const CHANNEL_LAYOUTS = new Map([
  ['mono', 1],
  ['stereo', 2],
  ['2.1', 3],
  ['quad', 4],
  ['5.1', 6],
  ['7.1', 8],
])

const AUDIO_STREAM = /Stream #\d+:\d+.*: Audio: ([^\s,(]+)/

/** Layouts without a name of their own are told by their number of channels. */
const channelsOf = (layout: string) =>
  CHANNEL_LAYOUTS.get(layout) ?? Math.max(Number.parseInt(layout, 10) || 1, 1)

/** Reads ffmpeg's description of a file; null when it holds no sound. */
export function parseCaptureBanner(banner: string): CaptureFacts | null {
  const stream = banner.split('\n').find((line) => AUDIO_STREAM.test(line))
  const audioFormat = stream && AUDIO_STREAM.exec(stream)?.[1]
  if (!audioFormat) return null
  const kilobits = /, (\d+) kb\/s/.exec(stream) ?? /bitrate: (\d+) kb\/s/.exec(banner)
  return {
    audioFormat,
    sampleRate: Number(/(\d+) Hz/.exec(stream)?.[1] ?? 0),
    channels: channelsOf(/Hz, ([^,]*)/.exec(stream)?.[1]?.trim() ?? ''),
    bitrate: kilobits && Number(kilobits[1]) * 1000,
  }
}

/** A file that ffmpeg can't describe in time is announced without a description. */
export async function probeCapture(audioPath: string) {
  const banner = await describeFile(audioPath, PROBE_TIMEOUT_MS)
  return banner === null ? null : parseCaptureBanner(banner)
}
