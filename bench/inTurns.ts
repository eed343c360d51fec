type Work = () => void

function timed(work: Work) {
  const start = performance.now()
  work()
  return performance.now() - start
}

/** The shortest time of each in milliseconds. They take turns, so that whatever else the machine does meets both. */
export function fastestInTurns(rounds: number, works: { ours: Work; limit: Work }) {
  const fastest = { ours: Number.POSITIVE_INFINITY, limit: Number.POSITIVE_INFINITY }
  for (let round = 0; round < rounds; round++) {
    fastest.limit = Math.min(fastest.limit, timed(works.limit))
    fastest.ours = Math.min(fastest.ours, timed(works.ours))
  }
  return fastest
}
