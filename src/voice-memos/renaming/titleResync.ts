/*
 * Finds the recordings whose title in the app differs from every name Voice Memos has for them,
 * and pushes those titles one by one. The library is listed first, then the index is asked for the
 * titles of its ids, and the two together give the candidates. Each push adds an item, from which
 * the counts of the report are taken. A missing permission ends the run early.
 */
import { getTitleSuggestionsByIds } from '../../database/titleSuggestions.ts'
import type { WithIndex } from '../../database/withIndex.ts'
import { logger } from '../../diagnostics/logger.ts'
import { isSyncTitlesToPhoneEnabled } from '../../settings/switches.ts'
import {
  resolveSuggestedTitle,
  type TitleSuggestion,
  type TitleSuggestionRow,
} from '../../shared/displayTitle.ts'
import { SYNCED_STORE_DEVICE_ID } from '../../shared/sourceIds.ts'
import { memoTitles } from '../memoNames.ts'
import type { VoiceMemoRecord } from '../types.ts'
import { syncTitleToPhoneIfEnabled, type TitlePushOutcome } from './titleSync.ts'

/** The title that Voice Memos is to show. */
export const pellucraneTitleFor = (
  { title }: Pick<VoiceMemoRecord, 'title'>,
  suggestion: TitleSuggestion,
  { fallbackToAppleTitle = false } = {},
) => (resolveSuggestedTitle(suggestion) ?? (fallbackToAppleTitle ? title : null))?.trim() || null

/** The recordings that Voice Memos lists under other names than the app. */
export const pendingTitleResyncCandidates = (
  library: readonly VoiceMemoRecord[],
  titles: ReadonlyMap<string, TitleSuggestionRow>,
) =>
  library.flatMap((record) => {
    if (record.deviceId !== SYNCED_STORE_DEVICE_ID) return []
    // Without the fallback this is null when the app has no title of its own, and then there is
    // nothing to offer.
    const newTitle = pellucraneTitleFor(record, titles.get(record.sourceId))
    const shown = memoTitles(record)
    // One without any title couldn't be found in Voice Memos.
    return newTitle === null || shown.length === 0 || shown.includes(newTitle) ? [] : [{ record, newTitle }]
  })

/**
 * `candidates` counts all that were found, also those beyond the limit. `attempted` can be more
 * than `synced`, `queued` and `failed` together, because skipped pushes are counted only there.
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
  {
    limit,
    push = syncTitleToPhoneIfEnabled,
  }: { limit?: number; push?: typeof syncTitleToPhoneIfEnabled } = {},
): Promise<TitleResyncReport> {
  const items: TitleResyncReport['items'][number][] = []
  const count = (wanted: TitlePushOutcome['result']) => items.filter(({ result }) => result === wanted).length
  // Counts anew at each call, so it has to be called after the last push.
  const report = (candidates: number, stoppedForAuth: boolean) => ({
    candidates,
    attempted: items.length,
    synced: count('synced'),
    queued: count('queued'),
    failed: count('failed'),
    stoppedForAuth,
  })
  // Ends before the library is listed or the index is opened.
  if (!isSyncTitlesToPhoneEnabled()) return { disabled: true, ...report(0, false), items }

  const library = await listLibrary()
  const ids = library.map(({ sourceId }) => sourceId)
  const titles = withIndex((index) => getTitleSuggestionsByIds(index, ids))
  const candidates = pendingTitleResyncCandidates(library, titles)
  let stoppedForAuth = false
  // Without a limit, `slice` keeps them all; a limit of 0 pushes none.
  for (const { record, newTitle } of candidates.slice(0, limit)) {
    const { deviceId, sourceId, title: currentAppleTitle } = record
    // One more name to look for, as Voice Memos may still list the recording under it.
    const additionalFindTitles = [titles.get(sourceId)?.originalTitle ?? null]
    const outcome = push({
      deviceId,
      sourceId,
      currentAppleTitle,
      newTitle,
      additionalFindTitles,
      force: true,
    })
    items.push({ sourceId, title: newTitle, ...outcome })
    // Every later one would fail the same way until the user grants the permission.
    stoppedForAuth = outcome.result === 'failed' && outcome.error?.startsWith('not_authorized') === true
    // Comes after the item is added, so the refused push is in the report, too.
    if (stoppedForAuth) break
  }
  const facts = report(candidates.length, stoppedForAuth)
  logger.info('voice_memos.resync_pending_titles', facts)
  return { disabled: false, ...facts, items }
}
