/*
 * Lists the saved snapshots of the profile and lets the user make, restore or delete one, or move
 * the folder they are kept in. Every such action goes through one runner, which marks what is
 * under way, clears the old words, and on failure fetches the list again before it shows the
 * reason. Restoring and deleting first pass through a question that the user has to confirm. After
 * a delete the list is fetched anew, and an effect then finds a new place for the focus.
 */
import { Camera } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { errorMessage } from '#shared/errorMessage.ts'
import type { SnapshotList, SnapshotSummary } from '#shared/snapshots.ts'
import { chooseFolder, saveSettings } from '../../data/api/settings.ts'
import {
  createSnapshot,
  deleteSnapshotById,
  fetchSnapshots,
  restoreSnapshotById,
} from '../../data/api/snapshots.ts'
import { compactSizeLabel } from '../../data/byteLabels.ts'
import { RESTORED_EVENT, sayOnWindow } from '../../data/windowEvents.ts'
import { scrollThere } from '../../lib/scrollThere.ts'
import { Button } from '../controls/Button.tsx'
import { ConfirmPrompt } from '../controls/ConfirmPrompt.tsx'
import { Spinner } from '../controls/Spinner.tsx'
import { SettingsSection } from './SettingsSection.tsx'
import { deleteBackupCopy, formatWhen, REASON_LABELS, restoreBackupCopy } from './snapshotWords.ts'

interface Question {
  kind: 'restore' | 'delete'
  snapshot: SnapshotSummary
}

