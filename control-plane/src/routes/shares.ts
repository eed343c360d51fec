/*
 * Makes private links to recordings, counts listens and lets a link's maker see its log or revoke
 * it. A link is two objects in the store, a record and a sound, whose keys both follow from the
 * token. Making one stores the record and returns a signed address for the sound; listening
 * updates the record first and only then signs an address to fetch from. Stats and revoking
 * require the signature of the Mac that the record names as owner.
 */
import { requireDevice } from '../devices.ts'
import { inTurn } from '../inTurn.ts'
import { storeOf } from '../plane.ts'
import { Refusal } from '../refusal.ts'
import { type Call, jsonFields, type Route } from '../route.ts'
import {
  isOpen,
  newToken,
  readNewShare,
  type ShareRecord,
  shareObjectKeys,
  statsOf,
  withListen,
} from '../shares.ts'
import {
  deleteObjectKeys,
  findJsonObject,
  presignGetUrl,
  presignPutUrl,
  putJsonObject,
  updateJsonObject,
} from '../spaces.ts'
import { SupportRateLimiter } from '../support.ts'

const LINKS_AN_HOUR = 60
/**
 * Shared by all calls, so that a Mac's count carries over from one request to the next.
 */
const limiter = new SupportRateLimiter(LINKS_AN_HOUR)

const keysOf = ({ params }: Call) => shareObjectKeys(params.token ?? '')

/** Nobody but this server writes these records. */
function asShare(stored: unknown) {
  // This also runs inside the listen's update, where the throw stops the write: a record found
  // missing isn't made anew.
  if (stored === null) throw new Refusal(404, 'There is no such link')
  return stored as ShareRecord
}

const findShare = async (call: Call) =>
  asShare(await findJsonObject(storeOf(call.plane), keysOf(call).record))

async function findOwnShare(call: Call) {
  // The signature is checked before the lookup, so an unsigned caller gets 401 whether or not the
  // link exists.
  const device = await requireDevice(call)
  const share = await findShare(call)
  if (share.owner !== device) throw new Refusal(403, 'This link was made by another Mac')
  return share
}

export const shareRoutes: readonly Route[] = [
  {
    method: 'POST',
    path: '/v1/share',
    async handle(call) {
      const owner = await requireDevice(call)
      const store = storeOf(call.plane)
      const now = call.plane.now()
      // Invalid fields are refused before the limiter is asked, so they use up none of the Mac's
      // sixty places.
      const { share, sizeBytes } = readNewShare(await jsonFields(call), owner, now)
      if (limiter.limited(owner, now.getTime())) {
        throw new Refusal(429, `A Mac makes at most ${LINKS_AN_HOUR} private links an hour. Try again later.`)
      }
      const token = newToken(share.lifetime)
      const { record, sound } = shareObjectKeys(token)
      await putJsonObject(store, record, share)
      // Signed for this type and length, so the store takes only the sound that was announced.
      const uploadUrl = await presignPutUrl(store, sound, 'application/octet-stream', sizeBytes)
      return { status: 200, body: { token, uploadUrl, expiresAt: share.expiresAt } }
    },
  },
  {
    method: 'GET',
    path: '/v1/share/:token',
    // Chat programs fetch every link they see, so this counts for nothing.
    async handle(call) {
      const share = await findShare(call)
      return { status: 200, body: { header: share.header, open: isOpen(share, call.plane.now()) } }
    },
  },
  {
    method: 'POST',
    path: '/v1/share/:token/listen',
    async handle(call) {
      const { record, sound } = keysOf(call)
      const store = storeOf(call.plane)
      // Taken once, so a listen that has to wait for others is judged and logged by the time it
      // came in.
      const now = call.plane.now()
      // Whether the link is open must be checked within the update, on the record about to be
      // written. Checked before it, two listens could both find a one-time link open.
      await updateJsonObject(store, record, (stored) => {
        const share = asShare(stored)
        if (!isOpen(share, now)) throw new Refusal(410, 'This link has ended')
        return withListen(share, call.address, now)
      })
      return { status: 200, body: { audioUrl: await presignGetUrl(store, sound) } }
    },
  },
  {
    method: 'GET',
    path: '/v1/share/:token/stats',
    async handle(call) {
      const share = await findOwnShare(call)
      return { status: 200, body: statsOf(share, call.plane.now()) }
    },
  },
  {
    method: 'POST',
    path: '/v1/share/:token/revoke',
    async handle(call) {
      // Must come before any delete; it throws for a missing link and for another Mac's.
      await findOwnShare(call)
      const { record, sound } = keysOf(call)
      const store = storeOf(call.plane)
      // At once, however many listens wait. The record goes last: as long as it's there, its owner can ask once more.
      await deleteObjectKeys(store, [sound, record])
      // A store that ignores conditions lets a listen in hand write the record anew.
      await inTurn(record, () => deleteObjectKeys(store, [record]))
      return { status: 200, body: { ok: true } }
    },
  },
]
