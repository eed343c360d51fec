import { proFeatures } from '../app/proFeatures.ts'
import type { WithIndex } from '../database/withIndex.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'

/** Lets the Pro build's own code send a recording on by its words. Elsewhere there's nobody to do so. */
export async function routeRecording(recording: VoiceMemoRecord, withIndex: WithIndex) {
  const pro = proFeatures()
  if (pro) await withIndex((index) => pro.routeProcessedRecording(index, recording))
}
