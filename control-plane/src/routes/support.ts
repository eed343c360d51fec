/*
 * Accepts help requests from registered Macs and leaves the decision to the shared support
 * handler, which gets the limiters, the store, the email settings, the log and the clock from
 * here. The limiters live outside the handler, so their counts last between requests.
 */
import { checkDevice } from '../devices.ts'
import { limitByAddress } from '../limitByAddress.ts'
import { log } from '../log.ts'
import { storeOf } from '../plane.ts'
import { jsonBody, type Route } from '../route.ts'
import { putJsonObject } from '../spaces.ts'
import { handleSupportRequest, readSupportEmailConfig, SupportRateLimiter } from '../support.ts'

const limiter = new SupportRateLimiter()
const isAddressLimited = limitByAddress()

export const supportRoutes: readonly Route[] = [
  {
    method: 'POST',
    path: '/v1/support',
    async handle(call) {
      const store = storeOf(call.plane)
      const caller = await checkDevice(call)
      // The body is read only for a caller whose signature holds; otherwise null goes along with
      // the failed check.
      return handleSupportRequest(caller, caller.ok ? await jsonBody(call) : null, {
        limiter,
        isAddressLimited: (now) => isAddressLimited(call.address, now),
        store: (objectKey, record) => putJsonObject(store, objectKey, record),
        email: readSupportEmailConfig(call.plane.env) ?? undefined,
        log,
        now: call.plane.now,
      })
    },
  },
]
