import type { HeardKind } from '../database/heardKinds.ts'
import type { FirstUseCounts } from '../shared/analyzeRun.ts'

const INSTRUMENT_TAGS = ['guitar', 'music', 'keyboard', 'drums']

export const emptyCounts = (): FirstUseCounts => ({
  songs: 0,
  spokenIdeas: 0,
  instrumentals: 0,
  lyricsFound: 0,
})

/** A voice tells more than an instrument, and singing more than speech. */
export function bucketForTags(tags: readonly string[]) {
  const heard = new Set(tags.map((tag) => tag.toLowerCase()))
  if (heard.has('sung')) return 'songs'
  if (heard.has('spoken')) return 'spokenIdeas'
  return INSTRUMENT_TAGS.some((tag) => heard.has(tag)) ? 'instrumentals' : null
}

/** What kinds of takes these are, by the tags that the library shows too. */
export function tallyTakes(takes: Iterable<Pick<HeardKind, 'tags' | 'speechKind'>>) {
  const counts = emptyCounts()
  for (const { tags, speechKind } of takes) {
    const bucket = bucketForTags(tags)
    if (bucket) counts[bucket]++
    if (speechKind === 'lyrics') counts.lyricsFound++
  }
  return counts
}
