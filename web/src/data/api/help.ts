import type { HelpWordsInForce } from '#shared/helpWords.ts'
import { readDirectly, request } from './requests.ts'

/** The words that were published for this version since it shipped; null for none. Never fails. */
export async function fetchPublishedHelpWords() {
  try {
    const reply = await request('help-words')
    const inForce = (await readDirectly(reply)) as HelpWordsInForce
    return reply.ok && inForce.source === 'remote' ? inForce.words : null
  } catch {
    return null
  }
}
