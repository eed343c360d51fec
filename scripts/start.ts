import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { WORKBENCH_HOME } from '../src/filesystem/paths.ts'
import { isMac } from '../src/runtime/hostPlatform.ts'
import { loadLocalEnv } from '../src/settings/env.ts'
import { makeSampleLibrary } from './sample-library/sampleLibrary.ts'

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

loadLocalEnv()
if (!isMac()) process.env.PELLUCRANE_SYNCED_STORE_DIR ||= await sampleLibrary()

// Loaded only now: where the recordings lie is fixed as soon as their module is.
const { formatDoctorReport, runDoctor } = await import('../src/cli/doctor.ts')
console.log(`${formatDoctorReport(await runDoctor())}\n`)
await import('../src/api/main.ts')
