/*
 * Checks that waveforms are fetched once per version of a file and thinned out to the right bars.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { recording } from '../../testing/recordings.ts'
import { downsamplePeaks, loadPeaks } from './peaks.ts'

afterEach(() => void vi.unstubAllGlobals())

test('a waveform is asked for once, however many want it, and again only when that failed', async () => {
  const ask = vi.fn(async () => Response.json({ peaks: [0, 1] }))
  // Only the first request gets this refusal; later ones fall back to the answer above, built anew
  // because a body can be read once.
  ask.mockResolvedValueOnce(Response.json({ error: 'Busy' }, { status: 500 }))
  vi.stubGlobal('fetch', ask)
  const memo = recording('A')
  await expect(loadPeaks(memo)).rejects.toThrow('Busy')
  expect(await Promise.all([loadPeaks(memo), loadPeaks(memo)])).toEqual([
    [0, 1],
    [0, 1],
  ])
  await loadPeaks(memo)
  // One refused, one shared by both callers; the third call came from memory.
  expect(ask).toHaveBeenCalledTimes(2)
  // Voice Memos has trimmed it.
  await loadPeaks({ ...memo, fileSizeBytes: 700, durationSeconds: 20 })
  expect(ask).toHaveBeenCalledTimes(3)
})

test('a bar is as high as the highest of its stretch, and few values stay as they are', () => {
  // The stretches begin at 0, 2 and 4, since 7 / 3 and 14 / 3 are rounded down.
  expect(downsamplePeaks([0.1, 0.9, 0.2, 0.3, 0.8, 0.4, 0.5], 3)).toEqual([0.9, 0.3, 0.8])
  const few = [0.1, 0.2]
  expect(downsamplePeaks(few, 160)).toBe(few)
})
