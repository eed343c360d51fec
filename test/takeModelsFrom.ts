import { MODEL_FILES } from '../src/shared/buildSettings.ts'

/** Lets this process take its models from another place, where each is as large as told. */
export function takeModelsFrom(origin: string, bytes: number, titleModelSha256 = '') {
  Object.assign(MODEL_FILES, { cdn: origin, hub: origin, separatorWeights: origin, titleModelSha256 })
  for (const id of Object.keys(MODEL_FILES.bytes)) Object.assign(MODEL_FILES.bytes, { [id]: bytes })
}
