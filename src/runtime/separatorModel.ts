import { MODEL_FILES } from '../shared/buildSettings.ts'
import type { ProgressListener } from './downloadJobs.ts'
import { downloadModelFile } from './modelDownload.ts'
import { type ModelSpec, modelFileStatus } from './models.ts'

/** The weights that tell a voice from what plays along, as demucs.cpp reads them. Nobody chooses or removes them. */
const SEPARATOR_MODEL_SPEC: ModelSpec = {
  id: 'htdemucs-4s',
  label: 'Demucs v4 (4-stem) — vocal separation (81 MB)',
  file: 'ggml-model-htdemucs-4s-f16.bin',
  get approxBytes() {
    return MODEL_FILES.bytes['htdemucs-4s']
  },
  get urls() {
    return [`${MODEL_FILES.separatorWeights}/${this.file}`]
  },
}

export const getSeparatorModelStatus = () => modelFileStatus(SEPARATOR_MODEL_SPEC)
export const separatorModelPath = () => getSeparatorModelStatus().path
export const isSeparatorModelDownloaded = () => getSeparatorModelStatus().downloaded

export const downloadSeparatorModel = (onProgress?: ProgressListener) =>
  downloadModelFile(SEPARATOR_MODEL_SPEC, 0.5, onProgress)
