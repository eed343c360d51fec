/** For songwriters, or for memos at work. */
export const EDITIONS = ['music', 'work'] as const
export type Edition = (typeof EDITIONS)[number]

export const isEdition = (value: unknown): value is Edition => EDITIONS.some((edition) => edition === value)

/** The answer of GET `/api/edition`. */
export interface EditionResponse {
  edition: Edition
  /** As people know the product. */
  appName: string
}
