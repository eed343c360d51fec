import type { HelpWordsInForce } from '#shared/helpWords.ts'
import { ask } from './requests.ts'

/** The words that were published for this version since it shipped; null for none. Never fails. */
export async function fetchPublishedHelpWords() {
  const inForce = await ask<HelpWordsInForce>('help-words')
  return inForce?.source === 'remote' ? inForce.words : null
}
