import { join } from 'node:path'
import type { TestProject } from 'vitest/node'
import { makeSampleLibrary } from '../../scripts/sample-library/sampleLibrary.ts'
import { fillTempFolder, removeFolder } from '../../src/filesystem/tempFolder.ts'
import { errorTail, runChild } from '../../src/runtime/runChild.ts'

declare module 'vitest' {
  export interface ProvidedContext {
    /** A Voice Memos store that all whole-app tests read. */
    store: string
  }
}

const RECORDINGS = 5000

/** What is tried is the app as it's built, so the build has to be that of the sources. */
async function build() {
  const setup = await runChild(process.execPath, ['scripts/setup/index.js', '--for', 'test'])
  if (setup.code !== 0) throw new Error(errorTail(setup.stderr))
}

export default async function setUp({ provide }: TestProject) {
  const [folder] = await Promise.all([
    fillTempFolder('pellucrane-app-', async (made) => {
      await makeSampleLibrary({ folder: join(made, 'store'), count: RECORDINGS })
      return made
    }),
    build(),
  ])
  provide('store', join(folder, 'store'))
  return () => removeFolder(folder)
}
