import type { VoiceMemoRecord, VoiceMemoSource } from '../voice-memos/types.ts'
import { DEFAULT_LIMIT } from './serverState.ts'

/** Finds recordings in a library listed once: the one of an id, else the first whose id begins with it. */
export function recordingFinder(library: readonly VoiceMemoRecord[]) {
  const byId = new Map(library.map((recording) => [recording.sourceId, recording]))
  return (id: string) => byId.get(id) ?? library.find(({ sourceId }) => sourceId.startsWith(id)) ?? null
}

export async function findRecording(source: VoiceMemoSource, id: string) {
  return recordingFinder(await source.listRecordings({ limit: DEFAULT_LIMIT }))(id)
}
