import { isDeepStrictEqual } from 'node:util'
import { opsByRecording } from '../container/history.ts'
import type { LWWRegister, MergedRecording } from '../container/mergedRecording.ts'
import { writtenValues } from '../container/writtenValues.ts'
import type { OwesOp } from '../database/owedOps.ts'
import type { TitleSuggestionRow } from '../shared/displayTitle.ts'
import { hasWords } from '../shared/rowsWithoutWords.ts'
import { sameText } from '../shared/sameWords.ts'
import { isPhoneId } from '../shared/sourceIds.ts'
import { type SyncOp, stampLess } from '../shared/syncOp.ts'
import type { TranscriptRow, TranscriptSegment } from '../shared/transcript.ts'
import { isNews } from './labelsToStore.ts'

/**
 * What becomes of a title or of words stored here when the devices agree on others. `compare`: whichever is the user's stays,
 * and of two machines' the later.
 */
export type Verdict = 'same' | 'keep' | 'replace' | 'compare'

type StoredWords = Pick<
  TranscriptRow,
  | 'sourceId'
  | 'text'
  | 'segments'
  | 'originalSegments'
  | 'userEdited'
  | 'isPartial'
  | 'transcribedAt'
  | 'status'
>

export interface Evidence {
  /** What the devices agree on. */
  merged: MergedRecording
  /** As the last pass left it. */
  before: MergedRecording | undefined
  owes: OwesOp
  logs: ReturnType<typeof readLogs>
  selfDeviceId: string | null
}

/** What stands in some device's log may give way; anything else exists nowhere but here. */
export function readLogs(ops: readonly SyncOp[]) {
  let histories: ReturnType<typeof opsByRecording> | undefined
  function opsOf(sourceId: string) {
    histories ??= opsByRecording(ops)
    return histories.get(sourceId) ?? []
  }
  const written = (sourceId: string) => opsOf(sourceId).map(writtenValues)
  return {
    opsOf,
    haveTitle: ({ sourceId, suggestedTitle, userEdited }: TitleSuggestionRow) =>
      written(sourceId).some(
        ({ title, titleSource }) => title === suggestedTitle && (titleSource === 'user') === userEdited,
      ),
    haveWords: ({ sourceId, text, userEdited }: StoredWords) =>
      written(sourceId).some(
        ({ transcript }) => transcript?.text === text && transcript.userEdited === userEdited,
      ),
  }
}

export function titleVerdict(
  stored: TitleSuggestionRow | undefined,
  agreed: TitleSuggestionRow,
  { merged, owes, logs, selfDeviceId }: Evidence,
): Verdict {
  // The user has taken theirs back, and there was no other.
  if (!stored) return owes(agreed.sourceId, 'title.revert') ? 'keep' : 'compare'
  const { sourceId, suggestedTitle, suggestedAt, status, userEdited } = stored
  const isSame =
    status === 'ready' &&
    suggestedTitle === agreed.suggestedTitle &&
    suggestedAt === agreed.suggestedAt &&
    userEdited === agreed.userEdited
  if (isSame) return 'same'
  // A machine's work yields to the user's, whoever published first.
  const yields = agreed.userEdited && !userEdited
  if (owes(sourceId, 'title.revert') || (owes(sourceId, 'title.set') && !yields)) return 'keep'
  const isFromElsewhere = agreed.userEdited && merged.title.stamp?.deviceId !== selfDeviceId
  return isFromElsewhere || logs.haveTitle(stored) ? 'replace' : 'compare'
}

/** The devices agree on no title, since the user took theirs back. */
export const isTitleWithdrawn = (stored: TitleSuggestionRow, { owes, logs }: Evidence) =>
  stored.userEdited && !owes(stored.sourceId, 'title.set', 'title.revert') && logs.haveTitle(stored)

/** Blank lines that a device left out were put back here. */
function sameLines(a: readonly TranscriptSegment[], b: readonly TranscriptSegment[]) {
  const lines = a.filter(hasWords)
  const others = b.filter(hasWords)
  return (
    lines.length === others.length &&
    lines.every(({ t, text }, at) => t === others[at]?.t && text === others[at].text)
  )
}

/** The user's words have been withdrawn since, and these are older. */
const stoodBehind = (now: LWWRegister<unknown>, last: LWWRegister<unknown>) =>
  now.rank < last.rank && now.stamp !== null && last.stamp !== null && stampLess(now.stamp, last.stamp)

/** The user's edits of these are never published. */
const staysHere = ({ sourceId, isPartial, userEdited }: StoredWords) =>
  userEdited && (isPhoneId(sourceId) || isPartial)

/** Whether the devices have agreed on other words since the last pass, or on none. */
const areNews = ({ merged, before }: Pick<Evidence, 'merged' | 'before'>) =>
  !isDeepStrictEqual(merged.transcript.stamp, before?.transcript.stamp)

export function wordsVerdict(
  stored: StoredWords | undefined,
  agreed: TranscriptRow,
  { merged, before, owes, logs, selfDeviceId }: Evidence,
): Verdict {
  const isOwn = merged.transcript.stamp?.deviceId === selfDeviceId
  if (!stored) {
    if (owes(agreed.sourceId, 'transcript.revert')) return 'keep'
    const [now, last] = [merged.transcript, before?.transcript]
    const wereHere = last?.stamp && (isOwn || !isNews(now, last) || stoodBehind(now, last))
    // The user has cleared them since the last pass.
    return wereHere ? 'keep' : 'compare'
  }
  const { sourceId, text, segments, originalSegments, transcribedAt, status, userEdited } = stored
  const isSame =
    status === agreed.status &&
    text === agreed.text &&
    sameLines(segments, agreed.segments) &&
    transcribedAt === agreed.transcribedAt &&
    userEdited === agreed.userEdited
  if (isSame) return 'same'
  const yields = agreed.userEdited && !userEdited
  if (owes(sourceId, 'transcript.revert') || (owes(sourceId, 'transcript.set') && !yields)) return 'keep'
  // The user may have brought back what others had replaced.
  if (staysHere(stored) && !areNews({ merged, before })) return 'compare'
  if (logs.haveWords(stored)) return 'replace'
  const isOnlyHere = staysHere(stored) && !sameText(segments, originalSegments ?? [])
  return agreed.userEdited && !isOwn && !isOnlyHere ? 'replace' : 'compare'
}

export const areWordsWithdrawn = (stored: StoredWords, evidence: Evidence) =>
  stored.userEdited &&
  !evidence.owes(stored.sourceId, 'transcript.set', 'transcript.revert') &&
  evidence.logs.haveWords(stored) &&
  (!staysHere(stored) || areNews(evidence))
