/*
 * Checks the sentence that describeLibrary makes of a summary, for each mix of known and unknown
 * years and for an empty library.
 */
import { expect, test } from 'vitest'
import { describeLibrary } from './describeLibrary.ts'

const library = {
  available: true,
  count: 812,
  earliestYear: 2009,
  latestYear: 2026,
  totalBytes: 5.3 * 1024 ** 3,
}

// Each row changes some fields of `library`. With only `earliestYear` unknown, 2026 stands in for
// it, and two equal years give the one-year sentence. A size of 0 is still told as 1 MB.
test.each([
  [{}, 'Pellucrane found 812 memos from 2009 to 2026, totaling about 5.3 GB.'],
  [
    { count: 1, earliestYear: 2026, totalBytes: 0 },
    'Pellucrane found 1 memo from 2026, totaling about 1 MB.',
  ],
  [{ earliestYear: null }, 'Pellucrane found 812 memos from 2026, totaling about 5.3 GB.'],
  [{ earliestYear: null, latestYear: null }, 'Pellucrane found 812 memos, totaling about 5.3 GB.'],
  [{ count: 0 }, 'Pellucrane found no voice memos. Contact support if you believe this is an error.'],
])('%o', (differing, text) => {
  expect(describeLibrary({ ...library, ...differing })).toBe(text)
})
