import { deviceObjectKey, readRegistration } from '../devices.ts'
import { storeOf } from '../plane.ts'
import { jsonFields, type Route } from '../route.ts'
import { updateJsonObject } from '../spaces.ts'

export const deviceRoutes: readonly Route[] = [
  {
    method: 'POST',
    path: '/v1/device/register',
    async handle(call) {
      const { keyId, ...device } = readRegistration(await jsonFields(call))
      const registeredAt = call.plane.now().toISOString()
      // Whoever else learns the public key can't say that it's another Mac's.
      await updateJsonObject(storeOf(call.plane), deviceObjectKey(keyId), (stored) =>
        stored === null ? { ...device, registeredAt } : undefined,
      )
      return { status: 200, body: { keyId } }
    },
  },
]
