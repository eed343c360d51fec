/**
 * Learns how long a kind of work takes, and reckons with it. Each take costs something however short it is: by its sound
 * alone, what was learnt from short takes would make long ones seem twice the work they are.
 */
export class RollingEta {
  #seen = 0
  #takes = 0
  #wallMs = 0
  #amount = 0
  #amountSquared = 0
  #wallTimesAmount = 0

  /** `amount` is how much there was to do in a take, in whatever unit. */
  observe(wallMs: number, amount: number) {
    if (wallMs <= 0 || amount <= 0) return
    // The first take also waited until the models were loaded: by that alone, all others would seem to take far longer.
    if (++this.#seen === 2) this.#forget()
    this.#takes++
    this.#wallMs += wallMs
    this.#amount += amount
    this.#amountSquared += amount * amount
    this.#wallTimesAmount += wallMs * amount
  }

  #forget() {
    this.#takes = 0
    this.#wallMs = 0
    this.#amount = 0
    this.#amountSquared = 0
    this.#wallTimesAmount = 0
  }

  /** For takes with so much to do each, in whole seconds; null without takes, or anything to go by. */
  estimate(amounts: readonly number[]) {
    if (!this.#takes || !amounts.length) return null
    const perUnit = this.#msPerUnit()
    const perTake = (this.#wallMs - perUnit * this.#amount) / this.#takes
    const left = amounts.reduce((sum, amount) => sum + amount, 0)
    return Math.round((perTake * amounts.length + perUnit * left) / 1000)
  }

  /** The line that fits best, as long as neither the take nor its sound would save time. */
  #msPerUnit() {
    const average = this.#wallMs / this.#amount
    const spread = this.#takes * this.#amountSquared - this.#amount ** 2
    if (spread <= 0) return average
    const slope = (this.#takes * this.#wallTimesAmount - this.#amount * this.#wallMs) / spread
    return Math.min(average, Math.max(0, slope))
  }
}
