import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { resolve } from 'node:path'

/** Notes each file that this process opens from now on. What SQLite and other programs open isn't among them. */
export function noteOpenedFiles() {
  const opened = new Set<string>()
  const apply = (open: (...args: never[]) => unknown, self: unknown, args: unknown[]) => {
    if (typeof args[0] === 'string') opened.add(resolve(args[0]))
    return Reflect.apply(open, self, args)
  }
  for (const name of ['open', 'openSync', 'readFile', 'readFileSync'] as const) {
    Object.assign(fs, { [name]: new Proxy(fs[name], { apply }) })
  }
  for (const name of ['open', 'readFile'] as const) {
    Object.assign(fs.promises, { [name]: new Proxy(fs.promises[name], { apply }) })
  }
  syncBuiltinESMExports()
  return opened
}
