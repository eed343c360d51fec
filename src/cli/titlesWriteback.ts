/*
 * Takes the app's title of one recording and brings it into Voice Memos, through its window or
 * straight into its database. The command picks a candidate from library and index, prints what
 * each side holds, and then checks, describes a plan or renames. Check and dry run return before
 * the lock is taken, and the two that change something run under it. Failures that are foreseen
 * are printed and set the exit status instead of being thrown: 1 for a refusal or a failed rename,
 * 2 for a check whose titles differ.
 */
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { getTitleSuggestion } from '../database/titleSuggestions.ts'
import { withIndex } from '../database/withIndex.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { withLock } from '../filesystem/withLock.ts'
import { resolveVoiceMemoSource } from '../library/buildSource.ts'
import { listEverything } from '../library/library.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { SYNCED_STORE_DEVICE_ID } from '../shared/sourceIds.ts'
import { memoTitles } from '../voice-memos/memoNames.ts'
import { readSyncedStoreTitle } from '../voice-memos/renaming/readStoreTitles.ts'
import {
  renameMemoViaUi,
  renameMemoViaUiForceResync,
  UiRenameError,
} from '../voice-memos/renaming/uiRename.ts'
import { writeTitleToSyncedStore } from '../voice-memos/renaming/writeBack.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { NO_SOURCE } from './memos.ts'

const USAGE = `Usage: titles:writeback-test --id <source-id> | --latest-renamed [--check] [--dry-run] [--force] [--db]
  Default: rename via Voice Memos UI (syncs to iPhone). Requires Accessibility.
  --db: experimental SQLite write (Mac only; does not sync to phone).
  --force: UI two-step rename when titles already match (CloudKit resync).`

/**
 * parseArgs is strict by default, so an option that isn't listed here throws before anything is
 * read.
 */
const OPTIONS = {
  id: { type: 'string' },
  'latest-renamed': { type: 'boolean' },
  check: { type: 'boolean' },
  'dry-run': { type: 'boolean' },
  db: { type: 'boolean' },
  force: { type: 'boolean' },
} as const

/**
 * One path for every run with the same home folder, since the lock works between processes only if
 * they agree on the file.
 */
const VOICE_MEMOS_LOCK_PATH = join(WORKBENCH_HOME, 'voice-memos.lock')

/**
 * One recording with both sides' titles, taken when the library was listed. What the store holds
 * now is read separately and may already differ.
 */
interface Candidate {
  sourceId: string
  recordedAt: string | null
  /**
   * Trimmed, and null when the library has none or a blank one.
   */
  appleTitle: string | null
  /** Its title among them: it may have several in the store, and the library goes by one. */
  appleTitles: readonly string[]
  /**
   * Trimmed and never empty: a recording without such a title doesn't become a candidate.
   */
  ourTitle: string
  userEdited: boolean
  /** The title counts, and Voice Memos lists the recording under another. */
  isDue: boolean
}

/** The user's own titles first, then the newest; those without a date come last. */
function byWorth(a: Candidate, b: Candidate) {
  // An empty string sorts below any date, which puts recordings without one at the end.
  const [dateA, dateB] = [a.recordedAt ?? '', b.recordedAt ?? '']
  // Dates are compared as text, and only if both or neither are the user's. With a from 2026-01-02
  // and b from 2026-01-01 this gives 0 - 1 = -1, so a, the newer, comes first.
  return Number(b.userEdited) - Number(a.userEdited) || Number(dateA < dateB) - Number(dateA > dateB)
}

/**
 * Without an id it returns the best of those that are due, with one that recording whether due or
 * not. In both cases undefined means that no recording of the synced store with a title of ours
 * fits.
 */
