/*
 * Turns the sync status, its devices and the record of a pass into the words and figures that the
 * settings show. The functions keep no state and fetch nothing; apart from the current time, which
 * the age labels read, the result depends on the arguments alone. The status line is chosen by a
 * chain of early returns, so the order of its checks decides which problem is told. The lines for
 * devices, passes and errors share one way of telling ages.
 */
import type {
  ContainerPassError,
  ContainerPassRecord,
  ContainerPeerStatus,
  ContainerStatus,
} from '#shared/containerSync.ts'
import { dateAndTime } from '#shared/dates.ts'
import type { Edition } from '#shared/edition.ts'
import { countOf } from '../../data/countOf.ts'

/** What Settings says of the folder shared with the phone. */

/** In the work edition there's no folder until one is chosen. */
export const aboutPhoneSync = (edition: Edition | null) =>
  edition === 'work'
    ? 'This Mac and your iPhone exchange recordings through a folder that you choose, in iCloud Drive, Dropbox or any synced folder. Choose it here and point the phone at the same one; until then nothing is exchanged. Reading it runs in the background and never holds up the app.'
    : 'Pellucrane on this Mac and on your iPhone exchange recordings through a shared iCloud container, with nothing to set up. To use a folder of your own instead, in iCloud Drive, Dropbox or any synced folder, choose it here and point the phone at the same one. Reading it runs in the background and never holds up the app.'

interface StatusLine {
  tone: 'ok' | 'warn' | 'idle'
  text: string
  detail: string
}

const line = (tone: StatusLine['tone'], text: string, detail: string): StatusLine => ({ tone, text, detail })

/** How it stands. What stops the exchange comes first. */
export function containerStatusLine(status: ContainerStatus): StatusLine {
  // Each check below relies on those before it having returned. The counts of devices and
  // recordings are looked at last, once the folder is known to be turned on, chosen, present and
  // read.
  const { availability, peers, ops, recordings } = status
  const devices = countOf(peers.length, 'device')
  if (!status.enabled) {
    return line(
      'idle',
      'Reading from the shared folder is turned off.',
      'Recordings already imported stay in your library.',
    )
  }
  if (availability === 'unset') {
    return line(
      'warn',
      'No folder chosen.',
      status.defaultPath
        ? 'Nothing to read. Choose the same folder your phone publishes into.'
        : 'Nothing is exchanged until you choose one here, and the same one on your phone.',
    )
  }
  if (availability === 'missing') {
    return line(
      'warn',
      'That folder is not there.',
      `${status.configuredPath} — it may have been moved, renamed, or not yet downloaded from iCloud.`,
    )
  }
  // Without a finished read, the empty counts further down would be told as a fault of the phone.
  // A pass under way and one still to come are both merely idle.
  if (status.readAt === null) {
    return status.progress
      ? line('idle', 'Reading the folder now.', 'What it holds shows here when the pass finishes.')
      : line(
          'idle',
          'Folder found; not read yet.',
          'A pass runs when the folder changes and every few minutes; press “Sync from phone” to read it now.',
        )
  }
  if (peers.length === 0) {
    return line(
      'warn',
      'Folder readable, but no device has published into it.',
      'No devices/<id>/info.json here yet. Check the phone is pointed at this exact folder, and that it has finished uploading.',
    )
  }
  const { visible, withAudio } = recordings
  // Devices are there, yet nothing can be seen. This must come before the audio check, where 0 of
  // 0 would count as complete and give 'ok'.
  if (visible === 0) {
    return line(
      'warn',
      `${devices} publishing, but no recordings came out.`,
      `${ops.total} op(s) read and merged to nothing visible. Either every recording is deleted, or the ops are not the shape this build expects.`,
    )
  }
  const text = `${countOf(visible, 'recording')} from ${devices}.`
  // With 12 visible and 10 with audio this warns '10 of 12 have their audio'; only equal counts
  // are 'ok'.
  return withAudio === visible
    ? line('ok', text, 'Audio present for all of them.')
    : line('warn', text, `${withAudio} of ${visible} have their audio; the rest are still downloading.`)
}

