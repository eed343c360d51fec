/*
 * Puts together the Privacy tab: one tick for usage analytics and one for problem reports, each
 * with a text on what is shared. It holds no state and sends nothing itself; a tick only hands its
 * new value to the form's `change`.
 */
import { SettingsSection } from './SettingsSection.tsx'
import { type SettingsAccess, SettingTick } from './SettingTick.tsx'

/**
 * The key in `of` must name a boolean of the form, or it doesn't compile. The texts here are
 * promises to the user, so they have to change along with what is really collected or sent.
 */
export const PrivacyPanel = (access: SettingsAccess) => (
  <>
    <SettingsSection
      title="Usage analytics"
      helpId="settings-privacy/usage-analytics"
      about="Shares anonymous counts that help us improve the app: how large the library is, what kinds of recordings it holds (such as guitar or spoken word), which features are used, basic details of your Mac, which steps of setup and first use were reached and how long after the install, and how many errors each had, as codes and never what they said. Lyrics, titles, file names and audio are never shared."
    >
      <SettingTick
        {...access}
        of="usageAnalyticsEnabled"
        label="Share anonymous usage analytics"
        note="On by default. Turn off anytime — your library is never part of it."
      />
    </SettingsSection>
    <SettingsSection
      title="Problem reports"
      helpId="settings-privacy/problem-reports"
      about="When something fails, send us a short report: what failed and where. Never your recordings, lyrics, or titles."
    >
      <SettingTick
        {...access}
        of="diagnosticsEnabled"
        label="Send problem reports"
        note="Off unless you agreed to it, in setup or here. Turning it off stops reports at once, including any not yet sent."
      />
    </SettingsSection>
  </>
)
