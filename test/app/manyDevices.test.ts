/*
 * Plays out what can happen between Macs and a phone that share one cloud held in memory, then
 * checks that they agree and that no written line is gone. The first test draws a random story of
 * edits, crashes, restores and deletions, while a songbook keeps account of the lines that are
 * still owed. The second follows a fixed story, in which one Mac starts from a copy of another's
 * home and both go on writing. Both finish with several rounds of syncing before anything is
 * compared, since a device can learn of a change only after another has published it.
 */
import { setTimeout } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { between, pick, type Random, seededRandom } from '../../scripts/sample-library/random.ts'
import { ContainerPaths } from '../../src/container/paths.ts'
import { getTranscript } from '../../src/database/transcripts.ts'
import { isPhoneId } from '../../src/shared/sourceIds.ts'
import { SYNCED_STORE_RECORDINGS_DIR } from '../../src/voice-memos/syncedStore.ts'
import { type Agreed, asShown, onMac } from '../agreed.ts'
import type { Cloud } from '../iCloudFolder.ts'
import { makeMemoLibrary } from '../memoLibrary.ts'
import { mergeAnew } from '../otherMerge.ts'
import { Phone } from '../phone.ts'
import { type SimulatedMac, startMac } from '../simulatedMac.ts'
import { useStandIns } from '../standIns.ts'

// More of it: PELLUCRANE_SYNC_STEPS=3000 PELLUCRANE_SEED=7 npx vitest run test/app/manyDevices
const STEPS = Number(process.env.PELLUCRANE_SYNC_STEPS ?? 120)
/**
 * A given seed runs alone; otherwise seeds 1 and 2 each become a test of their own.
 */
const SEEDS = process.env.PELLUCRANE_SEED ? [Number(process.env.PELLUCRANE_SEED)] : [1, 2]
const MEMOS = ['memo-1', 'memo-2', 'memo-3', 'memo-4']
const HOUR_MS = 3_600_000
/** Enough for every device to hear from every other, also of what it published last. */
const LAST_ROUNDS = 6

/**
 * No text gives no lines, where a plain split of an empty text would give one empty line that then
 * counts as seen.
 */
const linesOf = (text: string | null | undefined) => (text ? text.split('\n') : [])

/** Knows the lines that must still be somewhere: each until a user who sees it writes other words in its place. */
class Songbook {
  readonly #random: Random
  /**
   * From each owed line to the recording it was written into. The running number makes every line
   * unique, so its text can serve as the key.
   */
  readonly #recordingOf = new Map<string, string>()
  #count = 0

  constructor(random: Random) {
    this.#random = random
  }

