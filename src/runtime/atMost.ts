/**
 * Lets that many works run at a time. Of those that wait, the last to come is next: whoever came before it may have left
 * by now, as a player does that goes on to another take.
 */
export function atMost(count: number) {
  const waiting: (() => void)[] = []
  let running = 0
  return async <T>(work: () => Promise<T>) => {
    if (running < count) running++
    else await new Promise<void>((start) => waiting.push(start))
    try {
      return await work()
    } finally {
      // Its place goes to the next, so that no newcomer takes it too.
      const start = waiting.pop()
      if (start) start()
      else running--
    }
  }
}
