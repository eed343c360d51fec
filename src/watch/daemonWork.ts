/** What a daemon is at just now. It does one thing of each name at a time. */
export class DaemonWork {
  readonly #running = new Set<string>()
  #waiting: (() => void)[] = []
  #stopped = false

  /** What runs goes on to its end, or to the next point where it looks here. */
  stop() {
    this.#stopped = true
  }

  get stopped() {
    return this.#stopped
  }

  isRunning(name: string) {
    return this.#running.has(name)
  }

  async run(name: string, work: () => Promise<void>) {
    this.#running.add(name)
    try {
      await work()
    } finally {
      this.#running.delete(name)
      if (this.#running.size === 0) for (const resolve of this.#waiting.splice(0)) resolve()
    }
  }

  whenIdle() {
    return new Promise<void>((resolve) => {
      if (this.#running.size === 0) resolve()
      else this.#waiting.push(resolve)
    })
  }
}
