import type { VoiceMemoSource } from '../voice-memos/types.ts'
import { DEFAULT_LIMIT } from './serverState.ts'

/** The recording of this id, else the first whose id begins with it. */
export async function findRecording(source: VoiceMemoSource, id: string) {
  const library = await source.listRecordings({ limit: DEFAULT_LIMIT })
  return (
    library.find(({ sourceId }) => sourceId === id) ??
    library.find(({ sourceId }) => sourceId.startsWith(id)) ??
    null
  )
}
