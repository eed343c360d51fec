/** Answers a function whose works wait for each other: each begins once the one before it has ended, however it went. */
export function takeTurns() {
  let last: Promise<unknown> = Promise.resolve()
  return <Result>(work: () => Promise<Result>) => {
    const turn = last.then(work)
    last = turn.catch(() => {})
    return turn
  }
}
