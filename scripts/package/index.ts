/*
 * Gathers in a temporary folder what the package needs beyond the checkout, writes the packager's
 * options there too, and runs the packager on them through npx. The additions must lie there
 * before the packager starts, because the options name their `app` and `resources` folders as
 * sources. The packager's status becomes that of this command, and whatever throws is told as a
 * message, with status 1.
 */
import { spawnSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { currentProduct } from '../../src/app/product.ts'
import { CRASH_REPORT_ADDRESS_FILE } from '../../src/diagnostics/crashReports.ts'
import { readJsonFile } from '../../src/filesystem/jsonFile.ts'
import { withTempFolder } from '../../src/filesystem/tempFolder.ts'
import { errorMessage } from '../../src/shared/errorMessage.ts'
import { requireWholeSettings } from '../publish-build.ts'
import { describeBuild } from './describeBuild.ts'
import { packHelperTools } from './helperTools.ts'
import { type CommonOptions, packagingOptions } from './options.ts'

// Packages the desktop app of the product that PELLUCRANE_APP names; `--release` for everyone, else for a trial.

/** It brings 90 MB of its own, so only who packages gets it. */
const PACKAGER = 'electron-builder@26.18.1'

const root = process.cwd()
const isRelease = process.argv.includes('--release')
const product = currentProduct()

try {
  // A build for a trial may still hold placeholders, so it skips this.
  if (isRelease) requireWholeSettings()
  await withTempFolder('pellucrane-package-', async (additions) => {
    describeBuild(root, join(additions, 'app'), { app: product.id, release: isRelease })
    await packHelperTools(root, join(additions, 'resources', 'bin'))
    const { CRASH_REPORT_DSN } = process.env
    if (CRASH_REPORT_DSN) {
      // The folder `resources` exists by now, since `packHelperTools` has just made
      // `resources/bin`.
      writeFileSync(join(additions, 'resources', CRASH_REPORT_ADDRESS_FILE), CRASH_REPORT_DSN)
    }
    const { build } = readJsonFile(join(root, 'package.json')) as { build: CommonOptions }
    const options = join(additions, 'options.json')
    writeFileSync(options, JSON.stringify(packagingOptions(build, { product, isRelease, additions })))
    const args = ['--yes', PACKAGER, '--mac', '--arm64', '--publish', 'never', '--config', options]
    const { status, error } = spawnSync('npx', args, { stdio: 'inherit' })
    if (error) throw error
    // The status is null when a signal ended the packager, which counts as a failure.
    process.exitCode = status ?? 1
  })
} catch (error) {
  console.error(errorMessage(error))
  process.exitCode = 1
}
