/*
 * Puts together the sync tab from up to three sections, two of which appear only when their flag
 * in the beta scope is on. The settings form and its change function come in from above and are
 * passed on, so nothing is kept here.
 */
import { type ComponentProps, Fragment } from 'react'
import { BETA_SCOPE } from '../../data/betaScope.ts'
import { AppleNotesSection } from './AppleNotesSection.tsx'
import { SettingsSection } from './SettingsSection.tsx'
import type { SettingsAccess } from './SettingTick.tsx'
import { SyncWithIphoneSection } from './SyncWithIphoneSection.tsx'

/**
 * Joined into a sentence below: a comma before the second and third, "and" before the last, giving
 * ".m4a, .mp3, .wav and .amr".
 */
const ACCEPTED_SOUNDS = ['.m4a', '.mp3', '.wav', '.amr']

/**
 * The field shows the form's value and sends every keystroke up as a change of that one key. It
 * holds no draft, so the text moves only if the form does.
 */
const ImportFolder = ({ form, change }: SettingsAccess) => (
  <SettingsSection
    title="Import folder"
    helpId="settings-sync/import-folder"
    about="Watch a folder for Android (and other) voice recordings. Files stay in place — typically a Google Drive or Dropbox sync folder."
  >
    <input
      type="text"
      className="field h-8 px-2 font-mono"
      aria-label="Import folder path"
      placeholder="~/Library/CloudStorage/…/Voice Recorder"
      spellCheck={false}
      value={form.importFolderPath}
      onChange={(event) => change({ importFolderPath: event.target.value })}
    />
    <ul className="list-disc pl-4 text-small text-soft">
      <li>
        <b>Samsung:</b> sync <code>Recordings/Voice Recorder</code> (My Files) to a cloud drive, then point
        this path at the synced folder.
      </li>
      <li>
        <b>Pixel:</b> in Recorder, Share → File → Audio into that folder (or Downloads, then copy).
        App-private storage is not USB-visible.
      </li>
      <li>
        Accepts{' '}
        {ACCEPTED_SOUNDS.map((extension, place) => (
          <Fragment key={extension}>
            {place > 0 && (place === ACCEPTED_SOUNDS.length - 1 ? ' and ' : ', ')}
            <code>{extension}</code>
          </Fragment>
        ))}
        , and similar. Clear the field to stop watching.
      </li>
    </ul>
  </SettingsSection>
)

/**
 * Taken from the sections themselves, so a prop that one of them gains is asked of this panel's
 * caller too.
 */
type SyncPanelProps = ComponentProps<typeof AppleNotesSection> & ComponentProps<typeof SyncWithIphoneSection>

/**
 * The folder picker flag is split off for the phone section; the rest goes whole to the other two.
 */
export const SyncPanel = ({ folderPickerAvailable, ...notes }: SyncPanelProps) => (
  <>
    {BETA_SCOPE.phoneSync && <SyncWithIphoneSection folderPickerAvailable={folderPickerAvailable} />}
    <AppleNotesSection {...notes} />
    {BETA_SCOPE.importFolder && <ImportFolder {...notes} />}
  </>
)