/** The copies of the profile that can be gone back to, and where they are kept. */
export function SnapshotsSection({ folderPickerAvailable }: { folderPickerAvailable: boolean }) {
  // Null until the first fetch has answered. A later fetch that fails leaves the old list standing
  // and only sets the error.
  const [list, setList] = useState<SnapshotList | null>(null)
  /** What is being done; a snapshot's id while that is restored. */
  const [underWay, setUnderWay] = useState<string | null>(null)
  // The prompt is open exactly while this is set. It holds the whole snapshot, so the prompt's
  // words don't depend on the list staying the same.
  const [question, setQuestion] = useState<Question | null>(null)
  const [message, setMessage] = useState<string | null>(null)
  const [error, setError] = useState<string | null>(null)
  // One action at a time: this makes every button in the section busy, whichever of them began it.
  const isBusy = underWay !== null
  const saveButton = useRef<HTMLButtonElement>(null)
  const rows = useRef<HTMLUListElement>(null)
  /** The place in the list of the one that is being deleted. */
  const deleted = useRef<number | null>(null)

  // Never rejects, because a failed fetch is turned into the error here. An action that ends with
  // it therefore counts as done even when the list could not be read.
  const load = () => fetchSnapshots().then(setList, (reason) => setError(errorMessage(reason)))
  // biome-ignore lint/correctness/useExhaustiveDependencies: once
  useEffect(() => void load(), [])

  // The focus was on its row.
  // biome-ignore lint/correctness/useExhaustiveDependencies: once the list is without it
  useEffect(() => {
    const place = deleted.current
    // Cleared on the first new list, whether or not the focus is moved, so that a later reload for
    // another reason can't pull the focus away.
    deleted.current = null
    // A removed element that had the focus leaves it on the body. If it is anywhere else, the user
    // has moved on or the row is still there after a failed delete, and it is left alone.
    if (place === null || document.activeElement !== document.body) return
    // Of three rows, deleting place 1 leaves the former third at place 1, and it is taken.
    // Deleting place 2 leaves nothing there, so the last row is. With no rows the list element is
    // gone and the save button is used instead.
    const next = rows.current?.children[place] ?? rows.current?.lastElementChild
    // The last button in a row is Delete, the same kind of button that the user came from.
    const button = next?.querySelector<HTMLElement>('button:last-child') ?? saveButton.current
    button?.focus()
  }, [list])

  // The name decides which button shows progress: 'save' for the save button, a snapshot's id for
  // its row. Errors end here as words on the page, so callers needn't catch anything.
  const run = async (name: string, action: () => Promise<unknown>) => {
    setUnderWay(name)
    setMessage(null)
    setError(null)
    try {
      await action()
    } catch (reason) {
      // The list may be why: another window has deleted one, or a restore that failed has saved one.
      await load()
      // Set after the reload, so that the action's own reason wins over one that the reload may
      // have set.
      setError(errorMessage(reason))
    }
    setUnderWay(null)
  }

  const save = () =>
    run('save', async () => {
      await createSnapshot()
      // Awaited inside the action, so the buttons stay busy until the new row can be seen.
      await load()
      setMessage('Snapshot saved.')
    })
  // Null stands for the default folder. The list is fetched again because another folder holds
  // other snapshots.
  const keepIn = async (snapshotFolderPath: string | null) => {
    await saveSettings({ snapshotFolderPath })
    await load()
  }
  const choose = (folder: string) =>
    run('folder', async () => {
      const chosen = await chooseFolder('Choose where snapshots are kept', folder)
      // No choice means no change: the setting isn't touched and the list isn't fetched.
      if (chosen) await keepIn(chosen)
    })
  const answerYes = ({ kind, snapshot: { id } }: Question) => {
    // The prompt closes before the work begins, so progress and any error show in the section
    // itself.
    setQuestion(null)
    if (kind === 'delete') {
      // Noted before the delete, while the row can still be found in the list. The effect above
      // uses it once the new list is in.
      deleted.current = list?.snapshots.findIndex((snapshot) => snapshot.id === id) ?? null
      return run('delete', () => deleteSnapshotById(id).then(load))
    }
    // Run under the snapshot's id rather than a fixed word, so that only its own row shows the
    // spinner.
    return run(id, async () => {
      // If this rejects, the two steps below are skipped: the page stays as it is and the runner
      // shows why.
      await restoreSnapshotById(id)
      sayOnWindow(RESTORED_EVENT)
      // What the page holds in memory is from before the restore, so it starts again and reads the
      // profile as it is now.
      window.location.reload()
    })
  }

  // A list not yet read and an empty one are kept apart: while it is null, neither the folder, the
  // words for having none, nor any rows are drawn.
  return (
    <SettingsSection
      title="Snapshots"
      Icon={Camera}
      helpId="settings-backups/snapshots"
      about="A snapshot holds your titles, transcripts, analysis, tags and notes, your settings, the takes and clips you made here, and the audio copied from your phone. Restoring one puts the profile back as it was, after saving the present state as a snapshot first. Models, logs and caches are not included. One is taken each day that the app is open and one before each restore, and only the newest seven of these remain; the ones you save, and the one from before you start over, stay until you delete them."
    >
      {list && (
        <p className="text-soft">
          Kept in <code className="font-mono break-all select-text">{list.folder}</code>
        </p>
      )}
      <div data-help="settings-backups/choose-folder" className="flex flex-wrap items-center gap-2">
        <Button ref={saveButton} busy={isBusy} onClick={save}>
          {underWay === 'save' && <Spinner />}
          {underWay === 'save' ? 'Saving…' : 'Save snapshot'}
        </Button>
        {folderPickerAvailable && (
          <Button busy={isBusy} onClick={() => choose(list?.folder ?? '')}>
            Choose folder…
          </Button>
        )}
        {list && list.folder !== list.defaultFolder && (
          <Button busy={isBusy} onClick={() => run('folder', () => keepIn(null))}>
            Use default folder
          </Button>
        )}
        <p role="status" className="text-soft">
          {message}
        </p>
      </div>
      {error !== null && (
        // What was asked for may stand far down in the list.
        <p ref={scrollThere} role="alert" className="font-medium select-text">
          {error}
        </p>
      )}
      {list?.snapshots.length === 0 && (
        <p className="text-soft">
          {list.isFolderMissing
            ? 'This folder isn’t there. If it’s on another drive, connect that drive to see its snapshots.'
            : 'No snapshots yet.'}
        </p>
      )}
      {list !== null && list.snapshots.length > 0 && (
        <ul
          ref={rows}
          aria-label="Snapshots"
          data-help="settings-backups/restore-and-delete"
          className="border-t border-line"
        >
          {list.snapshots.map((snapshot) => (
            <SnapshotRow
              key={snapshot.id}
              snapshot={snapshot}
              isBusy={isBusy}
              isRestoring={underWay === snapshot.id}
              onAsk={(kind) => setQuestion({ kind, snapshot })}
            />
          ))}
        </ul>
      )}
      {question && (
        <ConfirmPrompt
          {...(question.kind === 'delete' ? deleteBackupCopy : restoreBackupCopy)(question.snapshot)}
          confirmLabel={question.kind === 'delete' ? 'Delete' : 'Restore'}
          destructive={question.kind === 'delete'}
          onCancel={() => setQuestion(null)}
          onConfirm={() => answerYes(question)}
        />
      )}
    </SettingsSection>
  )
}

interface SnapshotRowProps {
  snapshot: SnapshotSummary
  /**
   * True for an action anywhere in the section, while the next one is true just for this row's own
   * restore.
   */
  isBusy: boolean
  isRestoring: boolean
  onAsk: (kind: Question['kind']) => void
}

function SnapshotRow({ snapshot, isBusy, isRestoring, onAsk }: SnapshotRowProps) {
  // Only the restore depends on restorable. A snapshot from a newer version can still be deleted,
  // and the button's title says what would make it usable.
  const { createdAt, reason, bytes, restorable, isIndexDamaged } = snapshot
  return (
    <li className="flex items-center gap-2 border-b border-line py-2">
      <div className="min-w-0 flex-1">
        <p>{formatWhen(createdAt)}</p>
        <p className="text-small text-soft">
          {REASON_LABELS[reason]} · {compactSizeLabel(bytes)}
          {!restorable && ' · from a newer version of the app'}
          {isIndexDamaged && ' · without titles, words and tags, which were damaged'}
        </p>
      </div>
      <Button
        busy={isBusy}
        disabled={!restorable}
        title={restorable ? undefined : 'Update the app to restore this snapshot'}
        onClick={() => onAsk('restore')}
      >
        {isRestoring && <Spinner />}
        Restore…
      </Button>
      <Button busy={isBusy} onClick={() => onAsk('delete')}>
        Delete…
      </Button>
    </li>
  )
}
