import { ANALYZER_VERSION } from '../analysis/analyzerVersion.ts'
import type { ReadableIndex } from '../database/access.ts'
import { listAnalyzedSourceIds } from '../database/progress.ts'
import { listDoneIds } from '../title/titleRun.ts'

/** Recordings for which a run has nothing left to do. One that was cut off leaves many that it had only listened to. */
export function listFinishedIds(index: ReadableIndex) {
  const analyzed = listAnalyzedSourceIds(index, ANALYZER_VERSION)
  return new Set([...listDoneIds(index)].filter((id) => analyzed.has(id)))
}
