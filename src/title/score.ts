import { plainWords } from '../transcription/plainWords.ts'
import { DANGLING_WORDS } from './refrainWords.ts'

/** The words that tell one title from another: those that only join others count where there's nothing else. */
export function tokenize(title: string): ReadonlySet<string> {
  const words = plainWords(title)
  const telling = words.filter((word) => !DANGLING_WORDS.has(word))
  return new Set(telling.length > 0 ? telling : words)
}

function sharedTokens(title: string, other: string) {
  const [tokens, others] = [tokenize(title), tokenize(other)]
  const shared = [...tokens].filter((token) => others.has(token)).length
  return { shared, all: tokens.size + others.size - shared }
}

/** The share of their words that two titles have in common, from 0 to 1. */
export function titleSimilarity(hiddenTitle: string, madeTitle: string) {
  const { shared, all } = sharedTokens(hiddenTitle, madeTitle)
  return all && shared / all
}

export const hasTokenHit = (hiddenTitle: string, madeTitle: string) =>
  sharedTokens(hiddenTitle, madeTitle).shared > 0
