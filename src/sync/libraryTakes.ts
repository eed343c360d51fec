import { buildCompositeSource } from '../library/buildSource.ts'
import { hashFileContents } from '../library/sources/audioFiles.ts'
import { isWordsOnlyId } from '../shared/sourceIds.ts'

/** More than anybody has sung; a source that isn't told how many answers with a few. */
const WHOLE_LIBRARY = 10_000

/** All that has sound. Words alone never travel. A first listing reads every imported file, and tells of each. */
export async function listLibrary(onFileRead = () => {}) {
  const hashFile = (path: string) => hashFileContents(path).finally(onFileRead)
  const { source } = buildCompositeSource({ hashFile })
  const records = await source.listRecordings({ limit: WHOLE_LIBRARY })
  return records.filter(({ sourceId }) => !isWordsOnlyId(sourceId))
}
