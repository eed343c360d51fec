/*
 * Publishes a disk image of the desktop app: it packages the app unless told not to, makes sure
 * that it is notarized, uploads the image, and puts an entry for it at the front of the product's
 * list in the store. `publishTargets` decides by product where all of this lies, and the packaging
 * scripts share it, so both sides agree on names and folders. The image goes up before the list
 * does, so a failure in between leaves an unlisted file and not an entry that leads nowhere. Other
 * scripts import from here, so `main` starts only when this is the script being run.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync, realpathSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { ProductId } from '../src/app/product.ts'
import { readJsonFile } from '../src/filesystem/jsonFile.ts'
import { repoRoot } from '../src/filesystem/repoRoot.ts'
import { sha256File as sha256Of } from '../src/filesystem/sha256File.ts'
import { withTempFolder } from '../src/filesystem/tempFolder.ts'
import { runChild } from '../src/runtime/runChild.ts'
import { ADDRESSES } from '../src/shared/buildSettings.ts'
import { errorMessage } from '../src/shared/errorMessage.ts'
import { isRecord } from '../src/shared/isRecord.ts'

const ROOT = repoRoot(new URL('../src/api/main.ts', import.meta.url).href)
const ENDPOINT = 'https://nyc3.digitaloceanspaces.com'
const REGION = 'nyc3'
const BUCKET = 'pellucrane'
/** The name under which the Mac's keychain holds what signs in to the notary. */
const NOTARY_PROFILE = 'pellucrane-notary'
/**
 * The most characters of a complaint by `aws` that an error message repeats.
 */
const REASON_CHARS = 300

/** Newest first. */
export interface BuildManifest {
  builds: BuildManifestEntry[]
}

/**
 * One published image. Within a list that `addToManifest` has extended, the newest entry shares
 * neither its `id` nor its `sha256` with another. `key` is the whole path in the bucket, while
 * `fileName` is its last part.
 */
export interface BuildManifestEntry {
  id: string
  version: string
  commit: string
  builtAt: string
  bytes: number
  sha256: string
  key: string
  fileName: string
  notes: string
  minimumSystemVersion: string
  arch: 'arm64'
  app: ProductId
}

/** Where a product's builds come from and go to. Each has a list of its own, so no page offers the other's. */
export function publishTargets(app: ProductId, version: string) {
  // `fileName` is what the packager leaves in `releaseDir`. The uploaded name begins with
  // `downloadStem` as well but also bears the commit, so builds of one version can lie side by
  // side.
  return app === 'pro'
    ? {
        prefix: 'builds-pro/',
        manifestKey: 'builds-pro/index.json',
        fileName: `PelluCrane-Pro-${version}-arm64.dmg`,
        downloadStem: 'PelluCrane-Pro',
        releaseDir: 'release-pro',
        appBundle: 'PelluCrane Pro.app',
        buildScript: 'app:dist:pro',
      }
    : {
        prefix: 'builds/',
        manifestKey: 'builds/index.json',
        fileName: `Pellucrane-${version}-arm64.dmg`,
        downloadStem: 'Pellucrane',
        releaseDir: 'release',
        appBundle: 'PelluCrane.app',
        buildScript: 'app:dist',
      }
}

const shortCommit = (commit: string) => commit.slice(0, 7)

/**
 * Version 1.4.0 at a commit that starts with 0123456789 gives `1.4.0-0123456`. A commit that is
 * already short stays as it is.
 */
export const buildId = (version: string, commit: string) => `${version}-${shortCommit(commit)}`

export const objectKeyFor = (id: string, fileName: string, prefix = 'builds/') => `${prefix}${id}/${fileName}`

/** The same disk image published twice, under whatever name, is one build. */
export const addToManifest = ({ builds }: BuildManifest, entry: BuildManifestEntry): BuildManifest => ({
  builds: [entry, ...builds.filter(({ id, sha256 }) => id !== entry.id && sha256 !== entry.sha256)],
})

/**
 * Reads lines of the form NAME=value. Names consist of capitals, digits and underscores; other
 * lines are skipped. The last of several equal names wins, and a file that doesn't exist gives no
 * settings.
 */
