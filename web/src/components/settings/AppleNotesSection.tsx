/*
 * Connects the app with Apple Notes: asks for access, runs a sync, picks the folder and offers
 * newly found lyrics for review. The state of a sync is kept in a store outside the component, so
 * it outlives a closed Settings window and is picked up on the next mount. The folder list is
 * fetched only when it is wanted, which is at once if sync was already enabled, and otherwise
 * after access is granted or sync is switched on.
 */
import { RefreshCw } from 'lucide-react'
import { useEffect, useState, useSyncExternalStore } from 'react'
import { errorMessage } from '#shared/errorMessage.ts'
import type { StoredSettings } from '#shared/settings.ts'
import { fetchNotesFolders, syncAppleNotesNow } from '../../data/api/appleNotes.ts'
import { fetchImportCandidates } from '../../data/api/notesImport.ts'
import { saveSettings } from '../../data/api/settings.ts'
import { askNotesAccess } from '../../data/api/setup.ts'
import { watched } from '../../lib/watched.ts'
import { useAppName } from '../../state/edition.tsx'
import { useLibrary } from '../../state/library.tsx'
import { Button } from '../controls/Button.tsx'
import { TurningIcon } from '../controls/TurningIcon.tsx'
import { LyricsExportPanel } from '../notes/LyricsExportPanel.tsx'
import { NotesLyricsImport } from '../notes/NotesLyricsImport.tsx'
import { newLyricNotesLine } from '../notes/notesImport.ts'
import { TextButton } from '../notes/TextButton.tsx'
import { Choice } from './Choice.tsx'
import { SettingsSection } from './SettingsSection.tsx'
import { type SettingsAccess, SettingTick } from './SettingTick.tsx'
import type { SettingsForm } from './settingsForm.ts'
import type { StatusLine } from './useStatusLine.ts'

/**
 * `form` holds the edits made since, so the two can differ. What was stored decides whether
 * folders are listed on opening.
 */
interface AppleNotesSectionProps extends SettingsAccess {
  /** As Settings was opened. */
  stored: StoredSettings
  status: StatusLine
}

/** The notes that look like lyrics and aren't here yet; null when nobody can say. */
const newLyrics = () =>
  fetchImportCandidates().then(
    ({ candidates }) => new Set(candidates.filter(({ ticked }) => ticked).map(({ noteId }) => noteId)),
    () => null,
  )

/** Listing the folders can make macOS ask the user, which merely opening Settings must not do. */
const listNoteFoldersOnOpen = ({ appleNotesSyncEnabled }: StoredSettings) => appleNotesSyncEnabled === true

/**
 * `isWanted` works as a trigger. A failed fetch sets it back to false, so the next `listFolders`
 * changes it again and the effect runs anew. After a successful fetch it stays true, and further
 * calls do nothing.
 */
function useNotesFolders(stored: StoredSettings) {
  // Counts for the first render only; later changes to `stored` don't start a listing.
  const [isWanted, setWanted] = useState(listNoteFoldersOnOpen(stored))
  const [folders, setFolders] = useState<readonly string[]>([])
  useEffect(() => {
    // Notes may have refused, and is asked again once the user has let the app in.
    if (isWanted) fetchNotesFolders().then(setFolders, () => setWanted(false))
  }, [isWanted])
  return { folders, listFolders: () => setWanted(true) }
}

interface NotesSync {
  isSyncing: boolean
  message: string | null
  error: string | null
  /** New lyrics. */
  found: number
}

const NOTHING: NotesSync = { isSyncing: false, message: null, error: null, found: 0 }

/** The first sync takes a while. Whoever left Settings meanwhile sees there how it goes or went. */
const notesSync = watched(NOTHING)
/**
 * Merges into the current state, so a step can report one field without wiping what earlier steps
 * reported.
 */
const show = (news: Partial<NotesSync>) => notesSync.set({ ...notesSync.get(), ...news })

