import { afterEach, expect, test, vi } from 'vitest'
import { downsamplePeaks, loadPeaks } from './peaks.ts'

afterEach(() => void vi.unstubAllGlobals())

test('a waveform is asked for once, however many want it, and again only when that failed', async () => {
  const ask = vi.fn(async () => Response.json({ peaks: [0, 1] }))
  ask.mockResolvedValueOnce(Response.json({ error: 'Busy' }, { status: 500 }))
  vi.stubGlobal('fetch', ask)
  await expect(loadPeaks('A')).rejects.toThrow('Busy')
  expect(await Promise.all([loadPeaks('A'), loadPeaks('A')])).toEqual([
    [0, 1],
    [0, 1],
  ])
  await loadPeaks('A')
  expect(ask).toHaveBeenCalledTimes(2)
})

test('a bar is as high as the highest of its stretch, and few values stay as they are', () => {
  expect(downsamplePeaks([0.1, 0.9, 0.2, 0.3, 0.8, 0.4, 0.5], 3)).toEqual([0.9, 0.3, 0.8])
  const few = [0.1, 0.2]
  expect(downsamplePeaks(few, 160)).toBe(few)
})
