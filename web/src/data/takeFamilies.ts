import { familyHasRoom, takeName } from '#shared/takes.ts'
import type { UiRecording } from './types.ts'

/**
 * A song's first track (its original, which is Take 1) and the takes recorded to it are one family. The list shows it as
 * the original's row; a take has a row of its own only where its original isn't in sight.
 */

/** What an edition calls take number N. Saved titles always say "Take". */
type TakeWord = (takeNumber: number) => string

export const defaultTakeName: TakeWord = (takeNumber) => takeName(null, takeNumber)

export const ORIGINAL_ROW_LABEL = 'Original'

export const familyKey = ({ id, takeOf }: UiRecording) => takeOf?.familyId ?? id

const numberOf = ({ takeOf }: UiRecording) => takeOf?.takeNumber ?? 1
const byNumber = (a: UiRecording, b: UiRecording) => numberOf(a) - numberOf(b)

/**
 * The list with each take's original in its place, once. `pool` holds what the view may show at all: a take whose
 * original isn't in it stays.
 */
export function foldTakesIntoOriginals(shown: readonly UiRecording[], pool: readonly UiRecording[]) {
  if (!shown.some(({ takeOf }) => takeOf)) return [...shown]
  const byId = new Map(pool.map((recording) => [recording.id, recording]))
  const rows = new Map<string, UiRecording>()
  for (const recording of shown) {
    const row = (recording.takeOf && byId.get(recording.takeOf.familyId)) ?? recording
    if (!rows.has(row.id)) rows.set(row.id, row)
  }
  return [...rows.values()]
}

/** The row that stands for a recording in a list of these ids. */
export function listRowId({ id, takeOf }: UiRecording, listed: ReadonlySet<string>) {
  return takeOf && !listed.has(id) && listed.has(takeOf.familyId) ? takeOf.familyId : id
}

/** For each original with takes how many it has, itself and the archived ones not counted. */
export function newTakeCounts(recordings: readonly UiRecording[]) {
  const counts = new Map<string, number>()
  for (const { takeOf, trashed } of recordings) {
    if (takeOf && !trashed) counts.set(takeOf.familyId, (counts.get(takeOf.familyId) ?? 0) + 1)
  }
  return counts
}

/** Gathers each family where its original was sorted to, or else its lowest take. */
export function orderTakeFamilies(sorted: readonly UiRecording[]) {
  if (!sorted.some(({ takeOf }) => takeOf)) return [...sorted]
  const families = new Map<string, UiRecording[]>()
  for (const recording of sorted) {
    const family = families.get(familyKey(recording))
    if (family) family.push(recording)
    else families.set(familyKey(recording), [recording])
  }
  for (const family of families.values()) family.sort(byNumber)
  return sorted.flatMap((recording) => {
    const family = families.get(familyKey(recording))
    return family?.[0] === recording ? family : []
  })
}

/** A row's place among neighbours of its own family; null without any. */
export type FamilyMark = 'head' | 'member' | 'last' | null

export function familyMarks(rows: readonly UiRecording[]) {
  const keys = rows.map(familyKey)
  return keys.map((key, index): FamilyMark => {
    const joinsNext = key === keys[index + 1]
    if (index > 0 && key === keys[index - 1]) return joinsNext ? 'member' : 'last'
    return joinsNext ? 'head' : null
  })
}

/** A narrow list cuts `main` short, never `suffix`. */
export interface FamilyRowTitleParts {
  main: string
  suffix: string
}

/** What stands before the family's own ending; older versions wrote it with a comma. */
function titleBeforeTake(title: string, takeNumber: number) {
  const word = defaultTakeName(takeNumber)
  if (title === word) return ''
  const ending = [` — ${word}`, `, ${word}`].find((text) => title.endsWith(text))
  return ending ? title.slice(0, -ending.length).trim() : title
}

export function familyRowTitleParts(
  { title, takeOf }: UiRecording,
  mark: FamilyMark,
  familyTitleName = (familyTitle: string | null) => familyTitle ?? 'a take',
  takeWord = defaultTakeName,
): FamilyRowTitleParts {
  if (!takeOf?.familyNamed) return { main: title, suffix: '' }
  const word = takeWord(takeOf.takeNumber)
  if (mark !== 'member' && mark !== 'last') {
    return { main: `${word} of ${familyTitleName(takeOf.familyTitle)}`, suffix: '' }
  }
  const main = titleBeforeTake(title, takeOf.takeNumber)
  return { main, suffix: main ? ` — ${word}` : word }
}

export function familyRowTitle(...row: Parameters<typeof familyRowTitleParts>) {
  const { main, suffix } = familyRowTitleParts(...row)
  return main + suffix
}

/** What a take's note is called where that isn't its saved title, or null. */
export function noteTitleFor(recording: UiRecording, takeWord: TakeWord) {
  if (!recording.takeOf?.familyNamed) return null
  const title = familyRowTitle(recording, 'member', undefined, takeWord)
  return title === recording.title ? null : title
}

/** The open recording's family without its archived members, but always with the open one. */
function familyInPanel(recordings: readonly UiRecording[], currentId: string) {
  const current = recordings.find(({ id }) => id === currentId)
  if (!current) return []
  const inSight = recordings.filter((recording) => !recording.trashed || recording === current)
  const familyId = familyKey(current)
  const takes = inSight.filter(({ takeOf }) => takeOf?.familyId === familyId).toSorted(byNumber)
  return takes.length ? [...inSight.filter(({ id }) => id === familyId), ...takes] : []
}

export interface FamilyPanelRow {
  id: string
  label: string
  isCurrent: boolean
  isOriginal: boolean
}

/** The way from one of a family to the others. */
export const familyPanelRows = (
  recordings: readonly UiRecording[],
  currentId: string,
  takeWord = defaultTakeName,
): FamilyPanelRow[] =>
  familyInPanel(recordings, currentId).map(({ id, title, takeOf }) => {
    const takeLabel = takeOf?.familyNamed ? takeWord(takeOf.takeNumber) : title
    return {
      id,
      label: takeOf ? takeLabel : ORIGINAL_ROW_LABEL,
      isCurrent: id === currentId,
      isOriginal: !takeOf,
    }
  })

export interface FamilyTranscriptTab {
  id: string
  label: string
}

export const familyTranscriptTabs = (
  recordings: readonly UiRecording[],
  currentId: string,
  takeWord = defaultTakeName,
): FamilyTranscriptTab[] =>
  familyInPanel(recordings, currentId).map((recording) => ({
    id: recording.id,
    label: takeWord(numberOf(recording)),
  }))

export const familyIsFull = ({ familyTakesUsed }: UiRecording) => !familyHasRoom(familyTakesUsed)
