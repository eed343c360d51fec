/*
 * Times two passes that have nothing left to do, each in a child process on a freshly filled
 * library. The child gets the folders through its environment and the rounds as its argument, and
 * prints its times as JSON.
 */
import { fileURLToPath } from 'node:url'
import { errorTail, runChild } from '../src/runtime/runChild.ts'
import { RECORDINGS, withFilledHome } from './largeLibrary.ts'

const ROUNDS = 30

const measure = (name: string) => () =>
  withFilledHome(async ({ home, store }): Promise<{ ours: number; limit: number }> => {
    const script = fileURLToPath(new URL(name, import.meta.url))
    const { code, stdout, stderr } = await runChild(process.execPath, [script, String(ROUNDS)], {
      env: { ...process.env, PELLUCRANE_HOME: home, PELLUCRANE_SYNCED_STORE_DIR: store },
    })
    if (code !== 0) throw new Error(errorTail(stderr))
    // Whatever a pass prints before its last line is passed over. Without any output the parsing
    // throws, so a silent child can't count as a result.
    return JSON.parse(stdout.toString('utf8').trim().split('\n').at(-1) ?? '')
  })

export default [
  {
    name: `a processing pass that finds nothing to do, in a library of ${RECORDINGS}`,
    limitName: 'listing the library once',
    aim: 1.5,
    run: measure('./idlePass.js'),
  },
  {
    name: `a sync pass that finds nothing new, in a library of ${RECORDINGS}`,
    limitName: 'listing the library once',
    aim: 2,
    run: measure('./idleSync.js'),
  },
]
