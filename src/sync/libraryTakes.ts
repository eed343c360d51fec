import { buildCompositeSource } from '../library/buildSource.ts'
import { isWordsOnlyId } from '../shared/sourceIds.ts'

/** More than anybody has sung; a source that isn't told how many answers with a few. */
const WHOLE_LIBRARY = 10_000

/** All that has sound. Words alone never travel. */
export async function listLibrary() {
  const records = await buildCompositeSource().source.listRecordings({ limit: WHOLE_LIBRARY })
  return records.filter(({ sourceId }) => !isWordsOnlyId(sourceId))
}
