import { join } from 'node:path'
import { expect, test } from 'vitest'
import { seededRandom } from '../../scripts/sample-library/random.ts'
import { type Cloud, ICloudFolder } from '../../test/iCloudFolder.ts'
import { Phone } from '../../test/phone.ts'
import { syncDeviceId } from '../container/identity.ts'
import { getTitleSuggestion, updateUserTitle } from '../database/titleSuggestions.ts'
import { withIndex } from '../database/withIndex.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { runContainerIngest } from './syncRun.ts'

const root = join(WORKBENCH_HOME, 'shared')

test('smoke', async () => {
  const cloud: Cloud = new Map()
  const random = seededRandom(1, 0)
  const phone = new Phone({ cloud, random })
  const folder = new ICloudFolder(root, syncDeviceId(), cloud, random)
  phone.record('phone:a', Buffer.from('sound'), { title: 'Idea' })
  phone.write('phone:a', 'title.set', { title: 'Harbour', titleSource: 'user' })
  phone.exchange()
  folder.settle()
  const { report } = await runContainerIngest({ root })
  expect(report).toMatchObject({ ingest: { examined: 1, titlesWritten: 1 }, audioCopy: { copied: 1 } })
  expect(withIndex((index) => getTitleSuggestion(index, 'phone:a'))?.suggestedTitle).toBe('Harbour')
  withIndex((index) => updateUserTitle(index, 'phone:a', 'Dock'))
  await runContainerIngest({ root })
  folder.settle()
  phone.exchange({ everything: true })
  expect(phone.library().get('phone:a')?.title.value).toBe('Dock')
  phone.write('phone:a', 'title.set', { title: 'Quay', titleSource: 'user' })
  phone.exchange()
  folder.settle()
  await runContainerIngest({ root })
  expect(withIndex((index) => getTitleSuggestion(index, 'phone:a'))?.suggestedTitle).toBe('Quay')
})