function pickCandidate(library: readonly VoiceMemoRecord[], id: string | undefined) {
  const memos = library.filter(
    ({ deviceId, sourceId }) => deviceId === SYNCED_STORE_DEVICE_ID && (id === undefined || sourceId === id),
  )
  const candidates = withIndex((index) =>
    memos.flatMap((memo): Candidate[] => {
      const { sourceId, recordedAt, title, deleted } = memo
      const stored = getTitleSuggestion(index, sourceId)
      const ourTitle = stored?.suggestedTitle?.trim()
      // A stored entry may hold no title or a blank one, and writing that would wipe the name in
      // Voice Memos.
      if (!stored || !ourTitle) return []
      const appleTitle = title?.trim() || null
      // All three must hold: the title is finished, it differs after trimming, and the recording
      // isn't in the trash. This bears on the choice by --latest-renamed alone.
      const isDue = stored.status === 'ready' && appleTitle !== ourTitle && deleted !== true
      const { userEdited } = stored
      return [
        { sourceId, recordedAt, appleTitle, appleTitles: memoTitles(memo), ourTitle, userEdited, isDue },
      ]
    }),
  )
  // A recording that was named is taken as it is: its title may have to be sent again.
  return id === undefined ? candidates.filter(({ isDue }) => isDue).sort(byWorth)[0] : candidates[0]
}

/**
 * Sets the status and returns rather than exiting, so callers must return themselves. In exchange
 * the lock is released as usual.
 */
function refuse(...lines: string[]) {
  console.error(lines.join('\n'))
  process.exitCode = 1
}

const shown = (title: string | null) => title || '(none)'
/**
 * Quotes make blanks at the ends of a title visible, and a quote within it is escaped.
 */
const quoted = (title: string) => JSON.stringify(title)

/** What Voice Memos holds at this moment. */
const readLiveTitle = (sourceId: string) => readSyncedStoreTitle(sourceId)?.trim() || null

function check({ sourceId, appleTitle, appleTitles, ourTitle }: Candidate) {
  // Read afresh, because the library's title may come from another of the recording's titles.
  const live = readLiveTitle(sourceId)
  console.log(`Live DB title now: ${shown(live)}`)
  if (live === ourTitle) {
    console.log('OK — synced-store title matches Pellucrane. Confirm the same title on your iPhone.')
    return
  }
  // The first comparison also holds when both are null, so a recording that had no title and still
  // has none is a MISMATCH. The list covers the case where the library goes by one title and the
  // store shows another of them.
  console.log(
    live === appleTitle || (live !== null && appleTitles.includes(live))
      ? 'MISMATCH — live DB title still matches the prior Apple title (rename may not have stuck).'
      : 'CHANGED — live DB title matches neither Pellucrane nor the prior Apple title.',
  )
  // Differs from the 1 of a refusal, so a script can tell "not renamed" from "couldn't look".
  process.exitCode = 2
}

async function writeToStore({ sourceId, ourTitle }: Candidate) {
  try {
    const done = await writeTitleToSyncedStore({ sourceId, title: ourTitle })
    console.log(`Wrote title to ${done.table}.${done.titleColumn}`)
    if (done.sortColumn !== null) console.log(`Also updated ${done.sortColumn}`)
    console.log(`Previous: ${shown(done.previousTitle)}`)
    console.log(`New:      ${done.newTitle}`)
    // Without a backup the path is empty or missing, and the line says so instead of ending in
    // nothing.
    console.log(`Backup:   ${done.backupPath || '(skipped)'}`)
    console.log('\nNote: DB writes do not sync to iPhone. Re-run without --db for UI rename.')
  } catch (error) {
    refuse(`Write-back failed: ${errorMessage(error)}`)
  }
}

