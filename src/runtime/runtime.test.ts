import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { useStandIns } from '../../test/standIns.ts'
import { WORKBENCH_MODELS_DIR } from '../filesystem/paths.ts'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { demucsBin, ffmpegBin, macCommand, resolveBinary } from './binaries.ts'
import { describeMachine, machineProfileFromGiB } from './hardware.ts'
import {
  getModelSpec,
  getModelStatus,
  isModelDownloaded,
  LOCAL_TITLE_MODEL_SPEC,
  listModelStatuses,
  modelFilePath,
  recommendedModelIdForMachine,
} from './models.ts'

// Stubs such as a PATH of /nowhere would otherwise reach the cases that follow.
afterEach(() => vi.unstubAllEnvs())

test('an override is taken at its word; an empty one counts as none', () => {
  vi.stubEnv('FFMPEG_PATH', '/nowhere/ffmpeg')
  expect(ffmpegBin()).toBe('/nowhere/ffmpeg')
  vi.stubEnv('FFMPEG_PATH', '')
  // The empty override falls through to the search, which still has to give an absolute path.
  expect(ffmpegBin()).toMatch(/^\/.+\/ffmpeg$/)
  expect(ffmpegBin()).not.toMatch(/nowhere/)
})

test('the first place that exists is answered, else the last', () =>
  withTempFolder('pellucrane-test-', (folder) => {
    const [first, second] = [join(folder, 'a', 'tool'), join(folder, 'b', 'tool')]
    const find = () => resolveBinary('no-such-tool', 'NO_SUCH_TOOL', [first, second])
    // Neither file exists yet, so the last candidate is answered although nothing is there. Once
    // the first is written, the same call prefers it.
    expect(find()).toBe(second)
    mkdirSync(dirname(first))
    writeFileSync(first, '')
    expect(find()).toBe(first)
    expect(demucsBin()).toMatch(/demucs_mt\.cpp\.main$/)
  }))

test('a command of the Mac is found by its name, else where the Mac keeps it', () => {
  useStandIns()
  expect(macCommand('/usr/sbin/sysctl')).toBe('sysctl')
  vi.stubEnv('PATH', '/nowhere')
  expect(macCommand('/usr/sbin/sysctl')).toBe('/usr/sbin/sysctl')
})

test('the Mac is asked once what model it is', async () => {
  const mac = useStandIns()
  const { macModel } = await import('./macModel.ts')
  expect(macModel()).toBe('Mac15,3')
  // From here on sysctl fails, so a second answer of Mac15,3 can only be the remembered one.
  mac.refuse('sysctl', 'no')
  expect(macModel()).toBe('Mac15,3')
  // The answer is kept by the loaded module. Without this reset the import would give back that
  // same instance; a fresh one has to ask, is refused and answers null.
  vi.resetModules()
  const fresh = await import('./macModel.ts')
  expect(fresh.macModel()).toBeNull()
})

test('memory decides which speech model is recommended', () => {
  // 11.949 and 11.95 stand on either side of the limit: the first still gets small, the second the
  // large model. 15.96 shows that a machine slightly under 16 GiB is described as 16.
  const machines = [8, 11.949, 11.95, 15.96, 64].map((gib) => machineProfileFromGiB(gib))
  expect(machines.map((machine) => recommendedModelIdForMachine(machine))).toEqual([
    'small',
    'small',
    'large-v3-turbo',
    'large-v3-turbo',
    'large-v3-turbo',
  ])
  expect(describeMachine(machineProfileFromGiB(15.96, 10))).toBe('16 GiB RAM, 10 cores')
})

test('a model is there once its final file is', () => {
  mkdirSync(WORKBENCH_MODELS_DIR, { recursive: true })
  writeFileSync(join(WORKBENCH_MODELS_DIR, 'ggml-small.bin.download'), 'half')
  expect(getModelStatus('small')).toMatchObject({ downloaded: false, fileBytes: null })
  rmSync(join(WORKBENCH_MODELS_DIR, 'ggml-small.bin.download'))
  // Five bytes, which is the size the list reports below. The half under the `.download` name
  // counted for nothing.
  writeFileSync(join(WORKBENCH_MODELS_DIR, 'ggml-small.bin'), 'whole')
  expect(listModelStatuses().map(({ id, fileBytes }) => [id, fileBytes])).toEqual([
    ['large-v3-turbo', null],
    ['small', 5],
    ['base', null],
    ['tiny', null],
  ])
  expect(listModelStatuses().filter((status) => status.recommended)).toHaveLength(1)

  const title = LOCAL_TITLE_MODEL_SPEC.id
  // These lookups know the speech models. The title model has neither spec nor status there, yet
  // it does have a path; the separator's id doesn't even have that.
  expect([getModelSpec(title), getModelStatus(title), modelFilePath('htdemucs-4s')]).toEqual([
    null,
    null,
    null,
  ])
  expect([modelFilePath(title), isModelDownloaded(title)]).toEqual([expect.stringMatching(/\.gguf$/), false])
})

test('the download addresses follow the production switch at the time they are used', () => {
  // The spec's addresses are read after each stub, with no reload between: one for '0', two for
  // '1'. The title model has one even with the switch on.
  vi.stubEnv('PELLUCRANE_PRODUCTION', '0')
  expect(getModelSpec('tiny')?.urls).toHaveLength(1)
  vi.stubEnv('PELLUCRANE_PRODUCTION', '1')
  expect(getModelSpec('tiny')?.urls[0]).toMatch(/\/models\/ggml-tiny\.bin$/)
  expect(getModelSpec('tiny')?.urls).toHaveLength(2)
  expect(LOCAL_TITLE_MODEL_SPEC.urls).toHaveLength(1)
})
