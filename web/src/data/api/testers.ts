import type { HelpEditMode } from '#shared/helpEditing.ts'
import type { EditableSetupWords, SetupDraft } from '#shared/setupEditing.ts'
import { textOr } from '#shared/textOr.ts'
import { accept, ask, readDirectly, readIfJson, request } from './requests.ts'

// What only the Macs of those who try and build the app are answered.

/** Whether the user tries the app for those who build it. Never fails. */
export const fetchTesterFlag = async () => (await ask<{ tester: boolean }>('profile/tester'))?.tester === true

/** Whether the app's words can be edited here, and are just now. Never fails. */
export const fetchHelpEditMode = async (): Promise<HelpEditMode> =>
  (await ask<HelpEditMode>('dev/help-mode')) ?? { offered: false }

/** Setup's words as they were last edited; null where they can't be. Never fails. */
export const fetchDevSetupWords = () => ask<EditableSetupWords>('dev/setup-words')

/** Fails with the server's reason. */
async function send(path: string, body: object) {
  const reply = await request(path, { method: 'POST', body })
  if (reply.ok) return
  const answer = (await readIfJson(reply)) as { error?: unknown } | null
  throw new Error(textOr(answer?.error, '') || `HTTP ${reply.status}`)
}

export const saveDevSetupText = (section: string, key: string, text: string) =>
  send('dev/setup-text', { section, key, text })

/** Fails when it can't be read, which doesn't mean that there is none. */
export async function fetchDevSetupDraft(section: string, key: string): Promise<SetupDraft> {
  const reply = await request(`dev/setup-draft?${new URLSearchParams({ section, key })}`)
  if (!reply.ok) throw new Error(`HTTP ${reply.status}`)
  const { draft, setAside } = (await readDirectly(reply)) as Partial<SetupDraft>
  return { draft: textOr(draft, null), setAside: textOr(setAside, null) }
}

export const saveDevSetupDraft = (section: string, key: string, kept: SetupDraft) =>
  send('dev/setup-draft', { section, key, ...kept })

async function order(path: string, body: object, failed: string) {
  const reply = await request(path, { method: 'POST', body })
  await accept<{ ok: boolean }>(reply, { failed, read: readIfJson, isWhole: ({ ok }) => ok === true })
}

/** Files a note for those who build the app. */
export const postTesterNote = (text: string, context: string) =>
  order('dev/boss-note', { text, context }, 'Note failed')

/** Wipes the profile as for a new user. */
export const resetToFirstUse = (keepModels: boolean) =>
  order('dev/reset-first-use', { keepModels }, 'Reset first-use failed')
