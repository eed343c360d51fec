import type { ReadableIndex, WritableIndex } from '../database/access.ts'
import {
  getTake,
  listTakes,
  registerTake,
  setTakeFamilyName,
  type TakeRow,
  takeFamilyOf,
} from '../database/takes.ts'
import { getTitleSuggestion, updateUserTitle } from '../database/titleSuggestions.ts'
import { withTransaction } from '../database/transaction.ts'
import { logger } from '../diagnostics/logger.ts'
import { resolveSuggestedTitle } from '../shared/displayTitle.ts'
import { takeName } from '../shared/takes.ts'
import { changeTakeSidecar, takeFilesIn } from './folder.ts'
import { readTakeSidecar } from './sidecar.ts'

/** What a family's first track is called now, or null when it has gone. */
export type FamilyTitle = (familySourceId: string) => Promise<string | null>

/**
 * Gives every finished take that has none its family, number and name, and tells those that joined now. Numbers go by
 * when takes were recorded, also when several join together after a crash.
 */
export async function joinFamilies(index: WritableIndex, takesFolder: string, familyTitle: FamilyTitle) {
  const joined: TakeRow[] = []
  const known = listTakes(index)
  const titles = new Map<string, string | null>()
  for (const take of takesWithParent(takesFolder)) {
    const { sourceId } = take
    const row = known.get(sourceId)
    if (row) {
      if (take.takeNumber !== row.takeNumber || !take.title) restoreSidecar(index, takesFolder, row)
      continue
    }
    const family = takeFamilyOf(index, take.parentSourceId)
    if (!titles.has(family)) titles.set(family, await familyTitle(family))
    const joinedNow = joinFamily(index, takesFolder, take, titles.get(family) ?? null)
    if (joinedNow) joined.push(joinedNow)
  }
  return joined
}

function takesWithParent(takesFolder: string) {
  return [...(takeFilesIn(takesFolder)?.keys() ?? [])]
    .flatMap((sourceId) => {
      const sidecar = readTakeSidecar(takesFolder, sourceId)
      if (!sidecar?.parentSourceId) return []
      const { parentSourceId, recordedAt, title, takeNumber } = sidecar
      return [{ sourceId, parentSourceId, recordedAt, title, takeNumber }]
    })
    .sort((a, b) => Number(a.recordedAt > b.recordedAt) - Number(a.recordedAt < b.recordedAt))
}

const restoreSidecar = (index: ReadableIndex, takesFolder: string, row: TakeRow) =>
  changeTakeSidecar(takesFolder, row.sourceId, {
    title:
      getTitleSuggestion(index, row.sourceId)?.suggestedTitle ?? takeName(row.familyTitle, row.takeNumber),
    takeNumber: row.takeNumber,
  })

/** All at once: a take with a number but no name from its family would never follow the family's title. */
function joinFamily(
  index: WritableIndex,
  takesFolder: string,
  take: { sourceId: string; parentSourceId: string; recordedAt: string },
  familyTitle: string | null,
) {
  const { sourceId, parentSourceId: recordedFromSourceId, recordedAt } = take
  const row = withTransaction(index, () => {
    // Another run may have been quicker while this one asked for the title.
    if (getTake(index, sourceId)) return null
    const registered = registerTake(index, { sourceId, recordedFromSourceId, recordedAt, familyTitle })
    const { takeNumber } = registered
    const familyName = takeName(registered.familyTitle, takeNumber)
    // A take is listed before it joins, so the user may have named it already.
    const stored = getTitleSuggestion(index, sourceId)
    const ownName = stored?.userEdited ? resolveSuggestedTitle(stored) : null
    if (ownName === null) updateUserTitle(index, sourceId, familyName, familyName)
    setTakeFamilyName(index, sourceId, familyName, registered.familyTitle)
    changeTakeSidecar(takesFolder, sourceId, { title: ownName ?? familyName, takeNumber })
    return { ...registered, familyName }
  })
  if (row) {
    const { familySourceId, takeNumber } = row
    logger.info('take.joined_family', { sourceId, familySourceId, takeNumber })
  }
  return row
}