async function renameInVoiceMemos({ sourceId, ourTitle }: Candidate, searchTitle: string, again: boolean) {
  // The recording is looked up in the window by its present title, so with neither a live title
  // nor one from the library there is nothing to look for.
  if (!searchTitle) {
    return refuse('Cannot UI-rename: no current Apple/live title to search for in Voice Memos.')
  }
  console.log('\nVoice Memos will come to the front briefly (Accessibility required).')
  const [from, to] = [searchTitle, ourTitle].map(quoted)
  try {
    console.log(again ? `Force resync via UI: ${from} → (bump) → ${to}` : `UI rename: ${from} → ${to}`)
    // A resync renames twice, to an intermediate title and then to the final one, and returns both
    // results. The plain rename has no intermediate, so the check below falls through to its live
    // title.
    const { intermediate, final } = again
      ? await renameMemoViaUiForceResync({ currentTitle: searchTitle, finalTitle: ourTitle, sourceId })
      : { final: await renameMemoViaUi({ findTitle: searchTitle, newTitle: ourTitle, sourceId }) }
    // The store may still show this very name from before it was sent again.
    const liveTitle = intermediate?.appliedPending ? null : final.liveTitle
    console.log(`Verified live title: ${shown(liveTitle)}`)
  } catch (error) {
    // Errors of the renaming carry a code, such as not_authorized when Accessibility is refused.
    // Others are told by their message alone.
    const code = error instanceof UiRenameError ? ` (${error.code})` : ''
    return refuse(`UI rename failed${code}: ${errorMessage(error)}`)
  }
  // Also reached when the live title came back as (none): the rename was sent, and these steps are
  // how the user finds out whether it took.
  console.log(`
Verification steps:
  1. Confirm the title on Mac Voice Memos.
  2. Check Voice Memos on your iPhone over the next minute.
  3. Optional: npm run cli -- titles:writeback-test --id ${sourceId} --check`)
}

/** Carries the app's title of one recording into Voice Memos. Nothing else does. */
export async function runTitlesWritebackTestCommand(args: string[]) {
  const { values } = parseArgs({ args, options: OPTIONS })
  const { id, db: isDirect = false } = values
  // An empty one comes from a script, whose variable isn't set: any other recording isn't the one that was meant.
  if (id === '' || (!id && !values['latest-renamed'])) return refuse(USAGE)
  const found = resolveVoiceMemoSource()
  if (!found) return refuse(NO_SOURCE)
  // If both --id and --latest-renamed are given, the id decides.
  const candidate = pickCandidate(await listEverything(found.source), id)
  if (!candidate) {
    return refuse(
      id
        ? `No synced-store memo with an Pellucrane title for id ${id}`
        : 'No synced-store memo whose Pellucrane title differs from the Apple title.',
    )
  }
  const { sourceId, appleTitle, ourTitle, userEdited } = candidate
  const live = readLiveTitle(sourceId)
  // The store's present title goes before the library's, as the two can differ: with "New
  // Recording 4" live and a date as the listed title, the search is for "New Recording 4".
  const searchTitle = live ?? appleTitle ?? ''
  console.log(`Source: ${found.description}
id:     ${sourceId}
Apple:  ${shown(appleTitle)}
Live:   ${shown(live)}
Ours:   ${ourTitle}
userEdited: ${userEdited}
Mode:   ${isDirect ? 'db (Mac-only)' : 'ui (CloudKit sync)'}`)

  // Comes before the dry run and the renaming, so --check changes nothing whatever else is given.
  if (values.check) return check(candidate)
  // With equal titles a plain rename would change nothing that could be synced, so the two-step
  // one is used even without --force. This has no effect with --db.
  const again = values.force === true || searchTitle === ourTitle
  if (values['dry-run']) {
    const [from, to] = [searchTitle, ourTitle].map(quoted)
    const rename = again ? `UI force-resync: ${from} → … → ${to}` : `UI rename: ${from} → ${to}`
    const plan = isDirect ? 'write Pellucrane title into CloudRecordings.db' : rename
    console.log(`[dry-run] Would ${plan}`)
    return
  }
  // Two at once would work in one window, and each would quit Voice Memos under the other's hands.
  await withLock(VOICE_MEMOS_LOCK_PATH, () =>
    isDirect ? writeToStore(candidate) : renameInVoiceMemos(candidate, searchTitle, again),
  )
}
