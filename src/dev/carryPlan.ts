import { createHash } from 'node:crypto'
import type { WordFileName } from '../filesystem/wordFiles.ts'

/** How a file of words falls into the parts that a tester edits, each as a whole. */
export interface EditedWords<Words, Part> {
  name: WordFileName
  /** What the records call a part. */
  part: 'unit' | 'text'
  /** By their addresses, in their stored order. What can't stand in such a file is left out. */
  parts: (words: Words) => [address: string, part: Part][]
  put: (words: Words, address: string, part: Part) => void
  /** Why a build with these words can't show the edit. */
  problem?: (shipped: Words, address: string, edited: Part) => string | null
}

/** An edit that somebody should look at, since the build's own words differ from those it was made on. */
export interface CarryFlag<Part> {
  address: string
  /** Only a changed part's edit stands in the new copy. */
  reason: 'changed' | 'removed' | 'refused'
  edited: Part
  shippedNow: Part | null
  problem?: string
}

export interface CarryPlan<Part> {
  carried: { address: string; edited: Part }[]
  flagged: CarryFlag<Part>[]
}

export const wordsDigest = (part: unknown) =>
  createHash('sha256')
    .update(typeof part === 'string' ? part : JSON.stringify(part))
    .digest('hex')

/**
 * Which edits of an earlier build's copy go into this build's. By the digests of what the earlier build shipped, an edit
 * is told from words that nobody touched, which mustn't hide newer ones.
 */
export function planCarry<Words, Part>(
  { parts, problem }: EditedWords<Words, Part>,
  copy: Words,
  shipped: Words,
  shippedThen: ReadonlyMap<string, unknown>,
): CarryPlan<Part> {
  const plan: CarryPlan<Part> = { carried: [], flagged: [] }
  const shippedParts = new Map(parts(shipped))
  for (const [address, edited] of parts(copy)) {
    const was = shippedThen.get(address)
    const digest = wordsDigest(edited)
    if (was === undefined || digest === was) continue
    const shippedNow = shippedParts.get(address)
    if (shippedNow === undefined) {
      plan.flagged.push({ address, reason: 'removed', edited, shippedNow: null })
      continue
    }
    const digestNow = wordsDigest(shippedNow)
    if (digest === digestNow) continue
    const refusal = problem?.(shipped, address, edited)
    if (refusal) plan.flagged.push({ address, reason: 'refused', edited, shippedNow, problem: refusal })
    else if (digestNow === was) plan.carried.push({ address, edited })
    else plan.flagged.push({ address, reason: 'changed', edited, shippedNow })
  }
  return plan
}
