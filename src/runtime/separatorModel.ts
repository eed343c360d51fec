import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { WORKBENCH_MODELS_DIR } from '../filesystem/paths.ts'

export const SEPARATOR_MODEL_FILE = 'ggml-model-htdemucs-4s-f16.bin'

export const separatorModelPath = () => join(WORKBENCH_MODELS_DIR, SEPARATOR_MODEL_FILE)
export const isSeparatorModelDownloaded = () => existsSync(separatorModelPath())
