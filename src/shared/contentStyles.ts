/** What a recording sounds like as a whole. */
export const CONTENT_STYLES = ['Sung', 'Spoken', 'Guitar', 'Mixed', 'Unknown', 'Instrumental'] as const
export type ContentStyle = (typeof CONTENT_STYLES)[number]

/** Voice over an accompaniment is taken for singing. */
export const isSung = (contentStyle: string | null | undefined) =>
  contentStyle === 'Sung' || contentStyle === 'Mixed'
