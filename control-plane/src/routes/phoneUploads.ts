/*
 * Hands out signed addresses, so that recordings pass between phone, store and Mac without going
 * through this server. An upload reserves room in the account and returns an address to send the
 * file to. The pending route lists what has arrived, with an address to fetch each file from, and
 * an acknowledgement deletes the files it names. Each handler settles the account before it does
 * anything for it.
 */
import { DEVICE_KEY_HEADER } from '../../../src/shared/deviceSignature.ts'
import { accountOfMac, expectFile, listWaiting, requireAccount } from '../accounts.ts'
import {
  buildObjectKey,
  MAX_WAITING,
  objectKeyBelongsToAccount,
  validateUploadSize,
} from '../phoneUploads.ts'
import { storeOf } from '../plane.ts'
import { Refusal } from '../refusal.ts'
import { jsonFields, type Route } from '../route.ts'
import { deleteObjectKeys, presignGetUrl, presignPutUrl } from '../spaces.ts'

/** Holds a phone's recordings for the hours until the Mac fetches them. */
export const phoneUploadRoutes: readonly Route[] = [
  {
    method: 'POST',
    path: '/v1/sync/upload',
    async handle(call) {
      const store = storeOf(call.plane)
      const account = await requireAccount(call)
      const { fileName, sizeBytes } = await jsonFields(call)
      // The size may be left out. It is then null, the address is signed without a length, and the
      // null is passed on to the account's reckoning.
      const size = validateUploadSize(sizeBytes)
      if (!size.ok) throw new Refusal(400, size.error)
      const name = typeof fileName === 'string' ? fileName : ''
      const key = buildObjectKey(account.credential, name, call.plane.now())
      if (!key.ok) throw new Refusal(400, key.error)
      const { objectKey } = key
      // Signed first: the address must end before the room that is kept for its file.
      const uploadUrl = await presignPutUrl(store, objectKey, undefined, size.size ?? undefined)
      // When the account has no room this throws, and the address signed above is never sent to
      // anybody.
      await expectFile(call, account, { objectKey, sizeBytes: size.size })
      return { status: 200, body: { objectKey, uploadUrl } }
    },
  },
  {
    method: 'GET',
    path: '/v1/sync/pending',
    async handle(call) {
      const store = storeOf(call.plane)
      // A request with a device key goes the Mac's way, the only one that can open a new account.
      // Without that header the account must already be open.
      const isSigned = call.headers[DEVICE_KEY_HEADER] !== undefined
      const { prefix } = await (isSigned ? accountOfMac(call) : requireAccount(call))
      const waiting = await listWaiting(store, prefix)
      // Files beyond the limit aren't lost: they move up into a later answer once earlier ones are
      // acknowledged.
      const items = waiting.slice(0, MAX_WAITING).map(async ({ objectKey, sizeBytes }) => ({
        ...{ objectKey, sizeBytes },
        downloadUrl: await presignGetUrl(store, objectKey),
      }))
      return { status: 200, body: { items: await Promise.all(items) } }
    },
  },
  {
    method: 'POST',
    path: '/v1/sync/ack',
    // Room for as many keys as one answer lists.
    maxBodyBytes: 256 * 2 ** 10,
    async handle(call) {
      const store = storeOf(call.plane)
      const { prefix, credential } = await requireAccount(call)
      const { objectKeys } = await jsonFields(call)
      if (!Array.isArray(objectKeys)) throw new Refusal(400, 'objectKeys must be a list')
      if (objectKeys.length > MAX_WAITING) throw new Refusal(400, `objectKeys must be at most ${MAX_WAITING}`)
      // The set drops repeated keys as well as keys of other accounts.
      const named = new Set(objectKeys.filter((key) => objectKeyBelongsToAccount(key, credential)))
      const waiting = named.size > 0 ? await listWaiting(store, prefix) : []
      // Only keys that are both named and waiting are deleted, so the count is of real files: one
      // waiting key named twice, plus one made up, gives 1.
      const own = waiting.flatMap(({ objectKey }) => (named.has(objectKey) ? [objectKey] : []))
      await deleteObjectKeys(store, own)
      return { status: 200, body: { deleted: own.length } }
    },
  },
]
