import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { BUILD_INFO_FILE, findBuildInfo } from '../../src/app/buildInfo.ts'
import type { ProductId } from '../../src/app/product.ts'

/** Tells the packaged app what it is. Told without a commit, the app doesn't believe it, and Pro starts as the music app. */
export function describeBuild(root: string, appFolder: string, build: { app: ProductId; release: boolean }) {
  const { commit, dirty } = findBuildInfo(root)
  if (!commit) {
    throw new Error(
      `git finds no commit in ${root}, and without one the packaged app doesn't know which product it is.\nPackage a clone of the project, then run this command again.`,
    )
  }
  const folder = join(appFolder, 'dist')
  mkdirSync(folder, { recursive: true })
  const info = { commit, dirty, ...build, builtAt: new Date().toISOString() }
  writeFileSync(join(folder, BUILD_INFO_FILE), JSON.stringify(info))
}