/** How long ago that was; what is no time stays as it is. */
export function agoLabel(iso: string, now = Date.now()) {
  const then = Date.parse(iso)
  if (Number.isNaN(then)) return iso
  const seconds = Math.round((now - then) / 1000)
  // A time in the future gives negative seconds and ends here too, so a clock that runs ahead
  // doesn't yield '-60s ago'.
  if (seconds < 5) return 'just now'
  if (seconds < 60) return `${seconds}s ago`
  // Each unit is rounded from the one before, and the limit is tested after rounding. 3570 seconds
  // are 59.5 minutes, which round to 60 and are told as '1h ago', never as '60 min ago'.
  const minutes = Math.round(seconds / 60)
  if (minutes < 60) return `${minutes} min ago`
  const hours = Math.round(minutes / 60)
  // From 23.5 hours on, the rounded value is 24 and the date and time are given instead.
  return hours < 24 ? `${hours}h ago` : dateAndTime(new Date(then))
}

export function peerName({ name, platform, appVersion }: ContainerPeerStatus) {
  // The version shows only behind a platform. Without a platform this is a falsy value, which the
  // next line turns into nothing, so that no 'null' ends up in the name.
  const system = platform && ` · ${platform}${appVersion ? ` ${appVersion}` : ''}`
  return `${name || 'Unknown device'}${system || ''}`
}

export function peerLine(peer: ContainerPeerStatus) {
  const { appliedThroughSeq, claimsThroughSeq, lastSeenAt } = peer
  // A device that claims nothing isn't behind. One that claims 120 with 100 applied is, and reads
  // 'applied through seq 100 of 120 published'.
  const isBehind = claimsThroughSeq !== null && claimsThroughSeq > appliedThroughSeq
  // Parts that don't apply are false, null or empty and get filtered out. Each part brings its own
  // separator, so they are joined with nothing between, and their order matters: the published
  // figure continues the sentence before it.
  return [
    `${peer.ops} op(s) in ${peer.chunks} chunk(s), applied through seq ${appliedThroughSeq}`,
    isBehind && ` of ${claimsThroughSeq} published`,
    peer.hasGap && ' · still downloading',
    ` · ${peer.audioFiles} audio file(s)`,
    lastSeenAt && ` · seen ${agoLabel(lastSeenAt)}`,
  ]
    .filter(Boolean)
    .join('')
}

/**
 * The age is worked out when this is called, so it moves on only when the line is made again.
 */
export const lastPassLine = ({ at, trigger, durationMs }: ContainerPassRecord) =>
  `Last pass · ${agoLabel(at)} · ${trigger} · ${durationMs} ms`

export const lastErrorLine = ({ at, trigger }: ContainerPassError) =>
  `Last error · ${agoLabel(at)} · ${trigger}`

/**
 * Figures of zero stay in, unlike in the notes below, which drop whatever has a count of zero.
 */
export const passFigures = (pass: ContainerPassRecord) => [
  { label: 'ops read', count: pass.opsRead },
  { label: 'recordings', count: pass.examined },
  { label: 'transcripts', count: pass.transcriptsWritten },
  { label: 'titles', count: pass.titlesWritten },
  { label: 'audio found', count: pass.audioFound },
]

/** What the last pass left undone, and why. */
export const passNotes = (pass: ContainerPassRecord) =>
  [
    { count: pass.audioMissing, text: 'recording(s) waiting on audio' },
    { count: pass.gaps, text: 'chunk(s) still downloading' },
    { count: pass.malformed, text: 'op(s) could not be parsed', isError: true },
    {
      count: pass.withheldUntrustedTitles,
      text: 'phone title(s) withheld — the transcript behind them is not trusted speech',
    },
    { count: pass.preservedLocalEdits, text: 'local edit(s) kept over the synced value' },
  ]
    .filter(({ count }) => count > 0)
    .map(({ count, text, isError = false }) => ({ text: `${count} ${text}`, isError }))

export const clearedMessage = (defaultPath: string | undefined) =>
  defaultPath === ''
    ? 'Folder cleared. Nothing is exchanged until you choose another.'
    : 'Folder cleared — back to the iCloud container. Reading it now.'

/** The answer to "Sync from phone". */
export const scanMessage = (pass: ContainerPassRecord | null) =>
  pass
    ? `Read ${pass.opsRead} op(s) from ${pass.peers} device(s). ${pass.examined} recording(s), ${pass.audioFound} with audio.`
    : 'Nothing to read.'
