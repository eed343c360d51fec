/*
 * Serves the help words of one app version and lets the holder of a key publish, roll back or
 * clear them. A publish stores its words as an object of their own, then enters that object in the
 * version's index. Readers go the other way, from the index to its current publish and on to the
 * words. Rollback and clear are made by one route builder and change the index alone.
 */
import { createHash } from 'node:crypto'
import { checkHelpWords, HELP_SCHEMA } from '../../../src/shared/helpWords.ts'
import { requireKey } from '../credentials.ts'
import {
  asHelpIndex,
  currentPublish,
  type HelpIndex,
  helpFolder,
  helpIndexKey,
  readAppVersion,
  rolledBack,
  withPublish,
} from '../helpWords.ts'
import { timedKeyName } from '../objectKeys.ts'
import { storeOf } from '../plane.ts'
import { Refusal } from '../refusal.ts'
import { type Call, jsonFields, type Route } from '../route.ts'
import { findJsonObject, getJsonObject, putJsonObject, updateJsonObject } from '../spaces.ts'

const readIndex = async ({ plane }: Call, app: string) =>
  asHelpIndex(await findJsonObject(storeOf(plane), helpIndexKey(app)))

/**
 * The stored value is parsed within the update, so the change is applied to what the update itself
 * read and not to an earlier copy.
 */
const changeIndex = ({ plane }: Call, app: string, change: (index: HelpIndex) => HelpIndex) =>
  updateJsonObject(storeOf(plane), helpIndexKey(app), (stored) => change(asHelpIndex(stored)))

/** Help words are the largest that anyone has to send. */
const MAX_WORDS_BYTES = 2 ** 20

async function readFields(call: Call) {
  requireKey(call, 'CONTROL_PLANE_HELP_KEY')
  return jsonFields(call)
}

const changeRoute = (change: string, apply: (index: HelpIndex) => HelpIndex): Route => ({
  method: 'POST',
  path: `/v1/content/help/${change}`,
  async handle(call) {
    // The key is checked before the body is parsed, so a caller without it gets no word on its
    // fields.
    const app = readAppVersion((await readFields(call)).app)
    return { status: 200, body: { index: await changeIndex(call, app, apply) } }
  },
})

export const helpWordsRoutes: readonly Route[] = [
  {
    method: 'GET',
    path: '/v1/content/help',
    async handle(call) {
      const app = readAppVersion(call.query.get('app'))
      const publish = currentPublish(await readIndex(call, app))
      // Nothing published and a schema other than the server's look the same to an app: 204. Query
      // values are text, hence the String(); a missing schema is null and ends here too.
      if (!publish || call.query.get('schema') !== String(HELP_SCHEMA)) return { status: 204 }
      const words = await getJsonObject(storeOf(call.plane), publish.objectKey)
      const body = { schema: HELP_SCHEMA, n: publish.n, words }
      // The tag covers the whole body, so the same words published under another n get a new tag.
      const etag = `"${createHash('sha256').update(JSON.stringify(body)).digest('base64url')}"`
      // A proxy that packs the answer marks its tag as weak.
      const isKnown = call.headers['if-none-match']?.replace(/^W\//, '') === etag
      return { status: isKnown ? 304 : 200, headers: { ETag: etag }, ...(!isKnown && { body }) }
    },
  },
  {
    method: 'PUT',
    path: '/v1/content/help',
    maxBodyBytes: MAX_WORDS_BYTES,
    async handle(call) {
      const fields = await readFields(call)
      const app = readAppVersion(fields.app)
      const { schema, base } = fields
      if (schema !== HELP_SCHEMA) throw new Refusal(400, `schema must be ${HELP_SCHEMA}`)
      // With app 1.2.0 a base of "1.2.0+7" passes and "1.2.1+7" doesn't. The plus sign also keeps
      // "1.2.01" from passing as 1.2.0.
      if (typeof base !== 'string' || base.length > 100 || !base.startsWith(`${app}+`)) {
        throw new Refusal(400, `These edits weren't begun on ${app}`)
      }
      const check = checkHelpWords(fields.words, null)
      if (!check.ok) throw new Refusal(400, check.error)
      const now = call.plane.now()
      const objectKey = `${helpFolder(app)}${timedKeyName(now)}.json`
      // The words must be stored before the index names them, or a reader could be sent to an
      // object that isn't there yet.
      await putJsonObject(storeOf(call.plane), objectKey, check.words)
      const publish = { publishedAt: now.toISOString(), base, objectKey }
      const index = await changeIndex(call, app, (stored) => withPublish(stored, publish))
      return { status: 200, body: { published: index.history.at(-1), index } }
    },
  },
  changeRoute('rollback', rolledBack),
  changeRoute('clear', (index) => ({ ...index, current: null })),
  {
    method: 'GET',
    path: '/v1/content/help/history',
    async handle(call) {
      requireKey(call, 'CONTROL_PLANE_HELP_KEY')
      return { status: 200, body: await readIndex(call, readAppVersion(call.query.get('app'))) }
    },
  },
]
