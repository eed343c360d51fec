import type { SettingsResponse, StoredSettings } from '#shared/settings.ts'
import { fetchSettings, saveSettings } from '../data/api/settings.ts'
import type { TriageLabels } from '../data/triage.ts'

/** Shows the user's settings as the server holds them, and a new name for a triage tag at once. */
export function followSettings(show: (next: (before: StoredSettings) => StoredSettings) => void) {
  let asked = 0
  /** Answers whether it failed. Only the latest answer counts: an earlier one doesn't know the newest choice. */
  async function follow(request: () => Promise<SettingsResponse>) {
    asked += 1
    const mine = asked
    try {
      const { stored } = await request()
      if (mine === asked) show(() => stored)
      return false
    } catch {
      return mine === asked
    }
  }
  return {
    read: () => follow(fetchSettings),
    rename: async (which: keyof TriageLabels, name: string) => {
      const triageLabels = { [which]: name.trim() }
      show((before) => ({ ...before, triageLabels: { ...before.triageLabels, ...triageLabels } }))
      if (await follow(() => saveSettings({ triageLabels }))) await follow(fetchSettings)
    },
  }
}
