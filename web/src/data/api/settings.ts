import type { SettingsPatch, SettingsResponse } from '#shared/settings.ts'
import { accept, readDirectly, request } from './requests.ts'

export const fetchSettings = async () =>
  accept<SettingsResponse>(await request('settings'), { failed: 'Failed to load settings' })

export const saveSettings = async (patch: SettingsPatch) =>
  accept<SettingsResponse>(await request('settings', { method: 'PUT', body: patch }), {
    failed: 'Failed to save settings',
    read: readDirectly,
  })
