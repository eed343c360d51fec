import type { AcceptedEvent } from './firstUseLog.ts'

/** Enough to time the first-use show by the log of any launch. */
const SHOW_EVENTS = ['show.title_shown', 'show.title_left'] as const
/** Met only where the show waits for an OK after each title. */
const TEST_EVENTS = ['show.hold_elapsed', 'show.ok_clicked', 'show.all_finished'] as const

const TEXT_FIELDS = ['sourceId', 'takeName', 'newTitle', 'ledgerAt', 'at']
const MAX_TEXT_LENGTH = 200

export function acceptShowEvent(
  body: Record<string, unknown>,
  testMode: boolean,
): AcceptedEvent<(typeof SHOW_EVENTS | typeof TEST_EVENTS)[number]> {
  const testEvent = TEST_EVENTS.find((known) => known === body.event)
  const event = testEvent ?? SHOW_EVENTS.find((known) => known === body.event)
  if (!event) return { ok: false, status: 400, error: 'Unknown show event' }
  if (testEvent && !testMode) return { ok: false, status: 403, error: 'Show test mode is off' }
  const fields: Record<string, string | number> = {}
  for (const name of TEXT_FIELDS) {
    const text = body[name]
    if (typeof text === 'string') fields[name] = text.slice(0, MAX_TEXT_LENGTH)
  }
  if (typeof body.heldMs === 'number' && Number.isFinite(body.heldMs)) fields.heldMs = Math.round(body.heldMs)
  return { ok: true, event, fields }
}
