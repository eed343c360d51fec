import type { HelpPageWords, HelpPublishState } from '#shared/helpEditing.ts'
import type { HelpWords } from '#shared/helpWords.ts'
import { accept, acceptDone, ask, readIfJson, request } from './requests.ts'

/** Answers whether the mode is on now. Fails only when the server can't be reached. */
export async function saveHelpEditMode(on: boolean) {
  const reply = await request('dev/help-mode', { method: 'POST', body: { on } })
  const answer = (await readIfJson(reply)) as { on?: unknown } | null
  return answer?.on === true
}

/** The words as they were last edited; null where they can't be. Never fails. */
export const fetchDevHelpText = () => ask<HelpWords>('dev/help-text')

export const saveDevHelpPage = async (pageId: string, page: HelpPageWords) =>
  acceptDone(await request('dev/help-page', { method: 'POST', body: { pageId, page } }), 'Saving help failed')

/** Null where nothing can be published. Never fails. */
export const fetchHelpPublishState = () => ask<HelpPublishState>('dev/help-publish')

async function publishing(path: string, body: object) {
  await accept(await request(`dev/help-publish${path}`, { method: 'POST', body }), {
    failed: 'Publishing failed',
  })
}

/** An empty key forgets the one that is stored. */
export const saveHelpPublishKey = (key: string) => publishing('/key', { key })
export const publishHelpToVersion = (version: string) => publishing('', { version })
export const rollBackHelpWords = () => publishing('/rollback', {})
export const clearPublishedHelpWords = () => publishing('/clear', {})
