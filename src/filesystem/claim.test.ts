/*
 * Lets two separate processes compete for one claim at the same time and expects each to answer 0.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { callInOwnProcess } from '../../test/ownProcess.ts'
import { withTempFolder } from './tempFolder.ts'

test('two processes never hold one claim at once, however quickly it passes between them', () =>
  withTempFolder('pellucrane-claims-', async (home) => {
    const script = new URL('../../test/claimInTurns.ts', import.meta.url)
    // Claiming this also locks takes.lock beside the folder; the extra level keeps that inside the
    // temporary home.
    const path = join(home, 'takes', 'one.lock')
    const claimers = [1, 2].map(() => callInOwnProcess(script, 'claimInTurns', path, 800))
    expect(await Promise.all(claimers)).toEqual([0, 0])
  }))
