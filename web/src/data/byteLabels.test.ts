/*
 * Checks the size labels around the points where their unit or number of decimals changes.
 */
import { expect, test } from 'vitest'
import { compactSizeLabel, formatModelBytes, formatSize, modelSizeLabel } from './byteLabels.ts'

const GB = 1024 ** 3

// A tenth of a GB is 107,374,182.4 bytes: one row falls just short of it and is told in MB, the
// next is just over.
test.each([
  [formatSize, 0, '1 MB'],
  [formatSize, 107_374_182, '102 MB'],
  [formatSize, 107_374_183, '0.1 GB'],
  [formatSize, 9.96 * GB, '10.0 GB'],
  [formatSize, 10.4 * GB, '10 GB'],
  [compactSizeLabel, 500, '1 KB'],
  [compactSizeLabel, 1_572_864, '1.5 MB'],
  [compactSizeLabel, 3 * GB, '3.00 GB'],
  [formatModelBytes, GB - 1, '1024 MB'],
  [formatModelBytes, 2_497_280_256, '2.3 GB'],
  [modelSizeLabel, 574_041_195, '547 MB'],
  [modelSizeLabel, 2_497_280_256, '2382 MB'],
])('%o says %i bytes as %s', (label, bytes, text) => {
  expect(label(bytes)).toBe(text)
})
