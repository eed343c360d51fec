import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { inRoot } from './places.js'
import { run } from './run.js'

const filesIn = (folder) =>
  existsSync(folder)
    ? readdirSync(folder, { withFileTypes: true, recursive: true })
        .filter((entry) => entry.isFile())
        .map((entry) => join(entry.parentPath ?? entry.path, entry.name))
    : []

/** Compiles the sources when one of them was changed, added or removed since the last time. */
export async function build() {
  const configs = ['tsconfig.json', 'tsconfig.build.json'].map((name) => inRoot(name))
  const folders = JSON.parse(readFileSync(configs[0], 'utf8')).include.filter((name) => !name.includes('.'))
  const sources = folders
    .flatMap((name) => filesIn(inRoot(name)))
    .filter((path) => path.endsWith('.ts') && !path.endsWith('.test.ts'))
  const state = createHash('sha256')
  for (const path of [...configs, inRoot('node_modules', 'typescript', 'package.json'), ...sources.sort()]) {
    const { mtimeMs, size } = statSync(path)
    state.update(`${path} ${mtimeMs} ${size}\n`)
  }
  const stamp = state.digest('hex')
  const stampFile = inRoot('dist', 'sources.stamp')
  if (existsSync(stampFile) && readFileSync(stampFile, 'utf8') === stamp) return

  console.log('Compiling the sources')
  // Types are checked by `npm run types`; a type error in one file need not keep a developer from trying another.
  const tsc = inRoot('node_modules', 'typescript', 'bin', 'tsc')
  await run(process.execPath, [tsc, '-p', 'tsconfig.build.json', '--noCheck'], {
    cwd: inRoot(),
    advice: 'The sources could not be compiled. Mend what is said above, then run this command again.',
  })
  const current = new Set(sources.map((path) => relative(inRoot(), path)))
  for (const path of folders.flatMap((name) => filesIn(inRoot('dist', name)))) {
    const source = relative(inRoot('dist'), path).replace(/\.js(\.map)?$/, '.ts')
    if (!current.has(source)) rmSync(path)
  }
  writeFileSync(stampFile, stamp)
}
