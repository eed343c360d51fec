/*
 * Checks how the settings form is filled from a server answer, compared with it, turned into a
 * patch, and merged after a save or after news from another window. The helper builds a complete
 * answer from a few stored settings, filling in defaults as it goes. The expected values are
 * mostly whole objects, so a key that changes by mistake fails a test too.
 */
import { expect, test } from 'vitest'
import { PROFILE_LINK_MAX_CHARS } from '#shared/profile.ts'
import type { SettingsResponse, StoredSettings } from '#shared/settings.ts'
import { formAfterNews, formAfterSave, formFrom, isUnsaved, patchFrom } from './settingsForm.ts'

/** As the server answers for these settings. */
const answer = (stored: StoredSettings = {}): SettingsResponse => ({
  stored,
  effective: {
    whisperModel: stored.whisperModel ?? 'small',
    transcribeBackend: 'whisper_cpp',
    speechGateDbfs: -45,
    trimThresholdDbfs: -40,
  },
  analytics: { usageEnabled: stored.usageAnalyticsEnabled ?? true },
  options: { whisperModels: ['small', 'tiny'], transcribeBackends: ['whisper_cpp'] },
  meta: {
    whisperBin: '',
    whisperBinPresent: false,
    whisperCppBin: '',
    whisperCppBinPresent: false,
    folderPickerAvailable: false,
    // A folder alone turns it on.
    appleNotesSyncEnabled: stored.appleNotesSyncEnabled ?? Boolean(stored.appleNotesFolder),
    devTools: false,
    freshProfile: false,
  },
  models: [],
})

const PROFILE = { firstName: 'Ada', email: 'ada@example.org', links: ['https://ada.example'] }
const EVE = { ...PROFILE, firstName: 'Eve' }
/**
 * The address before the repeated letters comes on top of the maximum, so this is too long
 * whatever the limit is.
 */
const LONG = `https://ada.example/${'a'.repeat(PROFILE_LINK_MAX_CHARS)}`

test('settings that nobody touched are no change, and go back as they came', () => {
  // Only the folder is stored for Apple Notes, not its switch. The helper then reports the switch
  // as on, which is why the patch below holds true for it.
  const settings = answer({ appleNotesFolder: 'Songs', deviceSyncEnabled: true, profile: PROFILE })
  const form = formFrom(settings)
  expect(isUnsaved(form, settings)).toBe(false)
  expect(patchFrom(form, settings)).toEqual({
    whisperModel: 'small',
    transcribeBackend: 'whisper_cpp',
    speechGateDbfs: -45,
    trimThresholdDbfs: -40,
    importFolderPath: null,
    deviceSyncEnabled: true,
    appleNotesFolder: 'Songs',
    appleNotesSyncEnabled: true,
    usageAnalyticsEnabled: true,
    diagnosticsEnabled: false,
    preserveIncomingTitles: true,
    syncTitlesToPhone: false,
    autoPlayOnClick: false,
    askBeforeArchiving: true,
    profile: PROFILE,
  })
})

// Each row gives what is typed over the stored profile, whether that counts as unsaved, and the
// profile that is sent. In the second row the faulty email falls back to the stored one while the
// new name goes through, which gives EVE.
test.each([
  ['an address that is none', { email: 'ada@' }, false, PROFILE],
  ['an address that is none, and another name', { firstName: 'Eve', email: 'ada@' }, true, EVE],
  ['a link that is too long, and another name', { firstName: 'Eve', links: [LONG] }, true, EVE],
  ['an empty link', { links: [...PROFILE.links, ' '] }, false, PROFILE],
  ['another name', { firstName: 'Eve' }, true, EVE],
  ['nothing any more', { firstName: '', email: '', links: [] }, true, null],
])('a profile with %s', (_what, typed, unsaved, profile) => {
  const settings = answer({ profile: PROFILE })
  const opened = formFrom(settings)
  const form = { ...opened, profile: { ...opened.profile, ...typed } }
  expect(isUnsaved(form, settings)).toBe(unsaved)
  expect(patchFrom(form, settings).profile).toEqual(profile)
  // Once that is stored, nothing is left to save.
  expect(isUnsaved(form, answer(profile ? { profile } : {}))).toBe(false)
})

test('a save takes over what the server made of it, but nothing that was changed since', () => {
  const sent = { ...formFrom(answer()), importFolderPath: '~/Voice', autoPlayOnClick: true }
  // Since sending, the user has switched autoplay off again and opened an empty link field.
  const now = { ...sent, autoPlayOnClick: false, profile: { ...sent.profile, links: [''] } }
  // The path comes back written out in full and is taken over, since it wasn't touched after
  // sending. The model 'tiny' isn't taken, although the form still holds what was sent, because a
  // save's answer doesn't change that key.
  const reply = answer({ importFolderPath: '/Users/ada/Voice', autoPlayOnClick: true, whisperModel: 'tiny' })
  expect(formAfterSave(now, sent, reply)).toEqual({ ...now, importFolderPath: '/Users/ada/Voice' })
})

test('what another window has changed is taken over, but not over what is being typed here', () => {
  const held = answer({ profile: PROFILE })
  const news = answer({ profile: { ...PROFILE, firstName: 'Eve' }, usageAnalyticsEnabled: false })
  const opened = formFrom(held)
  expect(formAfterNews(opened, held, news)).toEqual(formFrom(news))
  const withLink = (link: string) => ({
    ...opened,
    profile: { ...opened.profile, links: [...PROFILE.links, link] },
  })
  // The extra link makes the profile differ from the held one. A profile is kept or replaced as a
  // whole, so the name stays Ada here although the news says Eve.
  const typed = withLink('https://a')
  expect(formAfterNews(typed, held, news)).toEqual({ ...typed, usageAnalyticsEnabled: false })
  // A field that is still empty says nothing, and must not have the old name saved over the new one.
  expect(formAfterNews(withLink(''), held, news)).toEqual(formFrom(news))
  // Without news for the profile nothing is taken, and the empty field stays open.
  expect(formAfterNews(withLink(''), held, held)).toEqual(withLink(''))
})
