/** What a recording sounds like as a whole. */
export const CONTENT_STYLES = ['Sung', 'Spoken', 'Guitar', 'Instrumental', 'Mixed', 'Unknown'] as const
export type ContentStyle = (typeof CONTENT_STYLES)[number]

/** Voice over an accompaniment is taken for singing. */
export const isSung = (contentStyle: string | null | undefined) =>
  contentStyle === 'Sung' || contentStyle === 'Mixed'
