import { createHash, randomUUID } from 'node:crypto'
import { IMPORT_AUDIO_EXTENSIONS } from '../../src/shared/audioExtensions.ts'
import { timedKeyName } from './objectKeys.ts'

export const SYNC_MAX_BYTES = 500 * 2 ** 20

/** The most that may wait for a Mac. */
export const MAX_WAITING = 1000
const MAX_WAITING_BYTES = 20 * 2 ** 30

export interface UploadedFile {
  objectKey: string
  sizeBytes: number
}

/** Whether an account holds all of them: those that wait, and those whose address was handed out just now. */
export function hasRoomFor(waiting: readonly UploadedFile[], expected: readonly UploadedFile[]) {
  // An address takes more than one file, and where no size was told, the next one may be larger.
  const sizes = new Map([...waiting, ...expected].map((file) => [file.objectKey, file.sizeBytes]))
  const bytes = [...sizes.values()].reduce((sum, size) => sum + size, 0)
  return sizes.size <= MAX_WAITING && bytes <= MAX_WAITING_BYTES
}

const MAX_STEM_CHARS = 80

/** Phone and Mac of one account meet under it. The credential itself is in no name. */
export const accountPrefix = (credential: string) =>
  `sync/${createHash('sha256').update(credential).digest('hex').slice(0, 32)}/`

export type FileNameCheck = { ok: true; base: string; ext: string } | { ok: false; error: string }

/** Two dots in a row would make a name that `objectKeyBelongsToAccount` refuses, and the upload would never go away. */
const withoutDoubleDots = (stem: string) => stem.replaceAll(/\.+/g, '.').replace(/\.$/, '')

export function sanitizeFileName(fileName: string): FileNameCheck {
  const name = fileName.replaceAll('\\', '/').split('/').filter(Boolean).at(-1)?.trim() ?? ''
  if (!name) return { ok: false, error: 'fileName is required' }
  const dot = name.lastIndexOf('.')
  const extension = dot > 0 ? name.slice(dot) : ''
  const ext = extension.toLowerCase()
  if (!IMPORT_AUDIO_EXTENSIONS.includes(ext)) {
    const allowed = IMPORT_AUDIO_EXTENSIONS.join(', ')
    return { ok: false, error: `Unsupported audio extension "${ext}". Allowed: ${allowed}` }
  }
  const stem = name
    .slice(0, name.length - extension.length)
    .replaceAll(/[^A-Za-z0-9_. ()[\]-]+/g, '_')
    .replaceAll(/_+/g, '_')
    .trim()
  return { ok: true, base: withoutDoubleDots(stem.slice(0, MAX_STEM_CHARS)) || 'recording', ext }
}

export type UploadSizeCheck = { ok: true; size: number | null } | { ok: false; error: string }

export function validateUploadSize(sizeBytes: unknown): UploadSizeCheck {
  if (sizeBytes === undefined || sizeBytes === null || sizeBytes === '') return { ok: true, size: null }
  // Not every object can be read as a number, and none is meant as one.
  const size = typeof sizeBytes === 'object' ? Number.NaN : Number(sizeBytes)
  if (!Number.isFinite(size) || size < 0) {
    return { ok: false, error: 'sizeBytes must be a non-negative number' }
  }
  if (size > SYNC_MAX_BYTES) return { ok: false, error: `File too large (max ${SYNC_MAX_BYTES} bytes)` }
  return { ok: true, size: Math.floor(size) }
}

export type ObjectKeyResult = { ok: true; objectKey: string } | { ok: false; error: string }

/** The Mac keeps the upload under the key's last part. */
export function buildObjectKey(
  credential: string,
  fileName: string,
  now = new Date(),
  id: string = randomUUID(),
): ObjectKeyResult {
  const name = sanitizeFileName(fileName)
  if (!name.ok) return name
  const objectKey = `${accountPrefix(credential)}${timedKeyName(now, id)}-${name.base}${name.ext}`
  return { ok: true, objectKey }
}

export function objectKeyBelongsToAccount(objectKey: unknown, credential: string): objectKey is string {
  const prefix = accountPrefix(credential)
  return (
    typeof objectKey === 'string' &&
    !objectKey.includes('..') &&
    objectKey.startsWith(prefix) &&
    objectKey.length > prefix.length
  )
}
