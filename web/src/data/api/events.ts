/*
 * Turns a reply's body into a stream of parsed events, one for each line that is JSON.
 */
import { readLines } from '../../lib/ndjson.ts'
import { serverMissed } from '../serverContact.ts'
import { UNREACHABLE } from './requests.ts'

function eventOn<Event>(line: string): Event[] {
  try {
    return [JSON.parse(line)]
  } catch {
    return []
  }
}

/** What the server tells while it works. */
export async function* eventsOf<Event>(body: ReadableStream<Uint8Array>) {
  try {
    for await (const line of readLines(body)) yield* eventOn<Event>(line)
  } catch {
    // A consumer that stops early ends the generator without coming here.
    serverMissed()
    throw new Error(UNREACHABLE)
  }
}
