import type { SettingsResponse, StoredTriageLabels } from '#shared/settings.ts'
import { fetchSettings, saveSettings } from '../data/api/settings.ts'

type Names = StoredTriageLabels | undefined

/** Shows the user's names for the triage tags: a new one at once, then what the server made of it. */
export function triageNames(show: (next: (before: Names) => Names) => void) {
  let asked = 0
  /** Answers whether it failed. Only the latest answer counts: an earlier one doesn't know the newest name. */
  async function follow(request: () => Promise<SettingsResponse>) {
    asked += 1
    const mine = asked
    try {
      const { stored } = await request()
      if (mine === asked) show(() => stored.triageLabels)
      return false
    } catch {
      return mine === asked
    }
  }
  return {
    read: () => follow(fetchSettings),
    rename: async (which: keyof StoredTriageLabels, name: string) => {
      const triageLabels = { [which]: name.trim() }
      show((before) => ({ ...before, ...triageLabels }))
      if (await follow(() => saveSettings({ triageLabels }))) await follow(fetchSettings)
    },
  }
}
