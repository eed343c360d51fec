import { afterEach, beforeEach, expect, test, vi } from 'vitest'

beforeEach(() => vi.resetModules())
afterEach(() => vi.unstubAllEnvs())

const startAs = (product: string) => {
  vi.stubEnv('PELLUCRANE_APP', product)
  return import('./proFeatures.ts')
}

test('only the Pro product loads the Pro code', async () => {
  const music = await startAs('music')
  expect([await music.loadProFeaturesIfPro(), music.proFeatures()]).toEqual([false, null])

  vi.resetModules()
  const pro = await startAs('pro')
  const features = { handleApiRoute: expect.any(Function), routeProcessedRecording: expect.any(Function) }
  expect([await pro.loadProFeaturesIfPro(), pro.proFeatures()]).toEqual([true, features])
})

test('what was registered first stays', async () => {
  const pro = await startAs('pro')
  const features = { handleApiRoute: async () => true, routeProcessedRecording: async () => {} }
  pro.registerProFeatures(features)
  await pro.loadProFeaturesIfPro()
  pro.registerProFeatures({ ...features })
  expect(pro.proFeatures()).toBe(features)
})
