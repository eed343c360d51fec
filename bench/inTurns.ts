type Work = () => unknown

export async function timed(work: Work) {
  const start = performance.now()
  await work()
  return performance.now() - start
}

/** The shortest time of each in milliseconds. They take turns, so that whatever else the machine does meets both. */
export async function fastestInTurns(rounds: number, works: { ours: Work; limit: Work }) {
  const fastest = { ours: Number.POSITIVE_INFINITY, limit: Number.POSITIVE_INFINITY }
  for (let round = 0; round < rounds; round++) {
    fastest.limit = Math.min(fastest.limit, await timed(works.limit))
    fastest.ours = Math.min(fastest.ours, await timed(works.ours))
  }
  return fastest
}
