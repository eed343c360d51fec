import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { makeTempFolder, removeFolder } from '../src/filesystem/tempFolder.ts'
import { ADDRESSES } from '../src/shared/buildSettings.ts'
import { useStandIns } from '../test/standIns.ts'
import { type BuildManifestEntry, main, readDotEnv } from './publish-build.ts'

const VERSION = '1.4.0'

/** Packages a disk image of the words in `what-to-build`, as the real command would leave it behind. */
const PACKAGING = [
  'mkdir -p release/mac-arm64/PelluCrane.app/Contents',
  `cp what-to-build release/Pellucrane-${VERSION}-arm64.dmg`,
  "printf 'Notarized Developer ID' > release/mac-arm64/PelluCrane.app/signature",
  'touch release/mac-arm64/PelluCrane.app/Contents/CodeResources',
].join(' && ')

// `main` refuses placeholders, so each address gets an ordinary one. The shared object is changed
// in place because `publish-build.ts` reads the same one, and doing it before each test also
// undoes what an earlier test has set.
beforeEach(() => {
  for (const name of Object.keys(ADDRESSES)) Object.assign(ADDRESSES, { [name]: `${name}.pellucrane.org` })
})

/** A checkout to publish from, and the store it publishes to. */
function useCheckout({ scripts = { 'app:dist': PACKAGING } }: { scripts?: Record<string, string> } = {}) {
  const root = makeTempFolder('pellucrane-test-publish-')
  onTestFinished(() => removeFolder(root))
  const standIns = useStandIns()
  // Silences the messages and keeps them, so that `said` can give them back in order.
  const say = vi.spyOn(console, 'log').mockImplementation(() => {})
  onTestFinished(() => say.mockRestore())

  const write = (name: string, text: string) => writeFileSync(join(root, name), text)
  const git = (...args: string[]) => {
    // Given with each call, so that commits work on a machine where git knows no name.
    const identity = ['-c', 'user.name=Test', '-c', 'user.email=test@example.org']
    return execFileSync('git', [...identity, ...args], { cwd: root, encoding: 'utf8' }).trim()
  }
  const commit = (message: string) => {
    git('commit', '-q', '--allow-empty', '-m', message)
    // Seven characters, as `shortCommit` cuts them, so the result can be compared with the list.
    return git('rev-parse', 'HEAD').slice(0, 7)
  }
  write('package.json', JSON.stringify({ name: 'checkout', version: VERSION, scripts }))
  write('what-to-build', 'a disk image')
  mkdirSync(join(root, 'control-plane'))
  // One value has quotes and the other has spaces around its equals sign; `readDotEnv` has to cope
  // with both.
  write('control-plane/.env', 'SPACES_ADMIN_KEY="admin"\nSPACES_ADMIN_SECRET = secret\n')
  git('init', '-q')

  const stored = (key: string) => join(standIns.state, 's3', 'pellucrane', key)
  return {
    ...{ root, write, git, commit, standIns, stored },
    // Leaves the same files as `npm run app:dist` would here, without npm, for use with
    // `--no-build`.
    pack: () => execFileSync('sh', ['-c', PACKAGING], { cwd: root }),
    publish: (...args: string[]) => main(args, root),
    said: () => say.mock.calls.map(([line]) => line),
    builds: (): BuildManifestEntry[] => JSON.parse(readFileSync(stored('builds/index.json'), 'utf8')).builds,
    removeApp: (part: string) => rmSync(join(root, 'release/mac-arm64/PelluCrane.app', part)),
  }
}

test('a build is packaged, uploaded and listed first', async () => {
  const { commit, publish, said, builds, stored } = useCheckout()
  const first = commit('First')
  await publish('--notes', 'Try the tuner')

  const fileName = `Pellucrane-${VERSION}-${first}-arm64.dmg`
  const id = `${VERSION}-${first}`
  const key = `builds/${id}/${fileName}`
  // The text "a disk image" has 12 characters, hence the 12 bytes here and the 0.0 MB in the
  // message below.
  expect(builds()).toEqual([
    {
      id,
      version: VERSION,
      commit: first,
      builtAt: expect.stringMatching(/^\d{4}-.*Z$/),
      bytes: 12,
      sha256: createHash('sha256').update('a disk image').digest('hex'),
      key,
      fileName,
      notes: 'Try the tuner',
      minimumSystemVersion: '26.0',
      arch: 'arm64',
      app: 'music',
    },
  ])
  expect(readFileSync(stored(key), 'utf8')).toBe('a disk image')
  const headers = readFileSync(stored('builds/index.json.headers'), 'utf8').trim()
  expect(headers).toBe('--content-type application/json --cache-control no-store')
  expect(said()).toEqual([
    `Building Pellucrane ${VERSION} at ${first} (signed and notarized)…`,
    `Uploading Pellucrane-${VERSION}-arm64.dmg as ${fileName} (0.0 MB), build ${id}…`,
    `Published Pellucrane ${VERSION} (${first}), 1 build(s) listed.`,
  ])
})

