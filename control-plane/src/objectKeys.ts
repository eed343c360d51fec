import { randomUUID } from 'node:crypto'

/** `<time>-<12 hex>`: no two are alike, and they sort by time. */
export function timedKeyName(now: Date, id: string = randomUUID()) {
  const time = now.toISOString().replaceAll(/[:.]/g, '-')
  return `${time}-${id.replaceAll('-', '').slice(0, 12)}`
}