  /** What the user makes of the lines in sight: a verse more, or all of it anew. */
  edit = (shown: readonly string[]) => [...(this.#random() < 0.6 ? shown : []), `line ${++this.#count}`]

  wrote(id: string, shown: readonly string[], lines: readonly string[]) {
    for (const line of shown) if (!lines.includes(line)) this.#recordingOf.delete(line)
    for (const line of lines) if (!shown.includes(line)) this.#recordingOf.set(line, id)
  }

  /**
   * A line counts as found in whichever text it turns up, even under another recording. Lines of
   * recordings that were deleted for good are excused.
   */
  missingFrom(texts: Iterable<string | null>, deleted: ReadonlySet<string>) {
    const found = new Set(Array.from(texts).flatMap(linesOf))
    return [...this.#recordingOf].filter(([line, id]) => !found.has(line) && !deleted.has(id))
  }
}

/**
 * The id is drawn for every step; acts that have no use for it ignore it. A promise that comes
 * back is awaited before the next step.
 */
type Act = (mac: SimulatedMac, id: string) => unknown

// The time allowed grows with the story: 120 steps get 120 seconds plus one second each, four
// minutes in all.
test.for(SEEDS)(
  'a phone and two Macs end with the same library and lose no line, whatever happens (%i)',
  {
    timeout: 120_000 + STEPS * 1000,
  },
  async (seed) => {
    const random = seededRandom(seed, 0)
    await makeMemoLibrary(MEMOS)
    const cloud: Cloud = new Map()
    const hoursAhead = () => between(random, -4, 4)
    const newMac = () =>
      startMac({ cloud, random, store: SYNCED_STORE_RECORDINGS_DIR, hoursAhead: hoursAhead() })
    const macs = [await newMac(), await newMac()] as const
    // Drawn once, so the phone's clock is wrong by a steady amount instead of jumping at each
    // reading. All draws come from one sequence, so adding or moving one changes the story that a
    // seed gives.
    const phoneAhead = hoursAhead() * HOUR_MS
    const phone = new Phone({ cloud, random, now: () => Date.now() + phoneAhead })

    const songs = new Songbook(random)
    // A copy, because new recordings are pushed to it while MEMOS must keep telling which ones
    // were there from the start.
    const ids = [...MEMOS]
    const deleted = new Set<string>()
    /** Words that are typed on a Mac into a recording of the phone's stay on that Mac. */
    const withOwnWords = new Set<string>()
    let count = 0
    const text = () => `text ${++count}`

    const writeOnMac =
      (edit: (shown: readonly string[]) => string[]): Act =>
      async (mac, id) => {
        // What the user has in sight is read right before the edit. It goes along as
        // knownSegments, and the songbook measures the edit against it.
        const shown = mac.withIndex((index) => getTranscript(index, id))
        const before = linesOf(shown?.text)
        const lines = edit(before)
        const known = new Map(shown?.segments.map((line) => [line.text, line]))
        // The order of the spreads matters: a line that was there before keeps its own time and
        // chords, and only a new line takes its position as its time. New chords, in about three
        // of ten lines, come last and replace the old ones.
        const segments = lines.map((line, t) => ({
          t,
          text: line,
          ...known.get(line),
          ...(random() < 0.3 && { chords: pick(random, ['Am', 'G7', ' F']) }),
        }))
        const body = { segments, knownSegments: shown?.segments ?? [] }
        const { ok } = await mac.send('PUT', `recordings/${id}/transcript`, body)
        // A refused edit changes nothing in the songbook, or it would demand lines that were never
        // stored. Their numbers are used up all the same.
        if (!ok) return
        songs.wrote(id, before, lines)
        if (isPhoneId(id)) withOwnWords.add(id)
      }
    const label = (mac: SimulatedMac, item: object) =>
      mac.send('PUT', 'recordings/labels', { items: [{ knownTags: [], ...item }] })
    const rename: Act = (mac, id) => mac.send('PUT', `recordings/${id}/title`, { title: text() })
    const write = writeOnMac(songs.edit)
    // Four of the nine entries are edits, so these come up most. The one that returns no lines
    // empties the transcript, which gives up every line that was in sight.
    const macsActs: Act[] = [
      ...[write, write, write, write],
      writeOnMac(() => []),
      rename,
      (mac, id) => label(mac, { id, note: text() }),
      (mac, id) => label(mac, { id, tags: [pick(random, ['Keepers', 'Hold', 'slow'])] }),
      (mac, id) =>
        mac.send('POST', 'recordings/state', { ids: [id], state: pick(random, ['trashed', 'active']) }),
    ]

    const writeOnPhone = (id: string) => {
      // The phone's view is merged from the operations it holds itself, so it edits only what has
      // reached it.
      const shown = linesOf(mergeAnew(phone.ops).get(id)?.words)
      const lines = songs.edit(shown)
      const segments = lines.map((line, t) => ({ t, text: line }))
      phone.write(id, 'transcript.set', { text: lines.join('\n'), segments, userEdited: true })
      songs.wrote(id, shown, lines)
    }
    const phonesActs: ((id: string) => unknown)[] = [
      ...[writeOnPhone, writeOnPhone, writeOnPhone, writeOnPhone],
      (id) => phone.write(id, 'title.set', { title: text(), titleSource: 'user' }),
      (id) => phone.write(id, 'note.set', { note: text() }),
      (id) =>
        phone.write(id, pick(random, ['tag.add', 'tag.remove']), { tag: pick(random, ['keepers', 'slow']) }),
      (id) => phone.write(id, 'state.set', { state: pick(random, ['trashed', 'active']) }),
      (id) => {
        // The four memos are never deleted for good; of the other recordings drawn here, about
        // three in ten are.
        if (MEMOS.includes(id) || random() < 0.7) return
        phone.write(id, 'state.set', { state: 'deleted' })
        deleted.add(id)
      },
    ]

    const recordOnPhone = () => {
      // The list only grows, so its length gives an unused id: the first is "phone:4" if no Mac
      // has recorded before.
      const id = `phone:${ids.length}`
      phone.record(id, Buffer.from(text()))
      ids.push(id)
    }
    const restoreSomething = async (mac: SimulatedMac) => {
      const { snapshots } = await mac.snapshots()
      if (snapshots.length) await mac.send('POST', `snapshots/${pick(random, snapshots).id}/restore`)
    }
    const crash: Act = async (mac, id) => {
      // The work is started but not awaited, so that the crash can hit it midway. Its failure is
      // caught at once, and it is awaited after the crash so that nothing of it runs on into the
      // next step. The sync function is called detached from its Mac, here and in the last rounds,
      // so it must not rely on "this".
      const answer = Promise.resolve(pick(random, [mac.sync, () => rename(mac, id)])()).catch(() => null)
      await setTimeout(between(random, 0, 100))
      await mac.crash()
      await answer
    }
    const emptyFolder = () => {
      // Cleared in place, because all devices were handed this same map.
      cloud.clear()
      for (const mac of macs) mac.folder.empty()
      phone.putBack()
    }
    /** How often each comes, beside the others. */
    const happenings: Record<string, [often: number, act: Act]> = {
      useMac: [24, (mac, id) => pick(random, macsActs)(mac, id)],
      // It knows only of what the others have told it.
      usePhone: [16, (_, id) => mergeAnew(phone.ops).has(id) && pick(random, phonesActs)(id)],
      recordOnMac: [2, async (mac) => ids.push(await mac.record())],
      recordOnPhone: [2, recordOnPhone],
      exchange: [10, () => phone.exchange()],
      iCloud: [10, (mac) => mac.folder.stir()],
      sync: [12, (mac) => mac.sync()],
      saveSnapshot: [2, (mac) => mac.send('POST', 'snapshots')],
      restore: [2, restoreSomething],
      startOver: [1, (mac) => mac.send('POST', 'profile/start-over')],
      crash: [2, crash],
      emptyFolder: [1, emptyFolder],
    }
    // Each name stands in the list as often as its weight says. The weights add up to 84, so
    // useMac with 24 is drawn in about two of seven steps.
    const steps = Object.entries(happenings).flatMap(([name, [often]]) => Array<string>(often).fill(name))
    const story: string[] = []
    for (let step = 0; step < STEPS; step++) {
      const name = pick(random, steps)
      const id = pick(random, ids)
      // Seven of ten steps go to the first Mac, so the two have unequal shares in the story.
      const at = random() < 0.7 ? 0 : 1
      story.push(`${name} ${at} ${id}`)
      await happenings[name]?.[1](macs[at], id)
    }
    // Printed before the checks, so that a failing run shows the steps that led there.
    console.log(story.join('\n'))

    // The phone comes last in a round, so what it passes on can reach the Macs only in the next
    // one. That is one reason why a single round isn't enough.
    for (let round = 0; round < LAST_ROUNDS; round++) {
      for (const { folder, sync } of macs) {
        folder.settle()
        expect(await sync()).toMatchObject({ ok: true })
        folder.settle()
      }
      phone.exchange({ everything: true })
    }

    const agreed = mergeAnew(phone.ops)
    // Goes through the recordings the phone knows and reads each from the given side. Where a Mac
    // has words of its own for a phone's recording, the words are blanked on both sides of the
    // comparison and the rest is still compared.
    const everything = (read: (id: string, onPhone: Agreed) => Agreed) =>
      Array.from(agreed, ([id, onPhone]) => {
        const shown = read(id, onPhone)
        return asShown(id, withOwnWords.has(id) ? { ...shown, words: null } : shown)
      })
    const onPhone = everything((_, shown) => shown)
    // The texts of all devices are gathered here, since a line may survive on just one of them.
    const texts = Array.from(agreed.values(), ({ words }) => words)
    for (const mac of macs) {
      expect(mac.withIndex((index) => everything((id) => onMac(index, id)))).toEqual(onPhone)
      const listed = (await mac.list()).map(({ id }) => id)
      // The list may hold more than this, but no recording that wasn't deleted may be missing.
      expect(listed).toEqual(expect.arrayContaining(ids.filter((id) => !deleted.has(id))))
      texts.push(...(await mac.everyText()))
    }
    expect(songs.missingFrom(texts, deleted)).toEqual([])
  },
)

test('a Mac set up from another one’s copy, and that one, end with the songs and the verses of both', {
  timeout: 120_000,
}, async () => {
  useStandIns()
  const [memo = ''] = MEMOS
  await makeMemoLibrary([memo])
  const cloud: Cloud = new Map()
  const common = { cloud, random: seededRandom(1, 0), store: SYNCED_STORE_RECORDINGS_DIR, hoursAhead: 0 }
  const old = await startMac({ ...common, hardwareId: '4D1A0F5C-93B2-5E7A-8C46-21F0B7E9D3A8' })
  const write = (mac: SimulatedMac, ...lines: string[]) => {
    const knownSegments = mac.withIndex((index) => getTranscript(index, memo))?.segments ?? []
    const segments = lines.map((text) => ({ t: 0, text }))
    return mac.send('PUT', `recordings/${memo}/transcript`, { segments, knownSegments })
  }
  await write(old, 'Low tide')
  const songs = [await old.record()]
  await old.sync()
  const hardwareId = '7B20C1E4-05D9-5A3F-9E17-C4A86D0F2B31'
  // The second Mac starts only after the first has written, recorded and synced. It is given the
  // same home but another hardware id.
  const macs = [old, await startMac({ ...common, hardwareId, copyOf: old.home })]

  for (const [at, mac] of macs.entries()) {
    // Both start from "Low tide" and add a verse without a sync in between, so neither has seen
    // the other's: "verse 0" on the old Mac, "verse 1" on the new one.
    await write(mac, 'Low tide', `verse ${at}`)
    songs.push(await mac.record())
  }
  for (let round = 0; round < LAST_ROUNDS; round++) {
    for (const { folder, sync } of macs) {
      folder.settle()
      expect(await sync()).toMatchObject({ ok: true })
      folder.settle()
    }
  }
  const paths = new ContainerPaths('')
  for (const mac of macs) {
    expect([...cloud.keys()]).toContain(paths.deviceOpChunk(mac.deviceId, 1))
    // Four recordings on each Mac: the memo, the song from before the copy, and one that each
    // recorded after it.
    expect((await mac.list()).map(({ id }) => id).sort()).toEqual([memo, ...songs].sort())
    for (const id of songs)
      expect(await mac.send('GET', `recordings/${id}/peaks`)).toMatchObject({ ok: true })
    // One Mac's words stand, the other's are their one original text.
    const texts = (await mac.everyText()).sort()
    expect(texts).toEqual(['Low tide\nverse 0', 'Low tide\nverse 1'])
  }
})
