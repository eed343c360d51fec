/** Where the words of the help panel come from. None are published to apps yet. */
export interface HelpWordsInForce {
  source: 'bundled'
}

export const helpInForce = (): HelpWordsInForce => ({ source: 'bundled' })
