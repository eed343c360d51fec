import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { afterAll } from 'vitest'

// The home folder is fixed when its constants are first used, so each test file gets one of its own before it loads anything.
const home = mkdtempSync(join(tmpdir(), 'pellucrane-test-home-'))
process.env.PELLUCRANE_HOME = home
process.env.PELLUCRANE_PRODUCTION = '0'
// On a developer's Mac the default is their own recordings.
process.env.PELLUCRANE_SYNCED_STORE_DIR = join(home, 'no-voice-memos')
process.env.PELLUCRANE_SHARE_TMP_DIR = join(home, 'share')
process.env.PELLUCRANE_VIDEO_DIR = join(home, 'Downloads')
// Nor may a test ask their Notes: it's no Mac unless the test says so.
process.env.PELLUCRANE_PLATFORM = 'linux'
// Nor write into their Keychain.
process.env.PELLUCRANE_SHARE_KEY_FILE = join(home, 'share-key')
process.env.PELLUCRANE_CONTENT_KEY_FILE = join(home, 'content-key')
// macOS's own classifier and recogniser hear otherwise than the portable programs, which are the same on every machine.
// They lie outside the home folder, which many tests clear.
const tools = mkdtempSync(join(tmpdir(), 'pellucrane-test-tools-'))
for (const name of ['soundclassify', 'speechtranscribe']) {
  const main = join(import.meta.dirname, '..', 'dist', 'tools', name, 'main.js')
  const launcher = join(tools, name)
  writeFileSync(launcher, `#!/bin/sh\nexec '${process.execPath}' '${main}' "$@"\n`, { mode: 0o755 })
  process.env[`${name.toUpperCase()}_PATH`] = launcher
}
// Where launchd knows a developer's own watcher, the app starts none.
const commands = join(tools, 'commands')
mkdirSync(commands)
writeFileSync(join(commands, 'launchctl'), "#!/bin/sh\necho 'Could not find service' >&2\nexit 113\n", {
  mode: 0o755,
})
process.env.PATH = [commands, process.env.PATH].join(delimiter)
delete process.env.PELLUCRANE_APP
// The test models are work for one core. More would only wait for each other, and on a busy machine for many seconds.
process.env.OMP_THREAD_LIMIT = '1'
process.env.PELLUCRANE_TITLE_THREADS = '1'

afterAll(() => {
  for (const folder of [home, tools]) rmSync(folder, { recursive: true, force: true })
})
