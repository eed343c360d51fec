import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { seededRandom } from '../../scripts/sample-library/random.ts'
import { type Cloud, ICloudFolder } from '../../test/iCloudFolder.ts'
import { Phone } from '../../test/phone.ts'
import { syncDeviceId } from '../container/identity.ts'
import { getRecordingLabelsByIds } from '../database/labels.ts'
import { getTranscript } from '../database/transcripts.ts'
import { withIndex } from '../database/withIndex.ts'
import { WORKBENCH_HOME, WORKBENCH_INDEX_DB_PATH } from '../filesystem/paths.ts'
import { writeSettings } from '../settings/settings.ts'
import { runContainerIngest } from '../sync/syncRun.ts'
import { restoreSnapshot } from './restore.ts'
import { saveSnapshot } from './snapshots.ts'

test('what was lost with a damaged index comes back from the other devices, whichever snapshot is restored', async () => {
  const root = join(WORKBENCH_HOME, 'container')
  mkdirSync(root, { recursive: true })
  writeSettings({ syncContainerPath: root })
  const cloud: Cloud = new Map()
  const random = seededRandom(1, 0)
  const folder = new ICloudFolder(root, syncDeviceId(), cloud, random)
  const phone = new Phone({ cloud, random })
  const record = async (id: string) => {
    phone.record(id, Buffer.from('sound'))
    phone.write(id, 'transcript.set', { text: 'Harbour', segments: [] })
    phone.write(id, 'rating.set', { rating: 3 })
    phone.exchange()
    folder.settle()
    await runContainerIngest()
  }
  const known = () =>
    withIndex((index) =>
      ['phone:1', 'phone:2'].map((id) => [
        getTranscript(index, id)?.text,
        getRecordingLabelsByIds(index, [id]).get(id)?.rating,
      ]),
    )
  const all = Array(2).fill(['Harbour', 3])

  await record('phone:1')
  const { id } = await saveSnapshot()
  await record('phone:2')
  writeFileSync(WORKBENCH_INDEX_DB_PATH, 'no index')
  const { before } = await restoreSnapshot(id)
  await runContainerIngest()
  expect(known()).toEqual(all)
  await restoreSnapshot(before.id)
  await runContainerIngest()
  expect(known()).toEqual(all)
})
