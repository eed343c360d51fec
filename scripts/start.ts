import { existsSync } from 'node:fs'
import { appVersion, readBuildInfo } from '../src/app/buildInfo.ts'
import { resolveEdition } from '../src/app/edition.ts'
import { APP_DISPLAY_NAME, currentProduct } from '../src/app/product.ts'
import { WORKBENCH_HOME } from '../src/filesystem/paths.ts'
import {
  axrenameBin,
  demucsBin,
  ffmpegBin,
  soundclassifyBin,
  speechTranscribeBin,
  videomakeBin,
  whisperCppBin,
} from '../src/runtime/binaries.ts'
import { describeMachine } from '../src/runtime/hardware.ts'
import { isModelDownloaded, LOCAL_TITLE_MODEL_SPEC, listModelStatuses } from '../src/runtime/models.ts'
import { loadLocalEnv } from '../src/settings/env.ts'
import { getEffectiveSettings } from '../src/settings/settings.ts'

loadLocalEnv()

const { commit, dirty } = readBuildInfo()
const build = commit ? ` (${commit}${dirty ? ', with uncommitted changes' : ''})` : ''

const tools = {
  ffmpeg: ffmpegBin(),
  'whisper-cli': whisperCppBin(),
  soundclassify: soundclassifyBin(),
  speechtranscribe: speechTranscribeBin(),
  videomake: videomakeBin(),
  axrename: axrenameBin(),
  demucs: demucsBin(),
}
const models = [
  ...listModelStatuses(),
  { ...LOCAL_TITLE_MODEL_SPEC, downloaded: isModelDownloaded(LOCAL_TITLE_MODEL_SPEC.id), recommended: true },
]

const table = (rows: Record<string, unknown>) =>
  Object.entries(rows)
    .map(([name, value]) => `  ${name.padEnd(18)}${value}`)
    .join('\n')

console.log(`${APP_DISPLAY_NAME} ${appVersion()}${build}
${table({ product: currentProduct().id, edition: resolveEdition(), home: WORKBENCH_HOME, machine: describeMachine() })}

Settings in force
${table({ ...getEffectiveSettings() })}

Tools
${table(Object.fromEntries(Object.entries(tools).map(([name, path]) => [name, existsSync(path) ? path : 'missing'])))}

Models
${table(
  Object.fromEntries(
    models.map(({ id, downloaded, recommended }) => [
      id,
      `${downloaded ? 'present' : 'missing'}${recommended ? ', suits this machine' : ''}`,
    ]),
  ),
)}`)