test('a commit and a disk image are listed once, as they were published last', async () => {
  const { commit, pack, publish, said, builds, write } = useCheckout()
  // Makes a new image of the given text, publishes it and returns the commits in the order of the
  // list.
  const publishNext = async (image: string, ...args: string[]) => {
    write('what-to-build', image)
    pack()
    await publish('--no-build', ...args)
    return builds().map((build) => build.commit)
  }
  const first = commit('First')
  expect(await publishNext('one')).toEqual([first])
  expect(said()[0]).toBe(
    `Note: tagging the existing DMG with HEAD (${first}); pass --commit if it was built from elsewhere.`,
  )
  const second = commit('Second')
  expect(await publishNext('two')).toEqual([second, first])
  const third = commit('Third')
  // The image is still "two", so the entry of the second commit has the same checksum and gives
  // way to the third.
  expect(await publishNext('two')).toEqual([third, first])
  // Three commits were made, so `HEAD~2` is the first. Its old entry has the same id and goes, and
  // the new one moves to the front: first, third.
  expect(await publishNext('three', '--commit', 'HEAD~2')).toEqual([first, third])
})

test('what Gatekeeper would refuse is never uploaded', async () => {
  const { commit, pack, publish, removeApp, stored, write } = useCheckout()
  commit('First')
  await expect(publish('--no-build')).rejects.toThrow(/^No DMG at .*; run without --no-build$/)
  pack()

  // The signature is still good here, so the first check passes and the missing ticket is what
  // stops the upload.
  removeApp('Contents/CodeResources')
  await expect(publish('--no-build')).rejects.toThrow('The notarization ticket is not stapled; not uploading')
  // This differs from the accepted words by little more than a small "n", so the comparison must
  // heed capitals.
  write('release/mac-arm64/PelluCrane.app/signature', 'Unnotarized Developer ID')
  await expect(publish('--no-build')).rejects.toThrow('The app is not notarized; not uploading')
  removeApp('signature')
  await expect(publish('--no-build')).rejects.toThrow('The app is not notarized; not uploading')
  // The empty key stands for the folder of the bucket itself, which doesn't exist before something
  // is uploaded.
  expect(existsSync(stored(''))).toBe(false)
})

test('a list that could not be fetched is never replaced', async () => {
  const { commit, pack, publish, builds, standIns, stored, write } = useCheckout()
  commit('First')
  pack()
  await publish('--no-build')
  const listed = builds()
  commit('Second')
  standIns.answer('aws', 'Could not connect to the endpoint URL')
  await expect(publish('--no-build')).rejects.toThrow(
    'aws s3 cp failed: fatal error: Could not connect to the endpoint URL',
  )
  expect(builds()).toEqual(listed)

  rmSync(join(standIns.state, 'aws.answer'))
  // This is valid JSON, but its `builds` is no array. It counts as no list, and publishing begins
  // a new one with a single entry.
  writeFileSync(stored('builds/index.json'), '{"builds": "none"}')
  await publish('--no-build')
  expect(builds()).toHaveLength(1)
  write('control-plane/.env', 'SPACES_ADMIN_KEY=admin\n')
  await expect(publish('--no-build')).rejects.toThrow(
    'SPACES_ADMIN_KEY / SPACES_ADMIN_SECRET missing in control-plane/.env',
  )
})

test('a publication that is not wholly told does not begin', async () => {
  const { commit, publish, stored } = useCheckout({ scripts: { 'app:dist': 'exit 3' } })
  commit('First')
  // With nothing after it, the option has the empty text as its value, which differs from leaving
  // it out: that would mean music.
  await expect(publish('--app')).rejects.toThrow('--app must be music or pro, not ""')
  await expect(publish('--app', 'constructor')).rejects.toThrow('--app must be music or pro')
  // The word after an option is its value even if it looks like another option, so git is asked
  // for a commit called "--notes".
  await expect(publish('--commit', '--notes')).rejects.toThrow('git found no commit "--notes"')
  await expect(publish()).rejects.toThrow('npm run app:dist failed')
  // The script still fails in this checkout, so getting this message instead shows that addresses
  // are checked before anything is built.
  ADDRESSES.support = 'support@pellucrane.example'
  await expect(publish()).rejects.toThrow('only placeholders for support@pellucrane.example')
  expect(existsSync(stored(''))).toBe(false)
})

test('settings are read from a .env file as they stand there', () => {
  const { root, write } = useCheckout()
  // The comment and the name in small letters are skipped, line ends from Windows are cut off, a
  // quote at one end alone is removed too, and the later `TWICE` wins.
  write('.env', '# A comment\r\nTWICE=1\n lower=x\n QUOTED = "a = b" \r\nONE_END=\'x\nTWICE=2\n')
  expect(readDotEnv(join(root, '.env'))).toEqual({ TWICE: '2', QUOTED: 'a = b', ONE_END: 'x' })
  expect(readDotEnv(join(root, 'none'))).toEqual({})
})
