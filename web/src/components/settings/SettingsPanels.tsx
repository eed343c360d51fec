/*
 * Lays out a panel for each tab of Settings and a footer that says what was saved or went wrong.
 * One form and one status line are held here and handed down, so edits from different panels go
 * through the same `change` and are reported in the same place. The panels stay mounted, and the
 * tab only decides which of them is visible.
 */
import { clsx } from 'clsx'
import { CircleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import type { SettingsResponse } from '#shared/settings.ts'
import { SETTINGS_TABS, type SettingsTab } from '../../state/settingsTabs.ts'
import { useUndone } from '../../state/useUndone.ts'
import { AboutPanel } from './AboutPanel.tsx'
import { AdvancedPanel } from './AdvancedPanel.tsx'
import { ArchiveSection } from './ArchiveSection.tsx'
import { FirstUseResetSection } from './FirstUseResetSection.tsx'
import { GeneralPanel } from './GeneralPanel.tsx'
import { MissingModels } from './MissingModels.tsx'
import { PrivacyPanel } from './PrivacyPanel.tsx'
import { panelId, tabId } from './SettingsTabList.tsx'
import { SnapshotsSection } from './SnapshotsSection.tsx'
import { SyncPanel } from './SyncPanel.tsx'
import { TesterSection } from './TesterSection.tsx'
import { useSettingsForm } from './useSettingsForm.ts'
import { useStatusLine } from './useStatusLine.ts'

/**
 * `opened` is the response that Settings began with. What is in force later comes from
 * useSettingsForm.
 */
interface SettingsPanelsProps {
  tab: SettingsTab
  opened: SettingsResponse
}

/** One panel for each tab. Those that are hidden keep what was done on them. */
export function SettingsPanels({ tab, opened }: SettingsPanelsProps) {
  // Has to come before the form, which is given this status line to report on.
  const status = useStatusLine()
  const { settings, form, change, isSaving } = useSettingsForm(opened, status)
  // The pair that the panels take as SettingsAccess; it is spread into each panel that edits the
  // form.
  const access = { form, change }
  const undone = useUndone()
  // A running save goes first, but not while an error stands, so "Saving…" doesn't appear beside
  // the reason why the last one failed. Then comes the text from useUndone, and the ordinary
  // message only if that is null or undefined.
  const message = isSaving && status.error === null ? 'Saving…' : (undone ?? status.message)

  // The Record type asks for an entry for each tab, so a new tab doesn't compile without a panel.
  // All of them are built at each render, also the hidden ones. That is why the archive is told
  // whether it is the one on screen.
  const panels: Record<SettingsTab, ReactNode> = {
    general: (
      <>
        <MissingModels opened={opened} status={status} />
        <GeneralPanel {...access} />
      </>
    ),
    sync: (
      <SyncPanel
        {...access}
        stored={settings.stored}
        status={status}
        folderPickerAvailable={settings.meta.folderPickerAvailable}
      />
    ),
    archive: <ArchiveSection active={tab === 'archive'} />,
    backups: <SnapshotsSection folderPickerAvailable={settings.meta.folderPickerAvailable} />,
    privacy: <PrivacyPanel {...access} />,
    advanced: <AdvancedPanel {...access} settings={settings} status={status} />,
    about: (
      <>
        <AboutPanel {...status} />
        <TesterSection />
        {settings.meta.devTools && (
          <FirstUseResetSection {...status} isFreshProfile={settings.meta.freshProfile} />
        )}
      </>
    ),
  }

  // `hidden` takes a panel off the screen and away from screen readers without unmounting it, so
  // half-typed fields and running downloads outlive a change of tab. The ids come from the tab
  // list's own helpers, which ties each panel to its tab. An empty footer lets clicks through to
  // the panel beneath.
  return (
    <>
      {SETTINGS_TABS.map(({ id }) => (
        <div
          key={id}
          role="tabpanel"
          id={panelId(id)}
          aria-labelledby={tabId(id)}
          hidden={id !== tab}
          className="min-h-0 flex-1 scroll-pb-9 overflow-auto pb-9"
        >
          <div className="mx-auto w-full max-w-[45rem] px-6">{panels[id]}</div>
        </div>
      ))}
      {/* Over the panel, so that nothing moves when it comes and goes. */}
      <footer
        className={clsx(
          'absolute inset-x-0 bottom-0',
          message === null && status.error === null
            ? 'pointer-events-none'
            : 'border-t border-line bg-ground',
        )}
      >
        <div className="mx-auto flex min-h-9 w-full max-w-[45rem] flex-wrap items-center gap-x-4 px-6 py-1 text-small">
          <p role="status" className="text-soft empty:-mr-4">
            {message}
          </p>
          {status.error !== null && (
            <p role="alert" className="flex items-center gap-1 font-medium select-text">
              <CircleAlert aria-hidden className="size-3" />
              {status.error}
            </p>
          )}
        </div>
      </footer>
    </>
  )
}
