import type { SnapshotReason, SnapshotSummary } from '#shared/snapshots.ts'

export const REASON_LABELS: Readonly<Record<SnapshotReason, string>> = {
  manual: 'Saved by you',
  daily: 'Daily',
  'before-restore': 'Before a restore',
  'before-start-over': 'Before Start over',
}

/** As the user's system writes it, to the second: two may be a moment apart. What is no time stays as it is. */
export function formatWhen(iso: string) {
  const time = new Date(iso)
  return Number.isNaN(time.getTime())
    ? iso
    : time.toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'medium' })
}

export const deleteBackupCopy = ({ reason, createdAt }: Pick<SnapshotSummary, 'reason' | 'createdAt'>) => ({
  title: 'Delete this backup?',
  body: `${REASON_LABELS[reason]}, ${formatWhen(createdAt)}. It can’t be recovered.`,
})

export const restoreBackupCopy = ({
  createdAt,
  isIndexDamaged,
}: Pick<SnapshotSummary, 'createdAt' | 'isIndexDamaged'>) => ({
  title: 'Restore this snapshot?',
  body: `The profile goes back to how it was on ${formatWhen(createdAt)}${isIndexDamaged ? ', without titles, words and tags' : ''}. What's there now is saved as a snapshot first, so you can undo this. The app reloads.`,
})
