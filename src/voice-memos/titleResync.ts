/*
 * Compares the titles stored in the index with the names under which Voice Memos shows its
 * recordings, and hands each difference to the title push. The switch is asked first: when it's
 * off, the library isn't listed and the index isn't opened. Otherwise the outcome of each push
 * comes back as an item, and the totals of the report are counted from those items.
 */
import { getTitleSuggestionsByIds } from '../database/titleSuggestions.ts'
import type { WithIndex } from '../database/withIndex.ts'
import { logger } from '../diagnostics/logger.ts'
import { isSyncTitlesToPhoneEnabled } from '../settings/switches.ts'
import { resolveSuggestedTitle, type TitleSuggestion } from '../shared/displayTitle.ts'
import { SYNCED_STORE_DEVICE_ID } from '../shared/sourceIds.ts'
import { memoTitles } from './memoNames.ts'
import { syncTitleToPhoneIfEnabled, type TitlePushOutcome } from './titleSync.ts'
import type { VoiceMemoRecord } from './types.ts'

/** The title that Voice Memos is to show. */
export const pellucraneTitleFor = (
  { title }: Pick<VoiceMemoRecord, 'title'>,
  suggestion: TitleSuggestion,
  { fallbackToAppleTitle = false } = {},
) => (resolveSuggestedTitle(suggestion) ?? (fallbackToAppleTitle ? title : null))?.trim() || null

function pushPendingTitles(withIndex: WithIndex, library: readonly VoiceMemoRecord[]) {
  // Recordings of other sources are dropped before the index is asked for their titles.
  const memos = library.filter(({ deviceId }) => deviceId === SYNCED_STORE_DEVICE_ID)
  const ids = memos.map(({ sourceId }) => sourceId)
  const titles = withIndex((index) => getTitleSuggestionsByIds(index, ids))
  return memos.flatMap((memo) => {
    const { sourceId, deviceId, title: currentAppleTitle } = memo
    const stored = titles.get(sourceId)
    // Without the fallback to Apple's title, a memo that has no usable suggestion gives null here
    // and is left out below.
    const title = pellucraneTitleFor(memo, stored)
    const shown = memoTitles(memo)
    // One without any title couldn't be found in Voice Memos.
    if (title === null || shown.length === 0 || shown.includes(title)) return []
    const additionalFindTitles = [stored?.originalTitle ?? null]
    const push = { deviceId, sourceId, currentAppleTitle, newTitle: title, additionalFindTitles, force: true }
    return [{ sourceId, title, ...syncTitleToPhoneIfEnabled(push) }]
  })
}

/**
 * With `disabled` a caller can tell an empty list because of the switch from one where no title
 * was pending.
 */
export interface TitleResyncReport {
  disabled: boolean
  candidates: number
  attempted: number
  synced: number
  queued: number
  failed: number
  stoppedForAuth: boolean
  items: readonly ({ sourceId: string; title: string } & TitlePushOutcome)[]
}

/** Offers Voice Memos every title of the app that it doesn't show. */
export async function resyncPendingTitles(
  withIndex: WithIndex,
  listLibrary: () => Promise<readonly VoiceMemoRecord[]>,
): Promise<TitleResyncReport> {
  const isEnabled = isSyncTitlesToPhoneEnabled()
  const items = isEnabled ? pushPendingTitles(withIndex, await listLibrary()) : []
  // An outcome other than these three, such as "skipped_disabled", shows up in `candidates` and
  // `attempted` alone.
  const count = (wanted: string) => items.filter(({ result }) => result === wanted).length
  const counts = {
    candidates: items.length,
    attempted: items.length,
    synced: count('synced'),
    queued: count('queued'),
    failed: count('failed'),
    stoppedForAuth: false,
  }
  // Takes the totals without the items, which keeps titles out of the log.
  if (isEnabled) logger.info('voice_memos.resync_pending_titles', counts)
  return { disabled: !isEnabled, ...counts, items }
}
