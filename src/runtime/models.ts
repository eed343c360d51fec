import { existsSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { isProductionMode } from '../app/productionMode.ts'
import { WORKBENCH_MODELS_DIR } from '../filesystem/paths.ts'
import { MODEL_CDN, MODEL_HUB, TITLE_MODEL_SHA256 } from '../shared/buildSettings.ts'
import { detectMachineProfile, type MachineProfile } from './hardware.ts'

export interface ModelSpec {
  id: string
  label: string
  file: string
  approxBytes: number
  /** Tried in this order. A getter, since whether this is production is known only after the modules have loaded. */
  readonly urls: readonly string[]
  sha256?: string
}

export interface ModelStatus {
  id: string
  label: string
  approxBytes: number
  recommended: boolean
  downloaded: boolean
  path: string
  fileBytes: number | null
}

const speechModel = (id: string, file: string, approxBytes: number, label: string): ModelSpec => ({
  id,
  label,
  file,
  approxBytes,
  get urls() {
    const hub = `${MODEL_HUB}/ggerganov/whisper.cpp/resolve/main/${file}`
    return isProductionMode() ? [`${MODEL_CDN}/models/${file}`, hub] : [hub]
  },
})

export const WHISPER_MODEL_SPECS: readonly ModelSpec[] = [
  speechModel(
    'large-v3-turbo',
    'ggml-large-v3-turbo-q5_0.bin',
    574_041_195,
    'Large v3 Turbo — best accuracy (574 MB)',
  ),
  speechModel('small', 'ggml-small.bin', 487_601_967, 'Small — balanced (488 MB)'),
  speechModel('base', 'ggml-base.bin', 147_951_465, 'Base — fast (148 MB)'),
  speechModel('tiny', 'ggml-tiny.bin', 77_704_715, 'Tiny — fastest, dev/testing (78 MB)'),
]

export const LOCAL_TITLE_MODEL_SPEC: ModelSpec = {
  id: 'qwen3-4b-q4_k_m',
  label: 'Qwen3-4B — on-device titles (2.5 GB)',
  file: 'Qwen3-4B-Q4_K_M.gguf',
  approxBytes: 2_497_280_256,
  sha256: TITLE_MODEL_SHA256,
  urls: [`${MODEL_HUB}/Qwen/Qwen3-4B-GGUF/resolve/main/Qwen3-4B-Q4_K_M.gguf`],
}

/** From the highest threshold down. 12 GiB lies between the 8 GB and the 16 GB Macs. */
export const WHISPER_TIERS = [
  {
    minMemoryGiB: 12,
    modelId: 'large-v3-turbo',
    rationale: 'Room for the most accurate model beside a song project',
  },
  { minMemoryGiB: 0, modelId: 'small', rationale: 'Leaves a small Mac enough memory for everything else' },
] as const

export const whisperTierForMachine = (machine: MachineProfile = detectMachineProfile()) =>
  WHISPER_TIERS.find((tier) => tier.minMemoryGiB <= machine.totalMemoryGiB) ?? WHISPER_TIERS[1]

export const recommendedModelIdForMachine = (machine?: MachineProfile) =>
  whisperTierForMachine(machine).modelId

export const getModelSpec = (id: string) => WHISPER_MODEL_SPECS.find((spec) => spec.id === id) ?? null

export function modelFilePath(id: string) {
  const spec = id === LOCAL_TITLE_MODEL_SPEC.id ? LOCAL_TITLE_MODEL_SPEC : getModelSpec(id)
  return spec && join(WORKBENCH_MODELS_DIR, spec.file)
}

export function isModelDownloaded(id: string) {
  const path = modelFilePath(id)
  return path !== null && existsSync(path)
}

function statusOf({ id, label, approxBytes, file }: ModelSpec, recommendedId: string): ModelStatus {
  const path = join(WORKBENCH_MODELS_DIR, file)
  const facts = statSync(path, { throwIfNoEntry: false })
  return {
    id,
    label,
    approxBytes,
    recommended: id === recommendedId,
    downloaded: facts !== undefined,
    path,
    fileBytes: facts?.size ?? null,
  }
}

export function getModelStatus(id: string, recommendedId: string = recommendedModelIdForMachine()) {
  const spec = getModelSpec(id)
  return spec && statusOf(spec, recommendedId)
}

export function listModelStatuses() {
  const recommendedId = recommendedModelIdForMachine()
  return WHISPER_MODEL_SPECS.map((spec) => statusOf(spec, recommendedId))
}
