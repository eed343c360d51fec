/**
 * Sifts what a page reports of setup into a known event with checked fields, or a refusal with its
 * HTTP status; `ok` tells the two apart.
 */
export type AcceptedEvent<Name extends string> =
  | { ok: true; event: Name; fields: Record<string, string | number> }
  | { ok: false; status: number; error: string }

const FIRST_USE_EVENTS = ['first_use.step', 'first_use.open_library'] as const

/** What the page may have logged of setup. Whatever else it sends doesn't reach the log. */
export function acceptFirstUseEvent(
  body: Record<string, unknown>,
): AcceptedEvent<(typeof FIRST_USE_EVENTS)[number]> {
  const event = FIRST_USE_EVENTS.find((known) => known === body.event)
  if (!event) return { ok: false, status: 400, error: 'Unknown first-use event' }
  const fields: Record<string, string | number> = {}
  // A step that fails the pattern is refused only for the step event; the other event goes on
  // without it.
  if (typeof body.step === 'string' && /^[a-z]{1,32}$/i.test(body.step)) fields.step = body.step
  else if (event === 'first_use.step') return { ok: false, status: 400, error: 'A step is required' }
  // An index that is missing, fractional or outside 1 to 99 is left out, not refused.
  const index = Number.isInteger(body.index) ? Number(body.index) : 0
  if (index >= 1 && index <= 99) fields.index = index
  return { ok: true, event, fields }
}
