import type { VoiceMemoRecord } from '../voice-memos/types.ts'

/** A source's own facts are plain values, but for the bytes that a database row may hold. */
function sameValue(one: unknown, other: unknown) {
  if (one === other) return true
  return one instanceof Uint8Array && other instanceof Uint8Array && Buffer.compare(one, other) === 0
}

function sameFields(one: Record<string, unknown>, other: Record<string, unknown>) {
  const names = Object.keys(one)
  return (
    names.length === Object.keys(other).length && names.every((name) => sameValue(one[name], other[name]))
  )
}

function sameRecord(one: VoiceMemoRecord, other: VoiceMemoRecord) {
  const { rawMetadata, ...facts } = one
  const { rawMetadata: otherMetadata, ...otherFacts } = other
  return sameFields(facts, otherFacts) && sameFields(rawMetadata, otherMetadata)
}

/** Whether two listings tell the same of the same recordings in the same order. In doubt they don't. */
export const sameRecords = (one: readonly VoiceMemoRecord[], other: readonly VoiceMemoRecord[]) =>
  one.length === other.length &&
  one.every((record, at) => {
    const twin = other[at]
    return twin !== undefined && sameRecord(record, twin)
  })
