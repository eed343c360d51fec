import { deviceObjectKey, readRegistration } from '../devices.ts'
import { storeOf } from '../plane.ts'
import { jsonBody, type Route } from '../route.ts'
import { putJsonObject } from '../spaces.ts'

export const deviceRoutes: readonly Route[] = [
  {
    method: 'POST',
    path: '/v1/device/register',
    async handle(call) {
      const { keyId, ...device } = readRegistration(jsonBody(call))
      const registeredAt = call.plane.now().toISOString()
      await putJsonObject(storeOf(call.plane), deviceObjectKey(keyId), { ...device, registeredAt })
      return { status: 200, body: { keyId } }
    },
  },
]
