/*
 * Registers a device's key under an object named by its key id. A key already stored is left as it
 * is and gets the same answer as a new one.
 */
import { deviceObjectKey, readRegistration } from '../devices.ts'
import { limitByAddress } from '../limitByAddress.ts'
import { storeOf } from '../plane.ts'
import { Refusal } from '../refusal.ts'
import { jsonFields, type Route } from '../route.ts'
import { updateJsonObject } from '../spaces.ts'

/**
 * Made once for the whole process: a limiter made per request would start counting afresh each
 * time.
 */
const isAddressLimited = limitByAddress()

export const deviceRoutes: readonly Route[] = [
  {
    method: 'POST',
    path: '/v1/device/register',
    async handle(call) {
      const { keyId, ...device } = readRegistration(await jsonFields(call))
      const now = call.plane.now()
      await updateJsonObject(storeOf(call.plane), deviceObjectKey(keyId), (stored) => {
        // Every start of an app registers again. Whoever else learns the public key can't say that it's another Mac's.
        if (stored !== null) return undefined
        // Asked only for keys not yet stored, so repeated registrations don't use up an address's
        // allowance.
        if (isAddressLimited(call.address, now.getTime())) {
          throw new Refusal(429, 'Too many new Macs at this internet address. Try again in an hour.')
        }
        return { ...device, registeredAt: now.toISOString() }
      })
      return { status: 200, body: { keyId } }
    },
  },
]
