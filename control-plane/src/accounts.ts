import { posix } from 'node:path'
import { requireCredential } from './credentials.ts'
import { checkDevice, deviceObjectKey } from './devices.ts'
import { log } from './log.ts'
import { accountPrefix, hasRoomFor, SYNC_MAX_BYTES, type UploadedFile } from './phoneUploads.ts'
import { storeOf } from './plane.ts'
import { Refusal } from './refusal.ts'
import type { Call } from './route.ts'
import {
  deleteObjectKeys,
  findJsonObject,
  listPrefix,
  PRESIGN_EXPIRES_SECONDS,
  putJsonObject,
  type SpacesConfig,
  updateJsonObject,
} from './spaces.ts'

/** One that may come, since its address was handed out. */
interface ExpectedFile extends UploadedFile {
  /** When its address ends, in milliseconds. */
  until: number
}

/** What the record of a device tells of the one account that it opened. An account is known by its prefix. */
interface Opener {
  account?: string
  expected?: ExpectedFile[]
}

/** Tells which device opened an account. It's open as long as that device says so, too. */
const openerKey = (account: string) => `accounts/${posix.basename(account)}.json`

const readOpener = async (store: SpacesConfig, device: string) =>
  ((await findJsonObject(store, deviceObjectKey(device))) ?? {}) as Opener

async function findOpener(store: SpacesConfig, account: string) {
  const found = (await findJsonObject(store, openerKey(account))) as { device: string } | null
  if (!found) return null
  const opener = await readOpener(store, found.device)
  return opener.account === account ? found.device : null
}

const stillExpected = ({ expected = [] }: Opener, now: Date) =>
  expected.filter(({ until }) => until > now.getTime())

/** What waits for the Mac, oldest first. Told no size, the store takes a file of any, and one that's too large goes. */
export async function listWaiting(store: SpacesConfig, account: string) {
  const arrived = await listPrefix(store, account)
  for (const { objectKey, sizeBytes } of arrived) {
    if (sizeBytes <= SYNC_MAX_BYTES) continue
    await deleteObjectKeys(store, [objectKey])
    log('upload.too_large', { sizeBytes })
  }
  return arrived.filter(({ sizeBytes }) => sizeBytes <= SYNC_MAX_BYTES)
}

/** By what the caller's phone and Mac share. */
async function findAccount(call: Call) {
  const credential = requireCredential(call)
  const prefix = accountPrefix(credential)
  return { credential, prefix, device: await findOpener(storeOf(call.plane), prefix) }
}

/**
 * The caller's account, which is open from now on: a registered device asks for it. A device has one account. It gets
 * another one, as when the phone was set up anew, once the first holds nothing and no file can come any more.
 */
async function openAccount(call: Call, device: string) {
  const store = storeOf(call.plane)
  const account = await findAccount(call)
  const { prefix } = account
  if (account.device) return account
  const { account: earlier } = await readOpener(store, device)
  const waiting = earlier && earlier !== prefix ? await listWaiting(store, earlier) : []
  await updateJsonObject(store, deviceObjectKey(device), (stored) => {
    const record = stored as Opener
    if (record.account === prefix) return undefined
    const isEmpty = waiting.length === 0 && stillExpected(record, call.plane.now()).length === 0
    if (record.account !== earlier || !isEmpty) {
      throw new Refusal(409, 'Recordings still wait in the account that this Mac had before')
    }
    return { ...record, account: prefix, expected: [] }
  })
  await putJsonObject(store, openerKey(prefix), { device })
  return account
}

const notOpen = () => new Refusal(403, "This account's Mac hasn't asked for recordings yet. Try again later.")

/** The caller's account, with the device that opened it. */
export async function requireAccount(call: Call) {
  const { device, ...account } = await findAccount(call)
  if (!device) throw notOpen()
  return { ...account, device }
}

/** The account of a Mac that signs. One whose signature doesn't hold, as when its clock is off, opens none, but has its own. */
export async function accountOfMac(call: Call) {
  const caller = await checkDevice(call)
  if (caller.ok) return openAccount(call, caller.device)
  const account = await findAccount(call)
  if (!account.device) throw new Refusal(caller.status, caller.error)
  return account
}

/** Keeps a place for a file whose address is handed out. */
export async function expectFile(
  { plane }: Call,
  { prefix, device }: { prefix: string; device: string },
  { objectKey, sizeBytes }: { objectKey: string; sizeBytes: number | null },
) {
  const store = storeOf(plane)
  const waiting = await listWaiting(store, prefix)
  await updateJsonObject(store, deviceObjectKey(device), (stored) => {
    const record = stored as Opener
    if (record.account !== prefix) throw notOpen()
    const now = plane.now()
    const until = now.getTime() + PRESIGN_EXPIRES_SECONDS * 1000
    const expected = [
      ...stillExpected(record, now),
      { objectKey, sizeBytes: sizeBytes ?? SYNC_MAX_BYTES, until },
    ]
    if (!hasRoomFor(waiting, expected)) {
      throw new Refusal(429, 'Too many recordings wait for the Mac. Try again later.')
    }
    return { ...record, expected }
  })
}
