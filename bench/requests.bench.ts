/*
 * Times three requests about a single recording, each sent to a server with a large library and to
 * one with 50 recordings. Every entry of the table becomes a bench whose limit is the same request
 * to the small library, so a ratio near 1 means that the library's size doesn't matter.
 */
import { fastestInTurns } from './inTurns.ts'
import { RECORDINGS, withLargeLibrary } from './largeLibrary.ts'

const SMALL = 50
const ROUNDS = 30

type Ask = (origin: string, id: string) => Promise<Response>

/** What the window asks about one recording must not depend on how many there are. */
const REQUESTS: Record<string, Ask> = {
  'saving a title': (origin, id) =>
    fetch(`${origin}/api/recordings/${id}/title`, {
      method: 'PUT',
      body: JSON.stringify({ title: `Harbour ${performance.now()}` }),
    }),
  'a seek in the player': (origin, id) =>
    fetch(`${origin}/api/recordings/${id}/audio`, { headers: { Range: 'bytes=0-' } }),
  'reading one recording': (origin, id) => fetch(`${origin}/api/recordings/${id}`),
}

export default Object.entries(REQUESTS).map(([name, ask]) => ({
  name: `${name}, in a library of ${RECORDINGS}`,
  limitName: `the same in a library of ${SMALL}`,
  aim: 2,
  run: () =>
    withLargeLibrary((large) =>
      withLargeLibrary(async (small) => {
        const work =
          ({ origin, ids }: typeof large) =>
          async () => {
            // Read to the end, since fetch resolves as soon as the headers are there.
            await (await ask(origin, ids[7] ?? '')).arrayBuffer()
          }
        // Both servers have listed their library once before the rounds begin, so that first
        // listing is in neither figure.
        for (const { origin } of [large, small]) await (await fetch(`${origin}/api/recordings`)).arrayBuffer()
        return fastestInTurns(ROUNDS, { ours: work(large), limit: work(small) })
      }, SMALL),
    ),
}))
