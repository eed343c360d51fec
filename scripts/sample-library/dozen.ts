import type { MemoFormat, TranscriptForm } from './memoFile.ts'
import { cycle } from './random.ts'
import { SONGS } from './songs.ts'

export type SoundKind = 'spoken' | 'hummed' | 'plucked' | 'silent' | 'noise'

/**
 * How a recording got its name: "New Recording 47", the place it was made at, or its maker's own words; a date
 * stamp where only the sorting label has a readable name; or no name, so that the file's name must do.
 */
export type Naming = 'numbered' | 'place' | 'titled' | 'stamped' | 'nameless'

export interface Role {
  kind: SoundKind
  naming: Naming
  format: MemoFormat
  /** Which of the dozen's two songs it belongs to. */
  song: 0 | 1
  transcript?: TranscriptForm
  /** Its row is there, its file isn't: left in the cloud, or thrown away. */
  missing?: 'evicted' | 'trashed'
}

/** Every library repeats these twelve, so that each size has some of everything. Newest first. */
export const DOZEN: readonly Role[] = [
  { kind: 'spoken', naming: 'numbered', format: 'm4a', song: 0, transcript: 'inline' },
  { kind: 'hummed', naming: 'numbered', format: 'qta', song: 0 },
  { kind: 'plucked', naming: 'place', format: 'm4a', song: 0 },
  { kind: 'spoken', naming: 'titled', format: 'm4a', song: 1 },
  { kind: 'silent', naming: 'numbered', format: 'm4a', song: 0 },
  { kind: 'hummed', naming: 'stamped', format: 'm4a', song: 1 },
  { kind: 'spoken', naming: 'place', format: 'qta', song: 0, transcript: 'table' },
  { kind: 'plucked', naming: 'titled', format: 'm4a', song: 1 },
  { kind: 'noise', naming: 'place', format: 'm4a', song: 0 },
  { kind: 'plucked', naming: 'nameless', format: 'm4a', song: 0 },
  { kind: 'hummed', naming: 'numbered', format: 'm4a', song: 0, missing: 'evicted' },
  { kind: 'spoken', naming: 'numbered', format: 'm4a', song: 1, missing: 'trashed' },
]

/** Each dozen works on two songs, the next dozen on the next two. */
export const songOf = (index: number) =>
  cycle(SONGS, Math.floor(index / DOZEN.length) * 2 + cycle(DOZEN, index).song)
