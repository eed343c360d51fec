import { existsSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { transformWithOxc } from 'vite'

/** Where the built app has a compiled file, the sources have one to compile. */
export function resolve(specifier, context, next) {
  const url = URL.canParse(specifier, context.parentURL) ? new URL(specifier, context.parentURL) : null
  const isMissing = url?.protocol === 'file:' && url.pathname.endsWith('.js') && !existsSync(url)
  return next(isMissing ? url.href.replace(/\.js$/, '.ts') : specifier, context)
}

export async function load(url, context, next) {
  if (!url.endsWith('.ts')) return next(url, context)
  const path = fileURLToPath(url)
  const { code } = await transformWithOxc(readFileSync(path, 'utf8'), path)
  return { format: 'module', source: code, shortCircuit: true }
}
