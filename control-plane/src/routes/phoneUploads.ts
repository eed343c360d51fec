import { requireAccount } from '../callers.ts'
import {
  accountPrefix,
  buildObjectKey,
  objectKeyBelongsToAccount,
  validateUploadSize,
} from '../phoneUploads.ts'
import { storeOf } from '../plane.ts'
import { Refusal } from '../refusal.ts'
import { jsonFields, type Route } from '../route.ts'
import { deleteObjectKeys, listPrefix, presignGetUrl, presignPutUrl } from '../spaces.ts'

/** Holds a phone's recordings for the hours until the Mac fetches them. */
export const phoneUploadRoutes: readonly Route[] = [
  {
    method: 'POST',
    path: '/v1/sync/upload',
    async handle(call) {
      const store = storeOf(call.plane)
      const credential = requireAccount(call)
      const { fileName, sizeBytes } = jsonFields(call)
      const size = validateUploadSize(sizeBytes)
      if (!size.ok) throw new Refusal(400, size.error)
      const name = typeof fileName === 'string' ? fileName : ''
      const key = buildObjectKey(credential, name, call.plane.now())
      if (!key.ok) throw new Refusal(400, key.error)
      const uploadUrl = await presignPutUrl(store, key.objectKey, undefined, size.size ?? undefined)
      return { status: 200, body: { objectKey: key.objectKey, uploadUrl } }
    },
  },
  {
    method: 'GET',
    path: '/v1/sync/pending',
    async handle(call) {
      const store = storeOf(call.plane)
      const waiting = await listPrefix(store, accountPrefix(requireAccount(call)))
      const items = waiting.map(async ({ objectKey, sizeBytes }) => ({
        ...{ objectKey, sizeBytes },
        downloadUrl: await presignGetUrl(store, objectKey),
      }))
      return { status: 200, body: { items: await Promise.all(items) } }
    },
  },
  {
    method: 'POST',
    path: '/v1/sync/ack',
    async handle(call) {
      const store = storeOf(call.plane)
      const credential = requireAccount(call)
      const { objectKeys } = jsonFields(call)
      if (!Array.isArray(objectKeys)) throw new Refusal(400, 'objectKeys must be a list')
      const own = objectKeys.filter((key) => objectKeyBelongsToAccount(key, credential))
      await deleteObjectKeys(store, own)
      return { status: 200, body: { deleted: own.length } }
    },
  },
]
