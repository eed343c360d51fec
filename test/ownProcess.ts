import { fileURLToPath } from 'node:url'
import { errorTail, runChild } from '../src/runtime/runChild.ts'

const CALL = `
  const { runnerImport } = await import('vite')
  const [file, name, args] = process.argv.slice(1)
  const { module } = await runnerImport(file)
  process.stdout.write(JSON.stringify(await module[name](...JSON.parse(args))))
`

/** Calls a function that a source file exports, in a process of its own. Arguments and answer travel as JSON. */
export async function callInOwnProcess(file: URL, name: string, ...args: unknown[]): Promise<unknown> {
  const child = await runChild(process.execPath, [
    '--input-type=module',
    '--eval',
    CALL,
    fileURLToPath(file),
    name,
    JSON.stringify(args),
  ])
  if (child.code !== 0) throw new Error(errorTail(child.stderr))
  // Before the answer stand the lines that were logged.
  return JSON.parse(child.stdout.toString('utf8').split('\n').at(-1) ?? '')
}
