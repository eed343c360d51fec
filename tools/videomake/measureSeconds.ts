import { probeFileFacts } from '../../src/audio/fileFacts.ts'

/** For a busy machine: whoever waits for their video would be told that there is no sound. */
const PROBE_TIMEOUT_MS = 60_000

export async function measureSeconds(audioPath: string) {
  const { durationSeconds } = await probeFileFacts(audioPath, PROBE_TIMEOUT_MS)
  if (durationSeconds === null) throw new Error(`There is no sound in ${audioPath}`)
  return durationSeconds
}
