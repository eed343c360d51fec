/*
 * Draws the settings section in which a user picks, types, clears, scans and switches off the
 * folder shared with the phone. It holds no state of its own: the progress of a pass goes into the
 * folder hook, and the status, typed path, message and error come back from it. The buttons, the
 * path field and the tick hand their actions to that same hook, and the status card gets both the
 * status and the progress. Wording that depends on the edition comes from the section's text
 * helper.
 */
import { CircleAlert, Folder, RefreshCw } from 'lucide-react'
import { scrollThere } from '../../lib/scrollThere.ts'
import { useEdition } from '../../state/edition.tsx'
import { useSyncProgress } from '../../state/syncProgress.ts'
import { Button } from '../controls/Button.tsx'
import { TurningIcon } from '../controls/TurningIcon.tsx'
import { SettingsSection } from './SettingsSection.tsx'
import { NotedTick } from './SettingTick.tsx'
import { SyncStatusCard } from './SyncStatusCard.tsx'
import { aboutPhoneSync } from './syncStatusWords.ts'
import { useSyncFolder } from './useSyncFolder.ts'

/** The folder through which this Mac and the phone exchange recordings. */
export function SyncWithIphoneSection({ folderPickerAvailable }: { folderPickerAvailable: boolean }) {
  const progress = useSyncProgress()
  const folder = useSyncFolder(progress)
  // The status may not be there yet, and the controls below allow for that. An undefined
  // availability isn't 'available', so the sync button is disabled, while an undefined enabled
  // flag isn't false, so the tick shows as on.
  const { status, isLoading, isSaving } = folder
  // Either flag alone marks the sync button as busy, turns its icon and changes its label.
  // Choosing and clearing a folder look only at isSaving, so a read doesn't mark them as busy.
  const isReading = folder.isReading || progress.active

  return (
    <SettingsSection
      title="Sync with iPhone"
      helpId="settings-sync/sync-with-iphone"
      about={aboutPhoneSync(useEdition())}
    >
      <div className="flex flex-wrap gap-2">
        {folderPickerAvailable && (
          <Button busy={isSaving} onClick={() => void folder.choose()}>
            <Folder aria-hidden className="size-4" />
            {status?.configuredPath ? 'Change folder…' : 'Choose folder…'}
          </Button>
        )}
        <Button
          busy={isReading || isSaving}
          disabled={status?.availability !== 'available'}
          onClick={() => void folder.scan()}
        >
          <TurningIcon Icon={RefreshCw} isTurning={isReading} />
          {isReading ? 'Reading…' : 'Sync from phone'}
        </Button>
        {status?.configuredPath && (
          <Button busy={isSaving} onClick={() => void folder.clear()}>
            Clear
          </Button>
        )}
      </div>
      <input
        type="text"
        className="field h-8 px-2 font-mono"
        aria-label="Sync folder path"
        placeholder={status?.defaultPath || '~/Library/Mobile Documents/…'}
        spellCheck={false}
        value={folder.path}
        onChange={(event) => folder.typePath(event.target.value)}
        onBlur={folder.keepTyped}
        onKeyDown={({ key }) => key === 'Enter' && folder.keepTyped()}
      />
      {isLoading && (
        <p className="text-soft transition-opacity delay-200 starting:opacity-0">Reading sync status…</p>
      )}
      {status && <SyncStatusCard status={status} progress={progress} />}
      <NotedTick
        label="Read recordings from the shared folder"
        checked={status?.enabled !== false}
        disabled={isSaving || isLoading}
        onChange={(isEnabled) => void folder.enable(isEnabled)}
        note="It’s read when the app starts and every few minutes after. Recordings from the phone keep the title they were given there. Their words are written down again here, which comes out better where somebody sings, and go back to the phone; words you edited stay as they are."
      />
      <p role="status" className="text-soft empty:absolute">
        {folder.message}
      </p>
      {folder.error !== null && (
        <p ref={scrollThere} role="alert" className="font-medium select-text">
          <CircleAlert aria-hidden className="mr-1 mb-0.5 inline size-3" />
          {folder.error}
        </p>
      )}
    </SettingsSection>
  )
}
