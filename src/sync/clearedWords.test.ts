/*
 * Follows a transcript through writing, clearing and hearing again, on a test server and a
 * simulated phone that share one in-memory cloud. Each stage changes words on one or both sides,
 * syncs, and compares what the two hold. The stages build on each other's recordings and have to
 * run in this order.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { seededRandom } from '../../scripts/sample-library/random.ts'
import { openServerIndex, startTestServer } from '../../test/apiServer.ts'
import { type Cloud, ICloudFolder } from '../../test/iCloudFolder.ts'
import { makeMemoLibrary } from '../../test/memoLibrary.ts'
import { Phone } from '../../test/phone.ts'
import { storeSungTake } from '../../test/sungTake.ts'
import { syncDeviceId } from '../container/identity.ts'
import { listSavedTexts } from '../database/savedTexts.ts'
import { getTranscript } from '../database/transcripts.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { writeSettings } from '../settings/settings.ts'

test('words that the user clears are gone on every device, until the recording is heard again', async () => {
  await makeMemoLibrary(['unheard', 'just heard', 'heard', 'heard elsewhere'])
  const root = join(WORKBENCH_HOME, 'container')
  mkdirSync(root, { recursive: true })
  const { send } = await startTestServer()
  // With publishing off, the first sync can bring in the phone's words while this Mac announces
  // nothing.
  writeSettings({ publishToContainer: false })
  await send('PUT', '/api/settings', { syncContainerPath: root })
  const index = openServerIndex()
  const cloud: Cloud = new Map()
  const random = seededRandom(1, 0)
  const folder = new ICloudFolder(root, syncDeviceId(), cloud, random)
  const phone = new Phone({ cloud, random })
  // The phone exchanges before and after the Mac's scan, and the folder settles on both sides of
  // it, so one call carries changes both ways.
  const sync = async () => {
    phone.exchange({ everything: true })
    folder.settle()
    await send('POST', '/api/sync/container/scan')
    folder.settle()
    phone.exchange({ everything: true })
  }
  // Called without lines it sends an empty list of segments, which is how the user clears the
  // words.
  const write = (id: string, ...lines: string[]) =>
    send('PUT', `/api/recordings/${id}/transcript`, { segments: lines.map((text) => ({ t: 0, text })) })
  const words = (id: string) => [
    getTranscript(index, id)?.text,
    phone.library().get(id)?.transcript.value?.text,
  ]
  const kept = (id: string) => listSavedTexts(index, id).map(({ text }) => text)

  // The phone knows the memo from another Mac; this one has yet to announce it.
  phone.write('unheard', 'transcript.set', { text: 'too early', segments: [], userEdited: true })
  await sync()
  await write('unheard', 'typed')
  writeSettings({ publishToContainer: true })
  storeSungTake(index, 'just heard', ['misheard'])
  for (const id of ['unheard', 'just heard']) await write(id)
  await sync()
  // Cleared words look different on the two sides: the index answers no transcript, while the
  // phone holds an empty text.
  const gone = [undefined, '']
  expect([words('unheard'), words('just heard')]).toEqual([gone, gone])
  expect(kept('unheard')).toEqual(['typed', 'too early'])

  storeSungTake(index, 'heard', ['misheard'])
  phone.write('heard elsewhere', 'transcript.set', { text: 'by phone', segments: [] })
  await sync()
  for (const id of ['heard', 'heard elsewhere']) await write(id, 'typed')
  await sync()
  // No sync runs between the phone's edit and the clearing, so the Mac clears without having seen
  // 'a verse'. The clearing still wins, and the verse ends up among the saved texts.
  phone.write('heard elsewhere', 'transcript.set', { text: 'a verse', segments: [], userEdited: true })
  for (const id of ['heard', 'heard elsewhere']) await write(id)
  // The second round adds no change of its own: it shows that a later sync doesn't bring the words
  // back.
  for (let pass = 0; pass < 2; pass++) {
    await sync()
    expect([words('heard'), words('heard elsewhere')]).toEqual([gone, gone])
    expect(kept('heard elsewhere')).toEqual(['typed', 'a verse'])
  }
  // Only a new transcription lifts the clearing, and its words reach the phone too.
  storeSungTake(index, 'heard', ['heard'])
  await sync()
  expect(words('heard')).toEqual(['heard', 'heard'])
})
