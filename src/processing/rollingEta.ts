/** Learns how long a kind of work takes for each second of audio, and reckons with it. */
export class RollingEta {
  #wallMs = 0
  #audioSeconds = 0

  observe(wallMs: number, audioSeconds: number) {
    if (wallMs <= 0 || audioSeconds <= 0) return
    this.#wallMs += wallMs
    this.#audioSeconds += audioSeconds
  }

  /** In seconds of work; null while there is nothing to go by. */
  rate() {
    return this.#audioSeconds === 0 ? null : this.#wallMs / 1000 / this.#audioSeconds
  }

  /** In whole seconds; null also when nothing is left. */
  estimate(remainingAudioSeconds: number) {
    const rate = this.rate()
    return rate === null || remainingAudioSeconds <= 0 ? null : Math.round(rate * remainingAudioSeconds)
  }
}
