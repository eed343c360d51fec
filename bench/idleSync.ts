/*
 * Brings a library and its shared folder to the point where nothing is left to exchange, then
 * times further ingests against listing the takes. The order matters: the folder and its setting
 * come first, then the outbox is filled and emptied, then one ingest runs untimed.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { MonotonicClock } from '../src/container/clock.ts'
import { syncDeviceId } from '../src/container/identity.ts'
import { countOutboxOps } from '../src/database/outbox.ts'
import { withIndex } from '../src/database/withIndex.ts'
import { WORKBENCH_HOME } from '../src/filesystem/paths.ts'
import { writeSettings } from '../src/settings/settings.ts'
import { backfillOutbox, backfillTranscripts } from '../src/sync/backfillOutbox.ts'
import { takeOf } from '../src/sync/backfillTake.ts'
import { listLibraryTakes } from '../src/sync/libraryTakes.ts'
import { publishOutbox } from '../src/sync/publishOutbox.ts'
import { runContainerIngest } from '../src/sync/syncRun.ts'
import { fastestInTurns } from './inTurns.ts'

// Run by itself, since where the library lies is fixed for a process. The times are the last line.
const root = join(WORKBENCH_HOME, 'shared')
// Throws if the folder is there already, so each run needs a fresh home.
mkdirSync(root)
writeSettings({ syncContainerPath: root })
const takes = (await listLibraryTakes()).map(takeOf)
withIndex((index) => {
  const deviceId = syncDeviceId()
  const clock = new MonotonicClock()
  backfillOutbox(index, takes, { deviceId })
  backfillTranscripts(index)
  // Goes on until no op is left, so that the timed passes have none of these to send.
  while (countOutboxOps(index)) publishOutbox({ root, deviceId, index, clock })
})
// What only a first ingest has to do is done here, outside the measurement.
await runContainerIngest()

const times = await fastestInTurns(Number(process.argv[2]), {
  ours: () => runContainerIngest(),
  limit: listLibraryTakes,
})
console.log(JSON.stringify(times))
