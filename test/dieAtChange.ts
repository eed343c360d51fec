import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'

/**
 * Kills this process at one of its changes to files. Bytes on their way to a file are written by half then. Changes that go
 * past Node's own functions, as SQLite's do, count by calling what is answered.
 */
export function dieAtChange(fatal: number) {
  let changes = 0
  const countChange = (onFatal?: () => void) => {
    if (changes++ !== fatal) return
    onFatal?.()
    process.kill(process.pid, 'SIGKILL')
  }
  for (const name of ['openSync', 'writeSync', 'writeFileSync', 'renameSync', 'rmSync'] as const) {
    const apply = (change: (...args: never[]) => unknown, self: unknown, args: unknown[]) => {
      countChange(() => {
        const [file, bytes, offset, length, position] = args
        if (name === 'writeSync') {
          Reflect.apply(change, self, [file, bytes, offset, Math.floor(Number(length) / 2), position])
        }
      })
      return Reflect.apply(change, self, args)
    }
    Object.assign(fs, { [name]: new Proxy(fs[name], { apply }) })
  }
  syncBuiltinESMExports()
  return () => countChange()
}
