import type { SettingsPatch, SettingsResponse, ShownTerms } from '#shared/settings.ts'
import { accept, readDirectly, request } from './requests.ts'

export const fetchSettings = async () =>
  accept<SettingsResponse>(await request('settings'), { failed: 'Failed to load settings' })

/** The server says itself when terms were accepted. */
type SentPatch = Omit<SettingsPatch, 'termsAcceptance'> & { termsAcceptance?: ShownTerms | null }

export const saveSettings = async (patch: SentPatch) =>
  accept<SettingsResponse>(await request('settings', { method: 'PUT', body: patch }), {
    failed: 'Failed to save settings',
    read: readDirectly,
  })

/** The Mac's own question; null when the user takes it back. */
export async function chooseFolder(title: string, defaultPath: string) {
  const reply = await request('dialog/folder', { method: 'POST', body: { title, defaultPath } })
  return (await accept<{ path: string | null }>(reply, { failed: 'Could not open a folder picker' })).path
}
