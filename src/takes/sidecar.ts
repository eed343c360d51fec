import { join } from 'node:path'
import { readJsonFile, replaceJsonFile } from '../filesystem/jsonFile.ts'
import { isRecord } from '../shared/isRecord.ts'
import { isWordsOnlyId } from '../shared/sourceIds.ts'
import { isIdOfTakeFile, takeSidecarName } from './fileNames.ts'

/** What is noted beside a take from its first instant on, so that no crash parts it from its track. */
export interface TakeSidecar {
  /** Null for what wasn't recorded of another track. */
  parentSourceId: string | null
  recordedAt: string
  inputName: string | null
  sampleRate: number
  channels: number
  /** Null while it's being recorded. */
  durationSeconds: number | null
  title: string | null
  /** Null until the take has joined its family. */
  takeNumber: number | null
  /** Typed words without audio. */
  kind: 'typed' | null
  /** The words-only track that a new recording was made on. */
  fromNote?: string
  /** Its audio has gone to the Trash. Should it be beside this again, the user has put it back. */
  inTrash?: boolean
}

/** These may be left out until they are known. */
type KnownLater = 'title' | 'takeNumber' | 'kind'
export type NewTakeSidecar = Omit<TakeSidecar, KnownLater> & Partial<Pick<TakeSidecar, KnownLater>>

export function writeTakeSidecar(folder: string, sourceId: string, sidecar: NewTakeSidecar) {
  if (!isIdOfTakeFile(sourceId)) throw new Error(`No take can have the id ${JSON.stringify(sourceId)}`)
  replaceJsonFile(join(folder, takeSidecarName(sourceId)), sidecar)
}

const text = (value: unknown) => (typeof value === 'string' && value) || null
const positive = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : null

/** Never fails: whatever is wrong with a sidecar must not hide the audio beside it. */
export function readTakeSidecar(folder: string, sourceId: string): TakeSidecar | null {
  const stored = isIdOfTakeFile(sourceId) ? readJsonFile(join(folder, takeSidecarName(sourceId))) : null
  if (!isRecord(stored)) return null
  const recordedAt = text(stored.recordedAt)
  if (recordedAt === null || Number.isNaN(Date.parse(recordedAt))) return null
  const takeNumber = positive(stored.takeNumber)
  const fromNote = text(stored.fromNote)
  return {
    parentSourceId: text(stored.parentSourceId),
    recordedAt,
    inputName: text(stored.inputName),
    sampleRate: positive(stored.sampleRate) ?? 48_000,
    channels: positive(stored.channels) ?? 1,
    durationSeconds: positive(stored.durationSeconds),
    title: text(stored.title)?.trim() || null,
    takeNumber: Number.isInteger(takeNumber) && takeNumber !== 1 ? takeNumber : null,
    kind: stored.kind === 'typed' ? 'typed' : null,
    ...(stored.inTrash === true && { inTrash: true }),
    ...(fromNote && isWordsOnlyId(fromNote) && isIdOfTakeFile(fromNote) && { fromNote }),
  }
}
