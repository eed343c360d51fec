import { buildCompositeSource } from '../library/buildSource.ts'
import { listEverything } from '../library/library.ts'
import { hashFileContents } from '../library/sources/audioFiles.ts'
import { isWordsOnlyId } from '../shared/sourceIds.ts'

/** All that has sound. Words alone never travel. A first listing reads every imported file, and tells of each. */
export async function listLibraryTakes(onFileRead = () => {}) {
  const hashFile = (path: string) => hashFileContents(path).finally(onFileRead)
  const { source } = buildCompositeSource({ hashFile })
  const records = await listEverything(source)
  return records.filter(({ sourceId }) => !isWordsOnlyId(sourceId))
}
