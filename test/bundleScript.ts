import { symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from 'vite'
import { type ChildOptions, runChild } from '../src/runtime/runChild.ts'

const CALL = `
  const [script, name, args] = process.argv.slice(1)
  await (await import(script))[name](...JSON.parse(args))
`

/**
 * Makes one file of plain JavaScript of a source, so that processes of their own start at once. The answered function calls
 * what the source exports, in such a process.
 */
export async function bundleScript(source: URL, outDir: string, options?: ChildOptions) {
  const output = { entryFileNames: 'script.mjs' }
  await build({
    configFile: false,
    logLevel: 'error',
    build: { ssr: fileURLToPath(source), outDir, rolldownOptions: { output } },
  })
  // The script looks for its packages from where it lies.
  symlinkSync(fileURLToPath(new URL('../node_modules', import.meta.url)), join(outDir, 'node_modules'))
  const script = join(outDir, 'script.mjs')
  return (name: string, ...args: unknown[]) =>
    runChild(
      process.execPath,
      ['--input-type=module', '--eval', CALL, script, name, JSON.stringify(args)],
      options,
    )
}
