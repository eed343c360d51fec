import { type CategoryTag, deriveCategoryTags, type HeardComponent } from '../shared/tags.ts'

const INSTRUMENT_WORDS = new Map<CategoryTag, string>([
  ['guitar', 'guitar'],
  ['keyboard', 'keys'],
  ['drums', 'drums'],
])

const list = new Intl.ListFormat('en-GB')

function voiceIn(tags: readonly CategoryTag[], components: readonly HeardComponent[]) {
  if (tags.includes('spoken')) return 'spoken'
  if (!tags.includes('sung')) return null
  return components.some(({ label }) => label === 'Singing vocal') ? 'sung' : 'hummed'
}

/** What was heard in a take, as one says it: "sung with guitar and drums". Null when that is nothing. */
export function heardPhrase(components: readonly HeardComponent[]) {
  const tags = deriveCategoryTags({ components })
  const voice = voiceIn(tags, components)
  const named = tags.flatMap((tag) => INSTRUMENT_WORDS.get(tag) ?? [])
  // The classifier's word for any sound that is made is worth saying only when it knows no better.
  const instruments = list.format(named.length === 0 && tags.includes('music') ? ['music'] : named)
  if (voice && instruments) return `${voice} with ${instruments}`
  if (voice) return voice === 'spoken' ? 'spoken, no music' : `${voice}, voice only`
  return instruments ? `${instruments}, no vocal` : null
}
