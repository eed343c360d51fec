import { isRecord } from '../../src/shared/isRecord.ts'
import { Refusal } from './refusal.ts'

/** One publish of the help words of an app version. */
export interface HelpPublish {
  n: number
  publishedAt: string
  /** The build on which the edits began. */
  base: string
  /** The publish that it took the place of, which is where a rollback leads. */
  replaced: number | null
  objectKey: string
}

/** What's published for one app version. Without a current publish, Macs show the help they shipped with. */
export interface HelpIndex {
  current: number | null
  /** Every publish, oldest first. */
  history: HelpPublish[]
}

/** A version stands in the names of objects. */
export function readAppVersion(value: unknown) {
  if (typeof value === 'string' && /^\d[\w.+-]{0,39}$/.test(value)) return value
  throw new Refusal(400, 'app must be a version')
}

export const helpFolder = (app: string) => `help/${app}/`
export const helpIndexKey = (app: string) => `${helpFolder(app)}index.json`

/** Nobody but this server writes it. */
export const asHelpIndex = (stored: unknown) =>
  isRecord(stored) ? (stored as unknown as HelpIndex) : { current: null, history: [] }

export const currentPublish = ({ current, history }: HelpIndex) => history.find(({ n }) => n === current)

export function withPublish(index: HelpIndex, publish: Omit<HelpPublish, 'n' | 'replaced'>): HelpIndex {
  const n = (index.history.at(-1)?.n ?? 0) + 1
  return { current: n, history: [...index.history, { n, replaced: index.current, ...publish }] }
}

export function rolledBack(index: HelpIndex): HelpIndex {
  const publish = currentPublish(index)
  if (!publish) throw new Refusal(409, 'Nothing is published for this version')
  return { ...index, current: publish.replaced }
}
