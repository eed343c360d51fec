/*
 * Module hooks that let Node run the TypeScript sources: `resolve` turns a relative or file:
 * import of a missing .js file into its .ts neighbour, and `load` compiles that in memory.
 */
import { existsSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { transformWithOxc } from 'vite'

const isOwnFile = (specifier) => specifier.startsWith('.') || specifier.startsWith('file:')

/** Where the built app has a compiled file, the sources have one to compile. */
export function resolve(specifier, context, next) {
  if (!isOwnFile(specifier) || !specifier.endsWith('.js')) return next(specifier, context)
  const url = new URL(specifier, context.parentURL)
  return next(existsSync(url) ? specifier : url.href.replace(/\.js$/, '.ts'), context)
}

export async function load(url, context, next) {
  if (!url.endsWith('.ts')) return next(url, context)
  const path = fileURLToPath(url)
  const { code } = await transformWithOxc(readFileSync(path, 'utf8'), path)
  // `shortCircuit` is required because `next` isn't called here.
  return { format: 'module', source: code, shortCircuit: true }
}
