import { posix } from 'node:path'
import { NEW_RECORDING_TITLE, TIMESTAMP_TITLE } from '../shared/placeholderTitles.ts'
import { isSnippetId } from '../shared/sourceIds.ts'
import type { VoiceMemoRecord } from './types.ts'

/** The date after the phone's label is written as the phone's owner writes dates, so only its shape is known. */
const PHONE_PLACEHOLDER_RE = /^(?:Song sketch|Guitar idea|Instrumental idea|Spoken idea) · \S+ \S*\d\S*, .*\d/
const PHONE_RECORDING_RE = /^Recording \S.*\d/
const MAC_NEW_RECORDING_TITLE = /^New Recording, .*\d/

const PLACEHOLDERS = [
  TIMESTAMP_TITLE,
  NEW_RECORDING_TITLE,
  PHONE_PLACEHOLDER_RE,
  PHONE_RECORDING_RE,
  MAC_NEW_RECORDING_TITLE,
]

// Voice Memos spreads a recording's name over several columns. Which one to trust depends on the question.
const TITLE_COLUMN_PRIORITY = ['ZENCRYPTEDTITLE', 'ZCUSTOMLABEL', 'ZTITLE']
const NAME_COLUMNS = ['ZENCRYPTEDTITLE', 'ZCUSTOMLABELFORSORTING', 'ZCUSTOMLABEL']
const FIND_TITLE_COLUMNS = [...TITLE_COLUMN_PRIORITY, 'ZCUSTOMLABELFORSORTING']

const VOICE_MEMOS_FILE_STEM_RE = /^(\d{8} \d{6})-[0-9a-f]{8}$/i

const trimmedText = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

const isTimestamp = (title: string) => TIMESTAMP_TITLE.test(title)

/** A placeholder: no person and no model chose it. */
export function isGenericTitle(title: string | null | undefined) {
  const text = trimmedText(title)
  return text === '' || PLACEHOLDERS.some((placeholder) => placeholder.test(text))
}

export const isSemanticTitle = (title: string | null | undefined) => !isGenericTitle(title)

/** Whether somebody named the recording before it came here. A clip is called after what it was cut from until it has a title. */
export const cameWithName = ({ sourceId, title }: Pick<VoiceMemoRecord, 'sourceId' | 'title'>) =>
  !isSnippetId(sourceId) && isSemanticTitle(title)

/** The row's values under those of the columns that it has, in the order asked for. */
function valuesUnder(columns: readonly string[], row: Record<string, unknown>) {
  const keys = Object.keys(row)
  return columns.flatMap((column) => {
    // Asked for every column of every recording, so most keys are told apart by their length alone.
    const key = keys.findLast((name) => name.length === column.length && name.toUpperCase() === column)
    return key === undefined ? [] : [row[key]]
  })
}

/** The title of a Voice Memos row in the library. A timestamp tells rows apart better than "New Recording 2" does. */
export function resolvePreferredTitle(row: Record<string, unknown>) {
  const titles = valuesUnder(TITLE_COLUMN_PRIORITY, row).map(trimmedText).filter(Boolean)
  return titles.find(isSemanticTitle) ?? titles.find(isTimestamp) ?? titles[0] ?? null
}

/** The name that Voice Memos itself shows; null for a recording from anywhere else. */
export function voiceMemosName(record: Pick<VoiceMemoRecord, 'rawMetadata' | 'originalRelativePath'>) {
  const names = valuesUnder(NAME_COLUMNS, record.rawMetadata)
  if (names.length === 0) return null
  return (
    names.map(trimmedText).find((name) => name !== '' && !isTimestamp(name)) ??
    takeFileName(record.originalRelativePath)
  )
}

/** Every title under which Voice Memos may list the recording. */
export const memoTitles = ({ title, rawMetadata }: Pick<VoiceMemoRecord, 'title' | 'rawMetadata'>) =>
  [...valuesUnder(FIND_TITLE_COLUMNS, rawMetadata), title].map(trimmedText).filter(Boolean)

/** A file's name for people, without the random tail that Voice Memos gives its files. */
export function takeFileName(relativePath: string | null | undefined) {
  const stem = posix.parse(relativePath ?? '').name
  return VOICE_MEMOS_FILE_STEM_RE.exec(stem)?.[1] ?? (stem || null)
}

/** The names to look for in the Voice Memos window, which often doesn't show the timestamps it keeps. */
export function orderFindTitleCandidates(titles: readonly (string | null | undefined)[]) {
  const distinct = [...new Set(titles.map(trimmedText).filter(Boolean))]
  return [
    ...distinct.filter(isSemanticTitle),
    ...distinct.filter((title) => isGenericTitle(title) && !isTimestamp(title)),
    ...distinct.filter(isTimestamp),
  ]
}
