/*
 * Compiles the TypeScript sources and builds the window, each only when its inputs differ from
 * those of the last good run. A hash of the inputs lies in a stamp file beside the output. Tests
 * are left out of the inputs, so changing one builds nothing.
 */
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

/** Does the work when one of these files was changed, added or removed since the last time. */
async function whenChanged(stampFile, files, work) {
  // Sorted, so the order in which folders are listed doesn't change the hash. Contents aren't
  // read: a new time alone is enough to do the work again.
  const state = createHash('sha256')
  for (const path of files.sort()) {
    const { mtimeMs, size } = statSync(path)
    state.update(`${path} ${mtimeMs} ${size}\n`)
  }
  const stamp = state.digest('hex')
  if (existsSync(stampFile) && readFileSync(stampFile, 'utf8') === stamp) return
  await work()
  // Comes after the work, so a failed run leaves the old stamp and the next one tries again.
  writeFileSync(stampFile, stamp)
}

const isTest = (path) => /\.test\.tsx?$/.test(path)

export async function buildSources() {
  const configs = ['tsconfig.json', 'tsconfig.build.json'].map((name) => inRoot(name))
  // Keeps the folders of `include`; a name with a dot, such as a single file's, is dropped.
  const folders = JSON.parse(readFileSync(configs[0], 'utf8')).include.filter((name) => !name.includes('.'))
  const sources = folders
    .flatMap((name) => filesIn(inRoot(name)))
    .filter((path) => path.endsWith('.ts') && !isTest(path))
  const compiler = inRoot('node_modules', 'typescript')
  await whenChanged(
    inRoot('dist', 'sources.stamp'),
    [...configs, join(compiler, 'package.json'), ...sources],
    async () => {
      console.log('Compiling the sources')
      // Types are checked by `npm run types`; a type error in one file need not keep a developer from trying another.
      await run(process.execPath, [join(compiler, 'bin', 'tsc'), '-p', 'tsconfig.build.json', '--noCheck'], {
        cwd: inRoot(),
        advice: 'The sources could not be compiled. Mend what is said above, then run this command again.',
      })
      const current = new Set(sources.map((path) => relative(inRoot(), path)))
      for (const path of folders.flatMap((name) => filesIn(inRoot('dist', name)))) {
        // Both `src/a.js` and `src/a.js.map` in dist lead back to `src/a.ts`; when that is gone,
        // they go too.
        const source = relative(inRoot('dist'), path).replace(/\.js(\.map)?$/, '.ts')
        if (!current.has(source)) rmSync(path)
      }
    },
  )
}

export async function buildWindow() {
  const page = inRoot('web', 'dist')
  // The output lies inside `web`. Counted as a source, it would change the hash with its own
  // build.
  const sources = [...filesIn(inRoot('web')), ...filesIn(inRoot('src', 'shared'))].filter(
    (path) => !path.startsWith(page) && !isTest(path),
  )
  const configs = ['vite.config.ts', 'tsconfig.json', 'package-lock.json'].map((name) => inRoot(name))
  await whenChanged(join(page, 'sources.stamp'), [...configs, ...sources], async () => {
    console.log('Building the window')
    await run(process.execPath, [inRoot('node_modules', 'vite', 'bin', 'vite.js'), 'build'], {
      cwd: inRoot(),
      advice: 'The window could not be built. Mend what is said above, then run this command again.',
    })
  })
}
