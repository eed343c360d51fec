/*
 * Describes the speech models and the title model, and tells where their files belong, whether
 * they are there and which speech model suits the machine. The specs are fixed, but their getters
 * read `MODEL_FILES` at each access. A path is the spec's `file` below `WORKBENCH_MODELS_DIR`, and
 * the disk is asked anew at each call. For the recommendation, the machine's memory picks a tier,
 * and the tier's model id is compared with each spec's.
 */
import { existsSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { isProductionMode } from '../app/productionMode.ts'
import { WORKBENCH_MODELS_DIR } from '../filesystem/paths.ts'
import { MODEL_FILES } from '../shared/buildSettings.ts'
import { type ModelFileStatus, TITLE_MODEL_ID } from '../shared/models.ts'
import { detectMachineProfile, type MachineProfile } from './hardware.ts'

/** Sizes, addresses and digests are getters: only after the modules have loaded is it known what they are. */
export interface ModelSpec {
  id: string
  label: string
  file: string
  readonly approxBytes: number
  /** Tried in this order. */
  readonly urls: readonly string[]
  /** What the finished file must have, where its publisher tells it. */
  readonly sha256?: string
}

export interface ModelStatus extends ModelFileStatus {
  recommended: boolean
}

const speechModel = (id: keyof typeof MODEL_FILES.bytes, file: string, label: string): ModelSpec => ({
  id,
  label,
  file,
  get approxBytes() {
    return MODEL_FILES.bytes[id]
  },
  // In production the hub is only the second choice, after the CDN; otherwise it's the only one.
  get urls() {
    const hub = `${MODEL_FILES.hub}/ggerganov/whisper.cpp/resolve/main/${file}`
    return isProductionMode() ? [`${MODEL_FILES.cdn}/models/${file}`, hub] : [hub]
  },
})

export const WHISPER_MODEL_SPECS: readonly ModelSpec[] = [
  speechModel('large-v3-turbo', 'ggml-large-v3-turbo-q5_0.bin', 'Large v3 Turbo — best accuracy (574 MB)'),
  speechModel('small', 'ggml-small.bin', 'Small — balanced (488 MB)'),
  speechModel('base', 'ggml-base.bin', 'Base — fast (148 MB)'),
  speechModel('tiny', 'ggml-tiny.bin', 'Tiny — fastest, dev/testing (78 MB)'),
]

export const LOCAL_TITLE_MODEL_SPEC: ModelSpec = {
  id: TITLE_MODEL_ID,
  label: 'Qwen3-4B — on-device titles (2.5 GB)',
  file: 'Qwen3-4B-Q4_K_M.gguf',
  get approxBytes() {
    return MODEL_FILES.bytes[TITLE_MODEL_ID]
  },
  get urls() {
    return [`${MODEL_FILES.hub}/Qwen/Qwen3-4B-GGUF/resolve/main/${this.file}`]
  },
  get sha256() {
    return MODEL_FILES.titleModelSha256
  },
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

/**
 * 16 GiB takes the first tier, 8 GiB the second. The fallback counts only for a figure that fits
 * no tier, such as NaN.
 */
export const whisperTierForMachine = (machine: MachineProfile = detectMachineProfile()) =>
  WHISPER_TIERS.find((tier) => tier.minMemoryGiB <= machine.totalMemoryGiB) ?? WHISPER_TIERS[1]

export const recommendedModelIdForMachine = (machine?: MachineProfile) =>
  whisperTierForMachine(machine).modelId

/**
 * Knows the speech models only: the title model's id gives null, here and in `getModelStatus`.
 */
export const getModelSpec = (id: string) => WHISPER_MODEL_SPECS.find((spec) => spec.id === id) ?? null

export function modelFilePath(id: string) {
  const spec = id === LOCAL_TITLE_MODEL_SPEC.id ? LOCAL_TITLE_MODEL_SPEC : getModelSpec(id)
  return spec && join(WORKBENCH_MODELS_DIR, spec.file)
}

/**
 * Being there is enough, since a download grows under another name and gets this one when it's
 * finished.
 */
export function isModelDownloaded(id: string) {
  const path = modelFilePath(id)
  return path !== null && existsSync(path)
}

export function modelFileStatus({ id, label, approxBytes, file }: ModelSpec): ModelFileStatus {
  const path = join(WORKBENCH_MODELS_DIR, file)
  // Only a missing file gives undefined here; other failures, such as a link that leads to itself,
  // still throw. An empty file counts as downloaded, with 0 bytes.
  const facts = statSync(path, { throwIfNoEntry: false })
  return { id, label, approxBytes, downloaded: facts !== undefined, path, fileBytes: facts?.size ?? null }
}

const statusOf = (spec: ModelSpec, recommendedId: string): ModelStatus => ({
  ...modelFileStatus(spec),
  recommended: spec.id === recommendedId,
})

export function getModelStatus(id: string, recommendedId: string = recommendedModelIdForMachine()) {
  const spec = getModelSpec(id)
  return spec && statusOf(spec, recommendedId)
}

export function listModelStatuses() {
  // Worked out once for the whole list, so the machine isn't examined again for each model.
  const recommendedId = recommendedModelIdForMachine()
  return WHISPER_MODEL_SPECS.map((spec) => statusOf(spec, recommendedId))
}
