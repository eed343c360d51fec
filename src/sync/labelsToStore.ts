import { isDeepStrictEqual } from 'node:util'
import { type LWWRegister, type MergedRecording, newMergedRecording } from '../container/mergedRecording.ts'
import type { RecordingLabels, RecordingLabelsPatch } from '../database/labels.ts'
import type { OwesOp } from '../database/owedOps.ts'
import { categoryTagsOf, isCategoryTag, isMinedTag } from '../shared/tags.ts'

/** Whether a device wrote this since the last pass. */
export const isNews = (now: LWWRegister<unknown>, before: LWWRegister<unknown> | undefined) =>
  now.stamp !== null && !isDeepStrictEqual(now.stamp, before?.stamp)

/**
 * Category and rating are never published, so what another device wrote lands once. What the user made of it here since stays,
 * also when the pass that brought it was cut off, or another folder was read in between.
 */
function lands<Value>(
  now: LWWRegister<Value>,
  before: LWWRegister<Value>,
  stored: Value,
  changedAt: string | undefined,
) {
  const isChangedHere = stored !== before.value && (now.stamp?.timestampMs ?? 0) < Date.parse(changedAt ?? '')
  return isNews(now, before) && !isChangedHere
}

/** The user's spelling of a tag stays until another device spells it anew: it isn't told to anybody. */
function tagsToStore(
  merged: MergedRecording,
  agreed: readonly string[],
  stored: readonly string[],
  before: MergedRecording | undefined,
) {
  const spelled = new Map(stored.map((tag) => [tag.toLowerCase(), tag]))
  const own = agreed
    .filter((tag) => !isCategoryTag(tag) && !isMinedTag(tag))
    .map((tag) => {
      const key = tag.toLowerCase()
      const isOld = before?.tags.get(key)?.displayName === merged.tags.get(key)?.displayName
      return (isOld && spelled.get(key)) || tag
    })
  const tags = [...own, ...stored.filter(isMinedTag), ...categoryTagsOf(stored)]
  // In whatever order: the user's own stays, too.
  return isDeepStrictEqual(new Set(tags), new Set(stored)) ? stored : tags
}

/**
 * What of a recording's labels has to change here; null for nothing. Only what some device wrote counts, and nothing that was
 * changed here since this Mac last published.
 */
export function labelsToStore(
  { merged, before, owes }: { merged: MergedRecording; before: MergedRecording | undefined; owes: OwesOp },
  agreed: RecordingLabels,
  stored: RecordingLabels,
  changedAt: string | undefined,
): RecordingLabelsPatch | null {
  const { sourceId, userCategory, rating, note, reviewed } = merged
  const last = before ?? newMergedRecording(sourceId)
  const isTagged = merged.tags.size > 0 && !owes(sourceId, 'tag.add', 'tag.remove')
  const labels: RecordingLabels = {
    ...stored,
    ...(lands(userCategory, last.userCategory, stored.category, changedAt) && { category: agreed.category }),
    ...(lands(rating, last.rating, stored.rating, changedAt) && { rating: agreed.rating }),
    ...(isTagged && { tags: tagsToStore(merged, agreed.tags, stored.tags, before) }),
    ...(note.stamp && !owes(sourceId, 'note.set') && { note: agreed.note }),
    ...(reviewed.stamp && !owes(sourceId, 'reviewed.set') && { reviewed: agreed.reviewed }),
  }
  return isDeepStrictEqual(labels, stored) ? null : { sourceId, ...labels }
}