/** Reads Notes, and says how many new lyrics it found there. */
function useNotesSync(form: SettingsForm, { setError }: StatusLine) {
  const { sendEdit } = useLibrary()
  // The store belongs to the module and not to this mount, so a sync begun before Settings was
  // closed still shows as running here.
  const { isSyncing, message, error, found } = useSyncExternalStore(notesSync.subscribe, notesSync.get)
  // Also runs on mount, so an error from a sync that failed while Settings was closed is told when
  // it opens again.
  useEffect(() => {
    if (error !== null) setError(error)
  }, [error, setError])
  useEffect(
    () => () => {
      // On leaving, a finished result has been seen and is cleared. A running sync must keep its
      // state, or its button would look idle on return.
      if (!notesSync.get().isSyncing) notesSync.set(NOTHING)
    },
    [],
  )

  const sync = async () => {
    // Starts from NOTHING, so the message, error and count of the last run don't stand beside the
    // new one.
    notesSync.set({ ...NOTHING, isSyncing: true })
    setError(null)
    try {
      // What was chosen just now may not have been saved yet.
      const { appleNotesSyncEnabled, appleNotesFolder } = form
      // Must be awaited before the sync, which is passed no settings of its own.
      await sendEdit(() => saveSettings({ appleNotesSyncEnabled, appleNotesFolder }))
      // Taken before the sync, to be compared with the same list afterwards. With a and b before
      // and b, c and d after, `found` is 2.
      const before = await newLyrics()
      const { skipped, notesUpserted, attachmentsSaved } = await syncAppleNotesNow()
      if (skipped) show({ message: 'Apple Notes sync is disabled.' })
      else {
        show({ message: `Synced ${notesUpserted} note(s), saved ${attachmentsSaved} attachment(s).` })
        const after = await newLyrics()
        // Either list is null if its request failed. Then no count is shown, since everything
        // would look new against a missing list, but the sync itself still counts as done.
        if (before && after) show({ found: [...after].filter((id) => !before.has(id)).length })
      }
    } catch (error) {
      show({ error: errorMessage(error) })
    }
    // Comes last, after success and failure, so the button stays busy while new lyrics are still
    // being counted.
    show({ isSyncing: false })
  }
  // `error` is left out because the effect above already passes it to the status line.
  return { isSyncing, message, found, sync, forget: () => show({ found: 0 }) }
}

const ALL_FOLDERS = ''

/** What the app reads in Apple Notes, takes from there and writes there. */
export function AppleNotesSection({ stored, status, form, change }: AppleNotesSectionProps) {
  const { folders, listFolders } = useNotesFolders(stored)
  const { isSyncing, message, found, sync, forget } = useNotesSync(form, status)
  const [reviewRequest, setReviewRequest] = useState(0)
  const appName = useAppName()
  const { appleNotesFolder } = form
  // The chosen one may be gone from Notes, or the list not be there.
  const isListed = appleNotesFolder === ALL_FOLDERS || folders.includes(appleNotesFolder)

  // A refusal ends here with an error. Once access is granted the folders are asked for, which
  // also repeats a listing that had failed before.
  const grant = async () => {
    status.setError(null)
    const access = await askNotesAccess('settings')
    if (access.status !== 'granted') return status.setError(access.error ?? 'Notes access failed')
    status.setMessage('Notes access granted.')
    listFolders()
  }
  const review = () => {
    // Takes the line about new lyrics away, as the user is now looking at them.
    forget()
    // A counter and not a flag, so that another press later is again a change for the import
    // below.
    setReviewRequest(reviewRequest + 1)
  }

  return (
    <SettingsSection
      title="Apple Notes"
      helpId="settings-sync/apple-notes"
      about={`Sync note text and audio attachments from Apple Notes into ${appName}. Every folder in every account is synced unless you narrow it below. Requires Automation permission for Notes.`}
    >
      <div className="flex flex-wrap items-center gap-2">
        <Button data-help="settings-sync/grant-notes-access" onClick={() => void grant()}>
          Grant Notes access
        </Button>
        <Button data-help="settings-sync/sync-now" busy={isSyncing} onClick={() => void sync()}>
          <TurningIcon Icon={RefreshCw} isTurning={isSyncing} />
          {isSyncing ? 'Syncing…' : 'Sync now'}
        </Button>
        <p role="status" className="text-soft">
          {message}
        </p>
      </div>
      {found > 0 && (
        <p className="flex flex-wrap items-center gap-x-3">
          {newLyricNotesLine(found)}
          <TextButton onClick={review}>Review…</TextButton>
        </p>
      )}
      <NotesLyricsImport reviewRequest={reviewRequest} />
      <div data-help="settings-sync/notes-folder-optional" className="mt-2 grid gap-1">
        Notes folder (optional)
        <Choice
          label="Apple Notes folder"
          options={[ALL_FOLDERS, ...folders, ...(isListed ? [] : [appleNotesFolder])]}
          textOf={(folder) => folder || 'All folders'}
          value={appleNotesFolder}
          onChoose={(folder) => change({ appleNotesFolder: folder })}
        />
      </div>
      <div data-help="settings-sync/enable-apple-notes-sync">
        <SettingTick
          form={form}
          change={(news) => {
            // Switching sync on is a clear wish to use Notes, so macOS may ask for permission now.
            // Switching it off leaves the list as it is.
            if (news.appleNotesSyncEnabled) listFolders()
            change(news)
          }}
          of="appleNotesSyncEnabled"
          label="Enable Apple Notes sync"
          note={`Folders are listed as “account / folder”; picking one keeps folders of that name in any account. Recently Deleted and the ${appName} export folder are never ingested. Sync runs on a timer while the app is open.`}
        />
      </div>
      <LyricsExportPanel />
    </SettingsSection>
  )
}
