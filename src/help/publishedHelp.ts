import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { appVersion } from '../app/buildInfo.ts'
import { devToolsEnabled } from '../app/gates.ts'
import { logger } from '../diagnostics/logger.ts'
import { readJsonFile, replaceFile } from '../filesystem/jsonFile.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { repeat } from '../runtime/repeat.ts'
import { controlPlaneBaseUrl } from '../settings/env.ts'
import { checkHelpWords, HELP_SCHEMA, type HelpWords, type HelpWordsInForce } from '../shared/helpWords.ts'
import { isRecord } from '../shared/isRecord.ts'
import { readHelpWords } from './bundledHelp.ts'

// The words of the help can be put right after a release. They are asked for by the app's version, and by nothing else.

const REMOTE_HELP_DIR = join(WORKBENCH_HOME, 'help-remote')
const FETCH_TIMEOUT_MS = 5000
const REFRESH_INTERVAL_MS = 24 * 60 * 60 * 1000

interface RemoteHelpCache {
  /** The number of the publish. */
  n: number
  etag: string | null
  fetchedAt: string
  words: HelpWords
}

type RemoteHelpOutcome = 'updated' | 'unchanged' | 'none' | 'rejected' | 'failed'

const cachePath = () => join(REMOTE_HELP_DIR, `${appVersion()}.json`)

/** Checked again each time: another build of the same version may have other screens. */
function readCachedHelp(): RemoteHelpCache | null {
  const file = readJsonFile(cachePath())
  if (!isRecord(file) || !Number.isInteger(file.n)) return null
  const check = checkHelpWords(file.words, readHelpWords())
  return check.ok ? (file as unknown as RemoteHelpCache) : null
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** The words to keep, with their number, or what is wrong with the answer. */
function checkAnswer(answer: unknown) {
  const refuse = (error: string) => ({ ok: false, error }) as const
  if (answer === undefined) return refuse('not JSON')
  if (!isRecord(answer) || answer.schema !== HELP_SCHEMA) return refuse('another schema')
  const check = checkHelpWords(answer.words, readHelpWords())
  if (!check.ok) return check
  return Number.isInteger(answer.n) ? { ...check, n: Number(answer.n) } : refuse('no publish number')
}

async function askForHelp(etag: string | null | undefined) {
  const query = `app=${encodeURIComponent(appVersion())}&schema=${HELP_SCHEMA}`
  const reply = await fetch(`${controlPlaneBaseUrl()}/v1/content/help?${query}`, {
    headers: etag ? { 'If-None-Match': etag } : {},
    signal: AbortSignal.timeout(FETCH_TIMEOUT_MS),
  })
  return { status: reply.status, etag: reply.headers.get('etag'), text: await reply.text() }
}

/** Asks for the words that are published now. Whatever doesn't pass is never shown, and what was there stays. */
export async function refreshRemoteHelp(): Promise<RemoteHelpOutcome> {
  const version = appVersion()
  const cached = readCachedHelp()
  const was = cached?.n ?? null
  const reply = await askForHelp(cached?.etag).catch(() => null)
  if (reply?.status === 304) return 'unchanged'
  if (reply?.status === 204) {
    if (cached) {
      rmSync(cachePath(), { force: true })
      logger.info('help.remote_none', { version, was })
    }
    return 'none'
  }
  if (reply?.status !== 200) return 'failed'
  const answer = parsed(reply.text)
  const check = checkAnswer(answer)
  if (!check.ok) {
    const n = isRecord(answer) ? (answer.n ?? null) : null
    logger.warn('help.remote_rejected', { version, n, reason: check.error })
    return 'rejected'
  }
  const { n, words } = check
  const cache: RemoteHelpCache = { n, etag: reply.etag, fetchedAt: new Date().toISOString(), words }
  replaceFile(cachePath(), `${JSON.stringify(cache)}\n`)
  logger.info('help.remote_updated', { version, n, was })
  return 'updated'
}

/** In a checkout the help is the checkout's own. */
export function helpInForce(): HelpWordsInForce {
  const cached = devToolsEnabled() ? null : readCachedHelp()
  return cached ? { source: 'remote', n: cached.n, words: cached.words } : { source: 'bundled' }
}

/** Answers how to stop. */
export function startRemoteHelpWatch() {
  if (devToolsEnabled() || process.env.PELLUCRANE_HELP_REMOTE_OFFLINE === '1') return () => {}
  // What can't be kept is asked for again the next day.
  return repeat(() => void refreshRemoteHelp().catch(() => {}), REFRESH_INTERVAL_MS)
}
