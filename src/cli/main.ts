import { loadProFeaturesIfPro } from '../app/proFeatures.ts'
import { setStrayLogAside } from '../database/strayLog.ts'
import { logger } from '../diagnostics/logger.ts'
import { WORKBENCH_INDEX_DB_PATH } from '../filesystem/paths.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { runWatcher } from '../watch/runWatcher.ts'
import { runAnalyzeCommand } from './analyze.ts'
import { formatDoctorReport, runDoctor } from './doctor.ts'
import { runMemoInspectCommand, runMemoPlayCommand, runMemosListCommand } from './memos.ts'
import { runRefrainScanCommand } from './refrainScan.ts'
import { runStemsSeparateCommand } from './stems.ts'
import { runSyncIngestCommand } from './syncIngest.ts'
import { runTitleBenchmarkCommand } from './titleBenchmark.ts'
import { runTitlesWritebackTestCommand } from './titlesWriteback.ts'
import { runWatchInstallCommand, runWatchStatusCommand, runWatchUninstallCommand } from './watch.ts'

const COMMANDS = new Map<string, (args: string[]) => Promise<void>>([
  ['doctor', async () => console.log(formatDoctorReport(await runDoctor()))],
  ['memos:list', runMemosListCommand],
  ['memo:inspect', runMemoInspectCommand],
  ['memo:play', runMemoPlayCommand],
  ['analyze:run', runAnalyzeCommand],
  ['title:benchmark', runTitleBenchmarkCommand],
  ['title:refrain-scan', runRefrainScanCommand],
  ['stems:separate', runStemsSeparateCommand],
  ['titles:writeback-test', runTitlesWritebackTestCommand],
  ['sync:ingest', runSyncIngestCommand],
  ['watch:run', runWatcher],
  ['watch:install', runWatchInstallCommand],
  ['watch:uninstall', runWatchUninstallCommand],
  ['watch:status', runWatchStatusCommand],
])

/**
 * Left to itself, a signal would end the process without its tools, and leave the sound that they were given. A plain exit
 * while the title model writes would be reported as a crash.
 */
function endWithTools() {
  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    process.once(signal, () => {
      process.emit('exit', 0)
      process.kill(process.pid, signal)
    })
  }
}

const listCommands = () => console.error(`Available commands: ${[...COMMANDS.keys()].join(', ')}`)

async function run([name, ...args]: string[]) {
  const command = COMMANDS.get(name ?? '')
  // Whoever asks for help wants to read, not to act.
  if (command && args.includes('--help')) return listCommands()

  // As the app does when it starts: a command may be the first to open the index.
  setStrayLogAside(WORKBENCH_INDEX_DB_PATH)
  await loadProFeaturesIfPro()
  if (!command) {
    console.error(`Unknown command: ${name ?? '(none)'}`)
    listCommands()
    process.exitCode = 1
    return
  }
  // The watcher sees to its own end.
  if (command !== runWatcher) endWithTools()
  await command(args)
}

try {
  await run(process.argv.slice(2))
} catch (error) {
  logger.error('cli.uncaught_error', { message: errorMessage(error) })
  process.exitCode = 1
}
