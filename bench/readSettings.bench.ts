/*
 * Times repeated reading of the settings against asking as often for the status of their file.
 */
import { statSync } from 'node:fs'
import { WORKBENCH_SETTINGS_PATH } from '../src/filesystem/paths.ts'
import { readSettings } from '../src/settings/settings.ts'
import { fastestInTurns } from './inTurns.ts'

const READS = 1000

/**
 * One read is too short to time well, so a whole run of them is one round. Nothing is awaited
 * here, so the work has to be synchronous.
 */
function times(work: () => unknown) {
  for (let i = 0; i < READS; i++) work()
}

export default [
  {
    name: `reading unchanged settings ${READS} times`,
    limitName: 'as many looks at the time of their file',
    aim: 2,
    run: async () =>
      fastestInTurns(50, {
        ours: () => times(readSettings),
        limit: () => times(() => statSync(WORKBENCH_SETTINGS_PATH, { throwIfNoEntry: false })),
      }),
  },
]
