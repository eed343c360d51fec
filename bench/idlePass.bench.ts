import { fileURLToPath } from 'node:url'
import { errorTail, runChild } from '../src/runtime/runChild.ts'
import { RECORDINGS, withFilledHome } from './largeLibrary.ts'

const ROUNDS = 30

export default [
  {
    name: `a processing pass that finds nothing to do, in a library of ${RECORDINGS}`,
    limitName: 'listing the library once',
    aim: 1.5,
    run: () =>
      withFilledHome(async ({ home, store }) => {
        const script = fileURLToPath(new URL('./idlePass.js', import.meta.url))
        const { code, stdout, stderr } = await runChild(process.execPath, [script, String(ROUNDS)], {
          env: { ...process.env, PELLUCRANE_HOME: home, PELLUCRANE_SYNCED_STORE_DIR: store },
        })
        if (code !== 0) throw new Error(errorTail(stderr))
        return JSON.parse(stdout.toString('utf8').trim().split('\n').at(-1) ?? '')
      }),
  },
]
