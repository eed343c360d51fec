import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { seededRandom } from '../../scripts/sample-library/random.ts'
import { type Cloud, ICloudFolder } from '../../test/iCloudFolder.ts'
import { makeMemoLibrary } from '../../test/memoLibrary.ts'
import { Phone } from '../../test/phone.ts'
import { syncDeviceId } from '../container/identity.ts'
import { listSavedTexts } from '../database/savedTexts.ts'
import { updateUserTranscript } from '../database/userTranscripts.ts'
import { withIndex } from '../database/withIndex.ts'
import { CONTAINER_LIBRARY_SNAPSHOT_PATH, WORKBENCH_CACHE_DIR, WORKBENCH_HOME } from '../filesystem/paths.ts'
import { removeFolder } from '../filesystem/tempFolder.ts'
import { writeSettings } from '../settings/settings.ts'
import { runContainerIngest } from './syncRun.ts'

test('after a Start over, words that nobody saw here are kept again, and no others', async () => {
  const root = join(WORKBENCH_HOME, 'shared')
  mkdirSync(root, { recursive: true })
  writeSettings({ syncContainerPath: root })
  await makeMemoLibrary(['memo'])
  const cloud: Cloud = new Map()
  const random = seededRandom(1, 0)
  const folder = new ICloudFolder(root, syncDeviceId(), cloud, random)
  const phone = new Phone({ cloud, random })
  const sync = async () => {
    phone.exchange({ everything: true })
    folder.settle()
    await runContainerIngest({ readAnyway: true })
    folder.settle()
  }
  const type = (text: string) => withIndex((index) => updateUserTranscript(index, 'memo', [{ t: 0, text }]))
  const typeOnPhone = (text: string) =>
    phone.write('memo', 'transcript.set', { text, segments: [], userEdited: true })
  await sync()
  typeOnPhone('seen')
  await sync()
  type('seen and mine')
  await sync()
  typeOnPhone('unseen')
  type('mine')
  await sync()

  const kept = () => withIndex((index) => listSavedTexts(index, 'memo').map(({ text }) => text))
  expect(kept()).toEqual(['unseen'])
  withIndex((index) => index.exec('DELETE FROM saved_texts'))
  for (const gone of [CONTAINER_LIBRARY_SNAPSHOT_PATH, WORKBENCH_CACHE_DIR]) removeFolder(gone)
  await sync()
  expect(kept()).toEqual(['unseen'])
})
