/** What a recording can be, in the order the title model is shown them. */
export const MEMO_CATEGORIES = [
  'Lyric',
  'Song Sketch',
  'Guitar Riff',
  'Instrumental',
  'Spoken Idea',
  'Production Note',
  'Other',
] as const
export type MemoCategory = (typeof MEMO_CATEGORIES)[number]

/** What a recording shows when nothing gives it a category. */
export const UNCATEGORIZED = 'Uncategorized'

export interface EffectiveCategory {
  category: string
  categorySource: 'user' | 'machine'
}

const memoCategories = new Set<unknown>(MEMO_CATEGORIES)

export const isMemoCategory = (value: unknown): value is MemoCategory => memoCategories.has(value)

const CATEGORY_OF_STYLE = new Map<string, MemoCategory>([
  ['Sung', 'Lyric'],
  ['Guitar', 'Guitar Riff'],
  ['Instrumental', 'Instrumental'],
  ['Mixed', 'Song Sketch'],
  ['Spoken', 'Spoken Idea'],
])

export const categoryForContentStyle = (contentStyle: string | null | undefined) =>
  CATEGORY_OF_STYLE.get(contentStyle ?? '') ?? null

/** The user's word, in whatever words; else the title model's; else what it sounds like. */
export function resolveEffectiveCategory(known: {
  userCategory?: string | null | undefined
  suggestedCategory?: string | null | undefined
  contentStyle?: string | null | undefined
}): EffectiveCategory {
  const chosen = known.userCategory?.trim()
  if (chosen && chosen !== UNCATEGORIZED) return { category: chosen, categorySource: 'user' }
  const guessed = isMemoCategory(known.suggestedCategory)
    ? known.suggestedCategory
    : categoryForContentStyle(known.contentStyle)
  return { category: guessed ?? UNCATEGORIZED, categorySource: 'machine' }
}
