import { appVersion } from '../../app/buildInfo.ts'
import { devToolsEnabled } from '../../app/gates.ts'
import { changedEntries } from '../../dev/changedEntries.ts'
import { contentKeyStore } from '../../dev/contentKey.ts'
import { HELP_EDITS_DIR, helpEditingAllowed, helpWordsTarget } from '../../dev/helpEdits.ts'
import {
  type AdminAnswer,
  changeLiveHelp,
  publishedHistory,
  publishHelpWords,
} from '../../dev/publishHelp.ts'
import { buildBase, editsBase } from '../../dev/wordCopies.ts'
import { readHelpWords } from '../../help/bundledHelp.ts'
import { refreshRemoteHelp } from '../../help/publishedHelp.ts'
import type { HelpPublishState, LiveHelp } from '../../shared/helpEditing.ts'
import { checkHelpWords } from '../../shared/helpWords.ts'
import { answerFailures } from '../answerFailures.ts'
import { behindGate } from '../behindGate.ts'
import { readFieldsIfAny } from '../bodies.ts'
import { sendError, sendJson } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'

async function saveKey({ request, response }: ApiCall) {
  const { key } = await readFieldsIfAny(request)
  const pasted = typeof key === 'string' ? key.trim() : ''
  const store = contentKeyStore()
  await (pasted ? store.write(pasted) : store.clear())
  sendJson(response, 200, { keySet: pasted !== '' })
}

/** A key that can't be read counts as none, so its user is asked to paste it again. */
const storedKey = () =>
  contentKeyStore()
    .read()
    .catch(() => null)

async function tellState({ response }: ApiCall) {
  const key = await storedKey()
  const history = key === null ? null : await publishedHistory(key)
  const state: HelpPublishState = {
    version: appVersion(),
    keySet: key !== null,
    changed: changedEntries(readHelpWords(helpWordsTarget()), readHelpWords()),
    live: history?.ok ? (history.value as unknown as LiveHelp) : null,
    liveError: history?.ok === false ? history.error : null,
  }
  sendJson(response, 200, state)
}

/** The statuses are those that say what is wrong here; anything else is the control plane's trouble. */
async function finishChange({ response }: ApiCall, answer: AdminAnswer, ownStatuses: readonly number[]) {
  if (!answer.ok) {
    return sendError(response, ownStatuses.includes(answer.status) ? answer.status : 502, answer.error)
  }
  // So that this Mac shows it at once. Failing that, it does within a day, as all the others do.
  await refreshRemoteHelp().catch(() => {})
  sendJson(response, 200, answer.value)
}

/** Hands on the stored key, without which nothing is sent. */
const withKey =
  (change: (call: ApiCall, key: string) => Promise<void>): Route['handle'] =>
  async (call) => {
    const key = await storedKey()
    if (key === null) return sendError(call.response, 400, 'Paste the publishing key first.')
    await change(call, key)
  }

const publish = withKey(async (call, key) => {
  const { version } = await readFieldsIfAny(call.request)
  // The one that the tester has just read and agreed to.
  if (version !== appVersion()) return sendError(call.response, 400, `This Mac is on ${appVersion()}.`)
  const check = checkHelpWords(readHelpWords(helpWordsTarget()), readHelpWords())
  if (!check.ok) return sendError(call.response, 400, `These edits can’t be published: ${check.error}.`)
  const base = devToolsEnabled() ? buildBase() : editsBase(HELP_EDITS_DIR, buildBase())
  await finishChange(call, await publishHelpWords(key, check.words, base), [400, 401])
})

const changeLive = (change: 'rollback' | 'clear') =>
  withKey(async (call, key) => finishChange(call, await changeLiveHelp(key, change), [401]))

export const devHelpPublishRoutes = behindGate(helpEditingAllowed, [
  { method: 'GET', path: '/api/dev/help-publish', handle: tellState },
  { method: 'POST', path: '/api/dev/help-publish/key', handle: answerFailures(500, saveKey) },
  { method: 'POST', path: '/api/dev/help-publish', leavesProfile: true, handle: publish },
  {
    method: 'POST',
    path: '/api/dev/help-publish/rollback',
    leavesProfile: true,
    handle: changeLive('rollback'),
  },
  { method: 'POST', path: '/api/dev/help-publish/clear', leavesProfile: true, handle: changeLive('clear') },
])
