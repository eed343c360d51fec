import type { Edition } from '#shared/edition.ts'
import type { CategoryTag } from '#shared/tags.ts'
import { showsLyricsView } from '../../data/edition.ts'

export const KIND_LABEL = { lyric: 'Lyric idea', music: 'Music idea' }
export type MemoKind = keyof typeof KIND_LABEL

const KIND_OF_CATEGORY: Record<CategoryTag, MemoKind> = {
  text: 'lyric',
  sung: 'lyric',
  spoken: 'lyric',
  guitar: 'music',
  music: 'music',
  keyboard: 'music',
  drums: 'music',
}
const kinds = new Map<string, MemoKind>(Object.entries(KIND_OF_CATEGORY))

/** What the idea is, told by what was heard: words, music or both, words first. What is said at work is no lyric. */
export function memoKinds(tags: readonly string[], edition: Edition | null) {
  const heard = new Set(tags.map((tag) => kinds.get(tag.toLowerCase())))
  if (!showsLyricsView(edition)) heard.delete('lyric')
  return (['lyric', 'music'] as const).filter((kind) => heard.has(kind))
}
