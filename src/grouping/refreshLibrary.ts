import { withIndex as libraryIndex, type WithIndex } from '../database/withIndex.ts'
import { logger } from '../diagnostics/logger.ts'
import { threadWork } from '../runtime/threadWork.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import type { RegroupResult, refreshSuggestedGroups } from './refreshSuggestedGroups.ts'

const grouping = threadWork<string, ReturnType<typeof refreshSuggestedGroups>>(
  new URL('./refreshThread.js', import.meta.url),
)

export const isGroupingLibrary = grouping.isUnderWay

/** Suggests anew which takes of the library are one song. Null after a failure, which is logged. */
export async function runRefreshSuggestedGroupsForLibrary(
  withIndex: WithIndex = libraryIndex,
): Promise<RegroupResult | null> {
  try {
    // Asked for here, where a library that this version mustn't touch is refused.
    const dbPath = withIndex((index) => index.name)
    const { candidates, clusters, ...result } = await grouping.ask(dbPath)
    const { removed, created } = result
    logger.info('grouping.refresh', { candidates, clusters, removed, created })
    return result
  } catch (error) {
    logger.error('grouping.refresh.failed', { message: errorMessage(error) })
    return null
  }
}
