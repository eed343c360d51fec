import type { MergedRecording } from '../container/mergedRecording.ts'
import {
  noteSetOp,
  reviewedSetOp,
  stateResurrectOp,
  stateSetOp,
  tagAddOp,
  tagRemoveOp,
  titleOps,
  transcriptSetOp,
} from '../shared/opBuilders.ts'
import type { LifecycleState, OpStamp, OutboxOp } from '../shared/syncOp.ts'
import { mergedToRows } from './mergedToRows.ts'

/** An op that this Mac could tell, with the stamp of the one that told the same. */
export interface AgreedOp {
  op: OutboxOp
  stamp: OpStamp
}

/** What the devices agree on of a recording, also that it has some note or tag no more. */
export function agreedOps(merged: MergedRecording): AgreedOp[] {
  const { sourceId, tags, note, reviewed, state } = merged
  const { title, transcript } = mergedToRows(merged)
  const told = ({ stamp }: { stamp: OpStamp | null }, ...ops: OutboxOp[]) =>
    stamp ? ops.map((op) => ({ op, stamp })) : []
  return [
    ...[...tags.values()].flatMap((tag) =>
      told(tag, (tag.present ? tagAddOp : tagRemoveOp)(sourceId, tag.displayName)),
    ),
    ...told(note, noteSetOp(sourceId, note.value)),
    ...told(reviewed, reviewedSetOp(sourceId, reviewed.value)),
    // Some device may have deleted it before.
    ...(state.value === 'deleted' ? [] : told(state, stateResurrectOp(sourceId))),
    ...told(state, stateSetOp(sourceId, state.value as LifecycleState)),
    ...told(merged.title, ...titleOps(sourceId, title)),
    ...told(merged.transcript, ...(transcript ? [transcriptSetOp(sourceId, transcript)] : [])),
  ]
}

/** Only what is told counts: whose model found a title, or when, may be told anew. */
const newsIn = ({ type, payload }: OutboxOp) => `${type} ${Object.values(payload)[0]}`.toLowerCase()

/** The time at which the devices were told the same. */
export function toldAt(agreed: readonly AgreedOp[], op: OutboxOp) {
  const same = agreed.find((known) => newsIn(known.op) === newsIn(op))
  return same && new Date(same.stamp.timestampMs).toISOString()
}
