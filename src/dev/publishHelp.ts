import { appVersion } from '../app/buildInfo.ts'
import { logger } from '../diagnostics/logger.ts'
import { controlPlaneBaseUrl } from '../settings/env.ts'
import { fetchJson, refusalOf } from '../share/fetchJson.ts'
import { HELP_SCHEMA, type HelpWords } from '../shared/helpWords.ts'
import { isRecord } from '../shared/isRecord.ts'

type Fields = Record<string, unknown>

/** The status is 0 when the control plane couldn't be reached. */
export type AdminAnswer = { ok: true; value: Fields } | { ok: false; status: number; error: string }

const PATIENCE_MS = 15_000

const WRONG_KEY = {
  ok: false,
  status: 401,
  error: 'The publishing key isn’t right. Paste it again.',
} as const

const UNREACHABLE = {
  ok: false,
  status: 0,
  error: 'The publishing server can’t be reached. Check the connection and try again.',
} as const

async function adminCall(
  method: 'GET' | 'PUT' | 'POST',
  route: string,
  key: string,
  body?: object,
): Promise<AdminAnswer> {
  // It couldn't even be sent, which would pass for a missing connection.
  if (!/^[!-~]+$/.test(key)) return WRONG_KEY
  const headers = { authorization: `Bearer ${key}`, ...(body && { 'Content-Type': 'application/json' }) }
  const request = { method, headers, ...(body && { body: JSON.stringify(body) }) }
  const answer = await fetchJson(
    `${controlPlaneBaseUrl()}/v1/content/help${route}`,
    request,
    PATIENCE_MS,
  ).catch(() => null)
  if (!answer) return UNREACHABLE
  const { ok, status } = answer
  if (ok) return { ok, value: answer.fields }
  if (status === 401) return WRONG_KEY
  if (status === 503)
    return { ok, status, error: 'Publishing isn’t switched on at the publishing server yet.' }
  return { ok, status, error: refusalOf(answer, 'The publishing server refused') }
}

const fieldOf = (value: unknown, name: string) => (isRecord(value) ? value[name] : undefined)

/** Every Mac on this version shows the words from its next start. `base` names the build the edits were begun on. */
export async function publishHelpWords(key: string, words: HelpWords, base: string) {
  const version = appVersion()
  const answer = await adminCall('PUT', '', key, { app: version, schema: HELP_SCHEMA, base, words })
  if (answer.ok) {
    logger.info('help.published', { version, n: fieldOf(answer.value.published, 'n'), base })
  } else {
    logger.warn('help.publish_failed', { version, status: answer.status, error: answer.error })
  }
  return answer
}

/** Back to what was published before, or to the help that this version shipped with. */
export async function changeLiveHelp(key: string, change: 'rollback' | 'clear') {
  const version = appVersion()
  const answer = await adminCall('POST', `/${change}`, key, { app: version })
  if (answer.ok) {
    const event = change === 'rollback' ? 'help.rolled_back' : 'help.cleared'
    logger.info(event, { version, now: fieldOf(answer.value.index, 'current') })
  }
  return answer
}

/** What this version shows now, and all that was published for it. */
export async function publishedHistory(key: string) {
  const answer = await adminCall('GET', `/history?app=${encodeURIComponent(appVersion())}`, key)
  // One that broke off halfway is empty, and mustn't pass for help that was never published.
  return answer.ok && !Array.isArray(answer.value.history) ? UNREACHABLE : answer
}
