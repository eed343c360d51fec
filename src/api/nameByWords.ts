import { isWordsOnlyId } from '../shared/sourceIds.ts'
import type { TranscriptRow } from '../shared/transcript.ts'
import { changeTakeSidecar } from '../takes/folder.ts'
import { noteTitleFromWords } from '../takes/newRecordings.ts'
import { readTakeSidecar } from '../takes/sidecar.ts'
import type { ServerState } from './serverState.ts'

/** A words-only track is called by its words, so it gets another name with them. */
export function nameByWords({ takes: { folder }, library }: ServerState, { sourceId, text }: TranscriptRow) {
  const sidecar = isWordsOnlyId(sourceId) ? readTakeSidecar(folder, sourceId) : null
  if (!sidecar) return
  changeTakeSidecar(folder, sourceId, {
    title: noteTitleFromWords(text, sidecar.title ?? 'New Recording'),
  })
  library.refresh()
}
