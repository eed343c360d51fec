import type { ReadableIndex, WritableIndex } from '../database/access.ts'
import {
  getTake,
  listTakes,
  registerTake,
  setTakeFamilyName,
  type TakeRow,
  takeFamilyOf,
} from '../database/takes.ts'
import {
  getTitleSuggestion,
  getTitleSuggestionsByIds,
  updateUserTitle,
} from '../database/titleSuggestions.ts'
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
  const takes = takesWithParent(takesFolder)
  restoreSidecars(index, takesFolder, takes, known)
  const titles = new Map<string, string | null>()
  for (const take of parentsFirst(takes.filter(({ sourceId }) => !known.has(sourceId)))) {
    const family = takeFamilyOf(index, take.parentSourceId)
    if (!titles.has(family)) titles.set(family, await familyTitle(family))
    const joinedNow = joinFamily(index, takesFolder, take, titles.get(family) ?? null)
    if (joinedNow) joined.push(joinedNow)
  }
  return joined
}

type JoiningTake = ReturnType<typeof takesWithParent>[number]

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

/** What couldn't be noted when a take joined its family or got another name is noted now. */
function restoreSidecars(
  index: ReadableIndex,
  takesFolder: string,
  takes: readonly JoiningTake[],
  known: ReadonlyMap<string, TakeRow>,
) {
  const suggestions = getTitleSuggestionsByIds(index, [...known.keys()])
  for (const take of takes) {
    const row = known.get(take.sourceId)
    if (!row) continue
    const { sourceId, familyTitle, takeNumber } = row
    const title = suggestions.get(sourceId)?.suggestedTitle?.trim() || takeName(familyTitle, takeNumber)
    if (take.title === title && take.takeNumber === takeNumber) continue
    changeTakeSidecar(takesFolder, sourceId, { title, takeNumber })
  }
}

/**
 * A take recorded of one that has no family yet would found its own. By the times alone it could come first: clocks are
 * set back.
 */
function parentsFirst<T extends { sourceId: string; parentSourceId: string }>(takes: readonly T[]) {
  const waiting = new Map(takes.map((take) => [take.sourceId, take]))
  const ordered: T[] = []
  const add = (take: T | undefined) => {
    if (!take || !waiting.delete(take.sourceId)) return
    add(waiting.get(take.parentSourceId))
    ordered.push(take)
  }
  takes.forEach(add)
  return ordered
}

/**
 * What the user called a take that had joined already, where that isn't what its family did. An older index that was put back
 * knows neither, or has given its number to another take.
 */
const nameGivenBefore = ({ takeNumber }: Pick<JoiningTake, 'takeNumber'>, name: string | null) =>
  takeNumber === null || name?.endsWith(takeName(null, takeNumber)) ? null : name

/** All at once: a take with a number but no name from its family would never follow the family's title. */
function joinFamily(
  index: WritableIndex,
  takesFolder: string,
  take: JoiningTake,
  familyTitle: string | null,
) {
  const { sourceId, parentSourceId: recordedFromSourceId, recordedAt } = take
  const row = withTransaction(index, () => {
    // Another run may have been quicker while this one asked for the title.
    if (getTake(index, sourceId)) return null
    const facts = { sourceId, recordedFromSourceId, recordedAt, familyTitle, numberBefore: take.takeNumber }
    const registered = registerTake(index, facts)
    const { takeNumber } = registered
    const familyName = takeName(registered.familyTitle, takeNumber)
    // A take is listed before it joins, so the user may have named it already.
    const stored = getTitleSuggestion(index, sourceId)
    const givenName = stored?.userEdited ? resolveSuggestedTitle(stored) : null
    const ownName = take.takeNumber === null ? givenName : nameGivenBefore(take, givenName ?? take.title)
    if (ownName === null || ownName !== givenName) {
      updateUserTitle(index, sourceId, ownName ?? familyName, familyName)
    }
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