export function readDotEnv(file: string): Record<string, string> {
  if (!existsSync(file)) return {}
  const lines = readFileSync(file, 'utf8').split('\n')
  return Object.fromEntries(
    lines.flatMap((line) => {
      // The `s` flag lets the dot match the carriage return that splitting leaves on lines from
      // Windows. Without it such lines wouldn't match at all; `trim` then removes the character.
      const [, name, value = ''] = /^\s*([A-Z\d_]+)\s*=(.*)$/s.exec(line) ?? []
      return name ? [[name, value.trim().replace(/^["']|["']$/g, '')]] : []
    }),
  )
}

const runAws = (args: readonly string[], env: NodeJS.ProcessEnv, input = '') =>
  runChild('aws', ['--endpoint-url', ENDPOINT, ...args], { env, input })

/** Its keys reach the command only through the environment, which no message tells. */
function awsFailure(args: readonly string[], stderr: string) {
  // Names just the first two words, as in "aws s3 cp failed", and leaves out the paths.
  return new Error(`aws ${args[0]} ${args[1]} failed: ${stderr.trim().slice(0, REASON_CHARS)}`)
}

/**
 * Turns a failed command into an error. `fetchManifest` uses `runAws` directly, because it has to
 * tell a list that is missing from other failures.
 */
export async function aws(args: readonly string[], env: NodeJS.ProcessEnv, input?: string) {
  const { code, stdout, stderr } = await runAws(args, env, input)
  if (code !== 0) throw awsFailure(args, stderr)
  return stdout.toString('utf8')
}

/**
 * Looks no further than `builds` being an array; the entries aren't checked.
 */
const isManifest = (value: unknown): value is BuildManifest => isRecord(value) && Array.isArray(value.builds)

/** Only where there is no list yet does a new one begin: after any other failure it would take the place of the old one. */
async function fetchManifest(address: string, file: string, env: NodeJS.ProcessEnv): Promise<BuildManifest> {
  const args = ['s3', 'cp', address, file]
  const { code, stderr } = await runAws(args, env)
  if (code !== 0 && !/\(404\)|NoSuchKey/.test(stderr)) throw awsFailure(args, stderr)
  const manifest = readJsonFile(file)
  // Whatever holds no such array counts as an empty list.
  return isManifest(manifest) ? manifest : { builds: [] }
}

/**
 * Gives the full hash. Running in `root` makes a relative revision such as `HEAD~2` count from the
 * checkout that is published.
 */
async function resolveCommit(root: string, revision: string) {
  // A tag may be an object of its own, and an option would be answered with itself.
  const args = ['rev-parse', '--verify', `${revision}^{commit}`]
  const { code, stdout, stderr } = await runChild('git', args, { cwd: root })
  if (code !== 0) throw new Error(`git found no commit "${revision}": ${stderr.trim()}`)
  return stdout.toString('utf8').trim()
}

/** Signs and notarizes, too, which takes minutes: whoever waits sees how far it is. */
function build(root: string, script: string) {
  // A profile that is already set in the environment takes precedence over the usual one.
  const env = { ...process.env, APPLE_KEYCHAIN_PROFILE: process.env.APPLE_KEYCHAIN_PROFILE ?? NOTARY_PROFILE }
  const { status, error } = spawnSync('npm', ['run', script], { cwd: root, env, stdio: 'inherit' })
  if (error) throw error
  // A script that was ended by a signal has the status null, so it fails here as well.
  if (status !== 0) throw new Error(`npm run ${script} failed`)
}

/** Gatekeeper would refuse anything less on a Mac that never saw the app. */
async function requireNotarized(app: string) {
  const verdict = await runChild('spctl', ['-a', '-vv', '-t', 'exec', app])
  // Both outputs are searched, so it doesn't matter which one carries the verdict. Capitals count:
  // "Unnotarized Developer ID" doesn't contain these words.
  if (!`${verdict.stdout}${verdict.stderr}`.includes('Notarized Developer ID')) {
    throw new Error('The app is not notarized; not uploading')
  }
  // The ticket is asked for separately, since an app can be notarized without having it attached.
  // Attached, it lets a Mac check the app while offline.
  const ticket = await runChild('xcrun', ['stapler', 'validate', app])
  if (ticket.code !== 0) throw new Error('The notarization ticket is not stapled; not uploading')
}

/** Others could neither read the terms, share nor get help at a placeholder. */
export function requireWholeSettings() {
  const placeholders = Object.values(ADDRESSES).filter((address) => /\.example(?:[:/]|$)/.test(address))
  if (placeholders.length === 0) return
  throw new Error(
    `No build is for others yet: src/shared/buildSettings.ts has only placeholders for ${placeholders.join(', ')}`,
  )
}

/**
 * The environment for `aws`, with the keys from the checkout's own file. They come after
 * `process.env`, so they replace keys that the shell may have set. An empty key counts as missing.
 */
function storeEnv(root: string): NodeJS.ProcessEnv {
  const { SPACES_ADMIN_KEY, SPACES_ADMIN_SECRET } = readDotEnv(join(root, 'control-plane', '.env'))
  if (!SPACES_ADMIN_KEY || !SPACES_ADMIN_SECRET) {
    throw new Error('SPACES_ADMIN_KEY / SPACES_ADMIN_SECRET missing in control-plane/.env')
  }
  return {
    ...process.env,
    AWS_ACCESS_KEY_ID: SPACES_ADMIN_KEY,
    AWS_SECRET_ACCESS_KEY: SPACES_ADMIN_SECRET,
    AWS_DEFAULT_REGION: REGION,
  }
}

/** What stands after an option's name: the empty text when nothing does, undefined without the option. */
function optionIn(args: readonly string[], name: string) {
  const at = args.indexOf(name)
  // The next word is taken whatever it is: in `--commit --notes`, the commit is "--notes".
  return at < 0 ? undefined : (args[at + 1] ?? '')
}

function readPackage(root: string) {
  const file = readJsonFile(join(root, 'package.json'))
  // Renamed, because `build` is already the function that runs the packaging script.
  const { version, build: packaging }: Record<string, unknown> = isRecord(file) ? file : {}
  const mac = isRecord(packaging) && isRecord(packaging.mac) ? packaging.mac : {}
  return { version: String(version), minimumSystemVersion: String(mac.minimumSystemVersion ?? '26.0') }
}

/**
 * The cheap checks come first: product, addresses and commit are settled before the build, which
 * takes minutes. The image and its notarization are checked before the store's keys are read, and
 * nothing is uploaded until all of this has passed.
 */
export async function main(args: readonly string[] = process.argv.slice(2), root = ROOT) {
  const app = optionIn(args, '--app') ?? 'music'
  // Beyond refusing other names, this narrows the type of `app` to a product's id for the calls
  // below.
  if (app !== 'music' && app !== 'pro') throw new Error(`--app must be music or pro, not "${app}"`)
  requireWholeSettings()
  const { version, minimumSystemVersion } = readPackage(root)
  const targets = publishTargets(app, version)
  const revision = optionIn(args, '--commit')
  const commit = shortCommit(await resolveCommit(root, revision ?? 'HEAD'))
  if (!args.includes('--no-build')) {
    console.log(`Building ${targets.downloadStem} ${version} at ${commit} (signed and notarized)…`)
    build(root, targets.buildScript)
  } else if (revision === undefined) {
    console.log(
      `Note: tagging the existing DMG with HEAD (${commit}); pass --commit if it was built from elsewhere.`,
    )
  }

  const image = join(root, targets.releaseDir, targets.fileName)
  if (!existsSync(image)) throw new Error(`No DMG at ${image}; run without --no-build`)
  await requireNotarized(join(root, targets.releaseDir, 'mac-arm64', targets.appBundle))
  const env = storeEnv(root)

  const id = buildId(version, commit)
  const fileName = `${targets.downloadStem}-${id}-arm64.dmg`
  // Size and checksum are taken from the local image, ahead of its upload.
  const entry: BuildManifestEntry = {
    id,
    version,
    commit,
    builtAt: new Date().toISOString(),
    bytes: statSync(image).size,
    sha256: await sha256Of(image),
    key: objectKeyFor(id, fileName, targets.prefix),
    fileName,
    notes: optionIn(args, '--notes') ?? '',
    minimumSystemVersion,
    arch: 'arm64',
    app,
  }
  console.log(
    `Uploading ${targets.fileName} as ${fileName} (${(entry.bytes / 1e6).toFixed(1)} MB), build ${id}…`,
  )
  const inBucket = (key: string) => `s3://${BUCKET}/${key}`
  await aws(['s3', 'cp', image, inBucket(entry.key), '--content-type', 'application/x-apple-diskimage'], env)

  // One file serves both ways: the present list is fetched into it, then the merged one is written
  // over it and sent back to the same address.
  const manifest = await withTempFolder('pellucrane-builds-', async (folder) => {
    const file = join(folder, 'index.json')
    const address = inBucket(targets.manifestKey)
    const merged = addToManifest(await fetchManifest(address, file, env), entry)
    writeFileSync(file, JSON.stringify(merged, null, 2))
    // `no-store` keeps caches from holding the list, so a reader gets the newest one.
    const headers = ['--content-type', 'application/json', '--cache-control', 'no-store']
    await aws(['s3', 'cp', file, address, ...headers], env)
    return merged
  })
  console.log(
    `Published ${targets.downloadStem} ${version} (${commit}), ${manifest.builds.length} build(s) listed.`,
  )
}

/**
 * The path is resolved because the script may be started through a link, while `import.meta.url`
 * names the real file. Without a script path the first part is already false, and `realpathSync`
 * isn't called.
 */
const isStarted = process.argv[1] && import.meta.url === pathToFileURL(realpathSync(process.argv[1])).href

if (isStarted) {
  await main().catch((error) => {
    console.error(errorMessage(error))
    // Sets the status without ending the process at once, so output that is still pending can be
    // written.
    process.exitCode = 1
  })
}
