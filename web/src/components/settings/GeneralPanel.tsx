/*
 * Puts together the General tab: the profile fields, followed by ticks for titles, playback and
 * archiving. It keeps no state; every control reads the form it is given and hands its news to the
 * same `change` function. The ticks pass the whole access object on and name their key with `of`,
 * while the profile fields work on one nested object and give it back as a whole.
 */
import { useAppName } from '../../state/edition.tsx'
import { ProfileFields } from '../firstUse/ProfileFields.tsx'
import { SettingsSection } from './SettingsSection.tsx'
import { type SettingsAccess, SettingTick } from './SettingTick.tsx'
import { draftErrors } from './settingsForm.ts'

/**
 * Must be rendered as a component and not called as a plain function, because useAppName is a hook
 * that runs inside the markup. It sits outside of any condition, which keeps the order of hooks
 * the same in each render. The profile's errors aren't stored either: they are worked out from the
 * draft at each render, so they can't lag behind what was typed.
 */
export const GeneralPanel = (access: SettingsAccess) => (
  <>
    <SettingsSection
      title="Profile"
      helpId="settings-general/profile"
      about="Your name is primarily used for sharing links, and displayed on the audio page at Pellucrane and linked to your own website."
    >
      <ProfileFields
        draft={access.form.profile}
        errors={draftErrors(access.form.profile)}
        onChange={(profile) => access.change({ profile })}
      />
    </SettingsSection>
    <SettingsSection
      title="Incoming titles"
      helpId="settings-general/incoming-titles"
      about="Keep titles already set on the phone or in Voice Memos. Only generic placeholders (timestamps, “New Recording N”) get AI titles. Location-style names are treated as real titles and preserved."
    >
      <SettingTick
        {...access}
        of="preserveIncomingTitles"
        label="Preserve incoming titles"
        note={`On by default. Turn off to let ${useAppName()} retitle every memo. Manual renames and force re-title still apply either way.`}
      />
    </SettingsSection>
    <SettingsSection title="Playback" helpId="settings-general/auto-play-on-click">
      <SettingTick
        {...access}
        of="autoPlayOnClick"
        label="Auto-play on click"
        note="Off by default: a click on a track in the list selects it. On, the click plays it as well, and a click on the one playing stops it."
      />
    </SettingsSection>
    <SettingsSection title="Archiving" helpId="settings-general/ask-before-archiving">
      <SettingTick
        {...access}
        of="askBeforeArchiving"
        label="Ask before archiving"
        note="On by default: Archive asks first. Off, or after “Don’t ask again” in that question, recordings are archived at once; Settings › Archive restores them either way."
      />
    </SettingsSection>
  </>
)
