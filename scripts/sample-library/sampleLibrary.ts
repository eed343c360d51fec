import { existsSync, linkSync, mkdirSync, mkdtempSync, readdirSync, renameSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { removeFolder } from '../../src/filesystem/tempFolder.ts'
import { DOZEN, type SoundKind, songOf } from './dozen.ts'
import { type MemoSound, makeSounds } from './memoSounds.ts'
import { fileDate, nameRecording } from './names.ts'
import { between, cycle, type Random, seededRandom } from './random.ts'
import { type StoreRow, writeStore } from './store.ts'

export interface SampleRecording {
  id: string
  /** What Voice Memos shows. */
  title: string
  kind: SoundKind
  /** What is said in it; null unless it's spoken. */
  spokenText: string | null
  durationSeconds: number
  /** Null when its file isn't on this machine. */
  path: string | null
  trashed: boolean
  /** The audio file carries the words as Voice Memos heard them. */
  hasTranscript: boolean
  /** Whoever reads the database file without its log misses this one. */
  onlyInLog: boolean
}

export interface SampleLibraryOptions {
  /** Made when it's missing, and never one that holds something. */
  folder: string
  count?: number
  seed?: number
}

/** Larger libraries use the same sounds again. */
const DISTINCT_SOUNDS = 2 * DOZEN.length

const NEWEST = Date.UTC(2026, 11, 20, 19, 42, 6)

const HOUR = 3_600_000

function uuid(random: Random) {
  const digits = Array.from({ length: 32 }, () => Math.floor(random() * 16).toString(16)).join('')
  return digits.toUpperCase().replace(/^(.{8})(.{4}).(.{3}).(.{3})(.{12})$/, '$1-$2-4$3-A$4-$5')
}

function describeRecordings(folder: string, count: number, seed: number, sounds: readonly MemoSound[]) {
  let recordedAt = NEWEST
  return Array.from({ length: count }, (_, index) => {
    const random = seededRandom(seed, DISTINCT_SOUNDS + index)
    const role = cycle(DOZEN, index)
    const sound = cycle(sounds, index)
    const date = new Date(recordedAt)
    recordedAt -= Math.round(between(random, 0.1, 30) * HOUR)
    const id = uuid(random)
    const { title, columns } = nameRecording(role.naming, count - index, date, songOf(index), random)
    const fileName = `${fileDate(date)}-${id.slice(0, 8)}.${role.format}`
    const row: StoreRow = {
      ...columns,
      uniqueId: id,
      recordedAt: date,
      trashedAt: role.missing === 'trashed' ? new Date(date.getTime() + HOUR) : null,
      durationSeconds: sound.seconds,
      fileName,
    }
    const recording: SampleRecording = {
      id,
      title,
      kind: role.kind,
      spokenText: sound.spokenText,
      durationSeconds: sound.seconds,
      path: role.missing ? null : join(folder, fileName),
      trashed: role.missing === 'trashed',
      hasTranscript: role.transcript !== undefined,
      onlyInLog: index < count / 4,
    }
    return { row, recording, soundFile: sound.file }
  })
}

/**
 * Makes a Voice Memos store with recordings of every kind, and tells what it made, newest first. The same seed
 * and count make the same recordings. The store appears in its folder all at once.
 */
export async function makeSampleLibrary({ folder, count = DOZEN.length, seed = 1 }: SampleLibraryOptions) {
  const target = resolve(folder)
  if (existsSync(target) && readdirSync(target).length > 0) {
    throw new Error(`${target} is not empty. A sample library needs a folder of its own.`)
  }
  mkdirSync(dirname(target), { recursive: true })
  // Beside the target, since links and renames don't reach another disk.
  const work = mkdtempSync(`${target}.making-`)
  try {
    const store = join(work, 'store')
    mkdirSync(store)
    const sounds = await makeSounds(work, Math.min(count, DISTINCT_SOUNDS), seed)
    const made = describeRecordings(target, count, seed, sounds)
    for (const { row, recording, soundFile } of made) {
      if (recording.path) linkSync(soundFile, join(store, row.fileName))
    }
    const rows = (onlyInLog: boolean) =>
      made.filter(({ recording }) => recording.onlyInLog === onlyInLog).map(({ row }) => row)
    writeStore(store, work, rows(false), rows(true))
    renameSync(store, target)
    return made.map(({ recording }) => recording)
  } finally {
    removeFolder(work)
  }
}
