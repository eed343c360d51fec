import { probeFileFacts } from '../../src/audio/fileFacts.ts'

export async function measureSeconds(audioPath: string) {
  const { durationSeconds } = await probeFileFacts(audioPath)
  if (durationSeconds === null) throw new Error(`There is no sound in ${audioPath}`)
  return durationSeconds
}
