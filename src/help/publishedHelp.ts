import type { HelpWordsInForce } from '../shared/helpWords.ts'

/** None are published to apps yet. */
export const helpInForce = (): HelpWordsInForce => ({ source: 'bundled' })
