import { expect, test } from 'vitest'
import { callInOwnProcess } from '../../test/ownProcess.ts'

test('two processes that change settings at once lose none of them', async () => {
  const script = new URL('../../test/changeSettings.ts', import.meta.url)
  const keys = ['speechGateDbfs', 'trimThresholdDbfs']
  expect(await Promise.all(keys.map((key) => callInOwnProcess(script, 'changeSettings', key, 300)))).toEqual([
    0, 0,
  ])
})
