import { errorMessage } from '../shared/errorMessage.ts'
import { isRecord } from '../shared/isRecord.ts'
import { OTHER_ERROR } from '../shared/usageReports.ts'

/** The first that fits counts. */
const CODES: readonly [RegExp, string][] = [
  [/ENOSPC|no space/i, 'disk_full'],
  [/abort|cancel/i, 'cancelled'],
  [/checksum|sha|hash|corrupt/i, 'checksum'],
  [/ENOTFOUND|ECONN|ETIMEDOUT|EAI_AGAIN|network|fetch failed|socket|timed? ?out/i, 'network'],
]

/** Why a model didn't come, as an id: the message may name a folder of the user's. */
export function modelErrorCode(error: unknown) {
  const code = isRecord(error) && typeof error.code === 'string' ? error.code : ''
  const text = `${code} ${errorMessage(error)}`
  const known = CODES.find(([pattern]) => pattern.test(text))
  const [status] = /\b[45]\d\d\b/.exec(text) ?? []
  return known?.[1] ?? (status ? `http_${status}` : OTHER_ERROR)
}
