import { existsSync } from 'node:fs'
import { basename, delimiter, join } from 'node:path'
import { repoRoot } from '../filesystem/repoRoot.ts'

const appRoot = repoRoot(import.meta.url)

/** Only the packaged desktop shell has a resources folder of its own. */
function packagedBinFolder() {
  const { resourcesPath } = process as { resourcesPath?: string }
  const folder = resourcesPath && join(resourcesPath, 'bin')
  return folder && existsSync(folder) ? folder : null
}

/**
 * The file to run for a helper tool. An override is taken at its word; when no candidate exists the last one is
 * answered, so that the caller's message names a real place.
 */
export function resolveBinary(name: string, envVar: string, systemFallbacks: readonly string[]) {
  const override = process.env[envVar]
  if (override) return override
  const packaged = packagedBinFolder()
  const candidates = [
    ...(packaged ? [join(packaged, name)] : []),
    join(appRoot, 'resources', 'bin', name),
    ...systemFallbacks,
  ]
  return candidates.find((path) => existsSync(path)) ?? (candidates.at(-1) as string)
}

/** The file that a terminal runs for this name. */
export const findOnPath = (name: string) =>
  process.env.PATH?.split(delimiter)
    .map((folder) => join(folder, name))
    .find((path) => existsSync(path))

/** One of the Mac's own commands: by its name, or by its full path where the launcher's PATH doesn't lead to it. */
export function macCommand(path: string) {
  const name = basename(path)
  return findOnPath(name) ? name : path
}

const installed = (name: string) => [`/opt/homebrew/bin/${name}`, `/usr/local/bin/${name}`]
const builtHere = (name: string) => [join(appRoot, 'tools', name, '.build', 'release', name)]

export const ffmpegBin = () => resolveBinary('ffmpeg', 'FFMPEG_PATH', installed('ffmpeg'))
export const whisperCppBin = () => resolveBinary('whisper-cli', 'WHISPER_CPP_BIN', installed('whisper-cli'))
export const soundclassifyBin = () =>
  resolveBinary('soundclassify', 'SOUNDCLASSIFY_PATH', builtHere('soundclassify'))
export const speechTranscribeBin = () =>
  resolveBinary('speechtranscribe', 'SPEECHTRANSCRIBE_PATH', builtHere('speechtranscribe'))
export const axrenameBin = () => resolveBinary('axrename', 'AXRENAME_PATH', builtHere('axrename'))
export const videomakeBin = () => resolveBinary('videomake', 'VIDEOMAKE_PATH', builtHere('videomake'))
/** The multi-threaded program: the single-threaded one takes other arguments. */
export const demucsBin = () =>
  resolveBinary('demucs', 'DEMUCS_BIN', [
    join(appRoot, 'tools', 'demucs', 'demucs.cpp', 'build', 'demucs_mt.cpp.main'),
  ])
