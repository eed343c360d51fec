import { fork, spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { hasDisplay } from '../shell/host/chromiumDisplay.ts'
import { findChromium } from '../shell/host/chromiumPath.ts'
import { currentProduct } from '../src/app/product.ts'
import { WORKBENCH_HOME, WORKBENCH_LOGS_DIR } from '../src/filesystem/paths.ts'
import { isMac } from '../src/runtime/hostPlatform.ts'
import { loadLocalEnv } from '../src/settings/env.ts'
import { makeSampleLibrary } from './sample-library/sampleLibrary.ts'
import { isForTerminal } from './terminalLines.ts'
import { provideTrialModels } from './trialModels.ts'
import { whoAsksForAccess } from './whoAsksForAccess.ts'

const SAMPLE_RECORDINGS = 60

/** There is no Voice Memos here, so the app gets recordings to show. Made once, then kept. */
async function sampleLibrary() {
  const folder = join(WORKBENCH_HOME, 'sample-library')
  if (!existsSync(folder)) {
    console.log('Making a sample library (some seconds, once)')
    await makeSampleLibrary({ folder, count: SAMPLE_RECORDINGS })
  }
  return folder
}

/**
 * Private links need a server outside the app: a process of its own, which the app needn't wait for. Its port is always
 * the same one, since links name it.
 */
function servePrivateLinks() {
  if (process.env.PELLUCRANE_API_BASE) return
  const port = currentProduct().apiPort + 1
  process.env.PELLUCRANE_API_BASE = `http://127.0.0.1:${port}`
  const server = new URL('./localControlPlane.js', import.meta.url)
  const child = fork(server, [join(WORKBENCH_HOME, 'control-plane'), String(port)])
  child.unref()
  child.channel?.unref()
}

/**
 * The command is started in the checkout, which tells Electron what to run. Its own program is started, whose place the
 * package answers: the package's command would pass on a Control-C that the app has had already, and the second one kills it.
 */
function startInElectron() {
  const program: string = createRequire(import.meta.url)('electron')
  const electron = spawn(program, ['.', ...process.argv.slice(2)], { stdio: ['inherit', 'pipe', 'inherit'] })
  createInterface(electron.stdout).on('line', (line) => {
    if (isForTerminal(line)) console.log(line)
  })
  // Control-C reaches the app as well, which may still have something to say as it quits.
  process.on('SIGINT', () => {})
  electron.on('exit', (code) => {
    process.exitCode = code ?? 1
  })
}

function startInChromium() {
  process.stdout.write = new Proxy(process.stdout.write, {
    apply: (write, stream, args) => !isForTerminal(String(args[0])) || Reflect.apply(write, stream, args),
  })
  return import('../shell/main.ts')
}

loadLocalEnv()
if (!isMac()) {
  process.env.PELLUCRANE_SYNCED_STORE_DIR ||= await sampleLibrary()
  provideTrialModels()
  // A Mac has a Keychain for it.
  process.env.PELLUCRANE_SHARE_KEY_FILE ||= join(WORKBENCH_HOME, 'share-key')
}
servePrivateLinks()

// Loaded only now: where the recordings lie is fixed as soon as their module is.
const { formatDoctorReport, runDoctor } = await import('../src/cli/doctor.ts')
console.log(`${formatDoctorReport(await runDoctor())}\n`)
const hasWindow = isMac() || (hasDisplay() && findChromium())
if (hasWindow) console.log(`The app’s log: ${join(WORKBENCH_LOGS_DIR, 'app.log')}\n`)
if (isMac()) {
  console.log(`${whoAsksForAccess()}\n`)
  startInElectron()
} else if (hasWindow) await startInChromium()
else {
  const reason = hasDisplay() ? 'There is no Chromium here for a window' : 'There is no display here'
  console.log(`${reason}: open the address below in a browser.`)
  await import('../src/api/main.ts')
}
