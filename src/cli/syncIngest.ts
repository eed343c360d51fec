import { resolve } from 'node:path'
import { syncDeviceId } from '../container/identity.ts'
import type { ContainerScan, DeviceScan } from '../container/scan.ts'
import type { IngestResult } from '../sync/ingest.ts'
import { runContainerIngest } from '../sync/syncRun.ts'
import { readLeniently } from './readLeniently.ts'

function readArguments(args: readonly string[]) {
  const { value, switches } = readLeniently(args, '--root')
  // As when a script's variable is empty. The usual folder isn't the one that was meant, and forced, it would replace edits.
  if (switches.has('--root')) throw new Error('--root needs a folder')
  // Written in another way it would be another folder, and the app would miss the phone's recordings until its next pass.
  return { ...(value !== undefined && { root: resolve(value) }), force: switches.has('--force') }
}

function deviceLine({ deviceId, info, chunks, throughSeq, hasGap }: DeviceScan) {
  const label = info ? `${info.name} (${info.platform} ${info.appVersion})` : 'no info.json'
  const downloading = hasGap ? ' (downloading)' : ''
  return `  ${deviceId} — ${label}, ${chunks.length} chunk(s), through seq ${throughSeq}${downloading}`
}

const listed = (heading: string, items: readonly string[]) =>
  items.length ? [heading, ...items.map((item) => `  ${item}`)] : []

const readLines = ({ protocolVersion, devices, ops, gaps, malformed }: ContainerScan) => [
  `Protocol version: ${protocolVersion ?? 'unknown'}`,
  ...devices.map(deviceLine),
  `Ops read: ${ops.length}`,
  ...listed(`Chunks not yet downloaded: ${gaps.length}`, gaps),
  ...malformed.map((problem) => `Malformed: ${problem}`),
]

const ingestLines = (ingest: IngestResult) => [
  `Ingested ${ingest.examined} recording(s): ${ingest.transcriptsWritten} transcript(s), ` +
    `${ingest.titlesWritten} title(s), ${ingest.analysesWritten} analysis row(s), ` +
    `${ingest.labelsWritten} label row(s).`,
  ...listed(
    'Kept local user edits over synced values (re-run with --force to override):',
    ingest.preservedLocalEdits,
  ),
  ...listed(
    'Kept transcripts or titles made on this Mac, newer than the synced copy (re-run with --force to override):',
    ingest.preservedNewerLocal,
  ),
  ...listed('Withheld titles derived from untrusted transcripts:', ingest.withheldUntrustedTitles),
  ...listed('Mac-library records the phone deleted (name tombstoned):', ingest.tombstonedMacRecords),
]

/** One pass over the shared folder, with all that it found. */
export async function runSyncIngestCommand(args: string[]) {
  console.log(`This device: ${syncDeviceId()}`)
  const { report } = await runContainerIngest({ ...readArguments(args), readAnyway: true })
  if (!report) return console.log('No sync container found. Pass --root <folder>, or set syncContainerPath.')
  const { root, scan, ingest } = report
  console.log([`Container: ${root}`, ...readLines(scan), ...ingestLines(ingest)].join('\n'))
}
