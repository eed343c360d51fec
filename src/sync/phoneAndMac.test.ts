/*
 * Lets the real server, a simulated phone and a second simulated Mac change one library at random,
 * and checks that they end up agreeing. The simulated devices work on the cloud map directly,
 * while the server sees a folder that `ICloudFolder` ties to that map. The test first makes
 * recordings and announces them, then runs the random steps, and then exchanges until the outbox
 * is empty. Only after that are texts, libraries and sound compared, since differences are normal
 * along the way.
 */
import { mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { pick, seededRandom } from '../../scripts/sample-library/random.ts'
import { type Agreed, asShown, onMac, travellingTags } from '../../test/agreed.ts'
import { openServerIndex, startTestServer } from '../../test/apiServer.ts'
import { type Cloud, ICloudFolder } from '../../test/iCloudFolder.ts'
import { makeMemoLibrary } from '../../test/memoLibrary.ts'
import { Phone } from '../../test/phone.ts'
import { macsProcessing, macsUser, phonesUser, textMaker } from '../../test/syncUsers.ts'
import { syncDeviceId } from '../container/identity.ts'
import { type MergedRecording, presentTags } from '../container/mergedRecording.ts'
import { countOutboxOps } from '../database/outbox.ts'
import { getRecordingState } from '../database/recordingState.ts'
import { WORKBENCH_AUDIO_DIR, WORKBENCH_HOME } from '../filesystem/paths.ts'
import { writeSettings } from '../settings/settings.ts'
import { fileStemForSourceId } from '../shared/sourceIds.ts'
import { parseChunk } from '../shared/syncChunk.ts'

// More of it: PELLUCRANE_SYNC_STEPS=5000 PELLUCRANE_SYNC_RECORDINGS=100 PELLUCRANE_SEED=7 npx vitest run src/sync/phoneAndMac
const STEPS = Number(process.env.PELLUCRANE_SYNC_STEPS ?? 250)
/** Of the Mac, and as many of the others. */
const RECORDINGS = Number(process.env.PELLUCRANE_SYNC_RECORDINGS ?? 20)
const SEED = Number(process.env.PELLUCRANE_SEED ?? 1)
const HALF_AN_HOUR = 1_800_000

/**
 * Brings a phone's view into the form that the Mac's is compared in. Empty text counts as no
 * words. Category and rating are left out, because they are never published.
 */
function onPhone({ state, title, transcript, note, reviewed, ...merged }: MergedRecording): Agreed {
  return {
    state: state.value,
    title: title.value,
    words: transcript.value?.text || null,
    tags: travellingTags(presentTags(merged)),
    note: note.value,
    reviewed: reviewed.value,
  }
}

/** What a device told of the user's own texts. */
const textsToldBy = (deviceId: string, cloud: Cloud) =>
  [...cloud]
    .filter(([path]) => path.startsWith(`devices/${deviceId}/ops/`))
    .flatMap(([, chunk]) => parseChunk(chunk.toString('utf8')).ops)
    .filter(({ type }) => type !== 'tag.remove')
    .flatMap(({ payload: { title, text, tag, note } }) => [title, text, tag, note])
    .filter((text) => String(text).startsWith('typed'))

test('devices that all change the library, online and off, end with the same and lose nothing', {
  timeout: 120_000 + STEPS * 100,
}, async () => {
  const random = seededRandom(SEED, 0)
  const newText = textMaker(random)
  const memos = Array.from({ length: RECORDINGS }, (_, at) => `memo-${at}`)
  await makeMemoLibrary(memos)
  const root = join(WORKBENCH_HOME, 'container')
  mkdirSync(root, { recursive: true })
  const { send } = await startTestServer()
  await send('PUT', '/api/settings', { syncContainerPath: root })
  const index = openServerIndex()
  const sync = async () =>
    expect(await send('POST', '/api/sync/container/scan')).toMatchObject({ status: 200 })

  const cloud: Cloud = new Map()
  const folder = new ICloudFolder(root, syncDeviceId(), cloud, random)
  /** No two clocks agree. */
  const makeDevice = (deviceId: string) => {
    // Up to a quarter of an hour slow or fast, fixed for the device's lifetime: a draw of 0.75
    // puts it 7.5 minutes ahead.
    const ahead = Math.floor((random() - 0.5) * HALF_AN_HOUR)
    return new Phone({ cloud, random, deviceId, now: () => Date.now() + ahead })
  }
  const phone = makeDevice('phone:1')
  const otherMac = makeDevice('mac:2')
  const exchangeAll = async () => {
    folder.settle()
    // The phone goes twice: the other Mac hears of its changes in between, and the second turn
    // brings the phone what the other Mac had to tell.
    for (const device of [phone, otherMac, phone]) device.exchange({ everything: true })
    folder.settle()
    // The pass comes last, so what it publishes reaches the other devices in the next round at the
    // earliest.
    await sync()
  }

  const ids = [...memos]
  const sounds = new Map<string, { path: string; sound: Buffer }>()
  function record(device: Phone) {
    // The count of ids makes each new one unique. With 20 memos the first two are `rec:20` and
    // `phone:21`.
    const id = `${device === phone ? 'phone' : 'rec'}:${ids.length}`
    const sound = Buffer.from(newText('heard'))
    ids.push(id)
    sounds.set(id, { path: join(device.deviceId, `${fileStemForSourceId(id)}.m4a`), sound })
    device.record(id, sound)
    device.write(id, 'transcript.set', { text: newText('heard'), segments: [] })
    if (random() < 0.5) device.write(id, 'title.set', { title: newText('heard'), titleSource: 'local' })
  }
  // The other Mac makes every fourth recording, 5 of the default 20, and the phone the rest.
  for (let at = 0; at < RECORDINGS; at++) record(at % 4 === 0 ? otherMac : phone)
  // The Mac announces its own before any is changed, so that it has to tell every change exactly once.
  await exchangeAll()

  // Act and recording are drawn when the step runs, not when it's built. As `ids` is passed by
  // reference, recordings added later can be drawn too.
  const actOn = (acts: readonly ((id: string) => unknown)[], on: readonly string[]) => () =>
    pick(random, acts)(pick(random, on))
  const { acts: macsActs, told, takenBack, keptHere } = macsUser({ send, index }, random, newText)
  const useMac = actOn(macsActs, ids)
  const usePhone = actOn(phonesUser(phone, random, newText), ids)
  const macShows = () => ids.map((id) => asShown(id, onMac(index, id)))
  /** While the others say nothing new, no pass may take back what was just done here. */
  const editBetweenPasses = async () => {
    // Takes in what is still waiting, so that the second pass has no news from others and any
    // difference is its own doing. Steps are awaited one by one, so no device exchanges in
    // between.
    await sync()
    const id = pick(random, ids)
    // What the others did to a deleted recording shows once it's back.
    if (getRecordingState(index, id) === 'deleted') return
    await pick(random, macsActs)(id)
    const shown = macShows()
    await sync()
    expect(macShows()).toEqual(shown)
  }
  // Entries are drawn with equal chance, so repeating one gives it weight: 4 of the 17 are plain
  // use of the Mac. One entry runs a pass and a user's act at the same time, to let them overlap.
  const steps = [
    ...[useMac, useMac, useMac, useMac, usePhone, usePhone, usePhone],
    actOn(phonesUser(otherMac, random, newText), ids),
    actOn(macsProcessing(index, newText), memos),
    () => record(phone),
    () => phone.exchange(),
    () => otherMac.exchange(),
    () => folder.stir(),
    sync,
    () => Promise.all([sync(), useMac()]),
    editBetweenPasses,
    () => writeSettings({ publishToContainer: random() < 0.7 }),
  ]
  for (let step = 0; step < STEPS; step++) await pick(random, steps)()

  // The random steps may have left publishing off, and the changes waiting in the outbox have to
  // get out.
  writeSettings({ publishToContainer: true })
  await exchangeAll()
  while (countOutboxOps(index) > 0) await exchangeAll()
  // An empty outbox means that the last pass published the rest, but the others haven't read that
  // yet.
  await exchangeAll()

  // Leaves out texts that were taken back, since those may or may not have been told. Sorting
  // ignores the order but keeps repeats, so a text told twice fails as much as one that was lost.
  const known = (texts: readonly unknown[]) => texts.filter((text) => !takenBack.has(String(text))).sort()
  expect(known(textsToldBy(syncDeviceId(), cloud))).toEqual(known(told))
  const library = phone.library()
  expect(otherMac.library()).toEqual(library)
  // The phone's library is what the Mac is expected to show, except for words listed in
  // `keptHere`, which replace the phone's. The check is for undefined, so an entry of null
  // replaces them too.
  const agreed = Array.from(library, ([id, merged]) => {
    const words = keptHere.get(id)
    return asShown(id, { ...onPhone(merged), ...(words !== undefined && { words }) })
  })
  expect(new Map(macShows())).toEqual(new Map(agreed))
  // Covers the recordings made on the other devices. Sound is required for those active on this
  // Mac; a deleted one may be without it.
  for (const [id, { path, sound }] of sounds) {
    const isShown = getRecordingState(index, id) === 'active'
    if (isShown) expect(readFileSync(join(WORKBENCH_AUDIO_DIR, path)), id).toEqual(sound)
  }
})
