import { serverContact, serverThere } from '../data/serverContact.ts'

/** An edit that takes the server down each time must not hold up all others for good. */
const MOST_TRIES = 3

/** What reached nobody is sent again once the server is there: each edit says how things are to be, not what to add. */
async function sendUntilHeard<Answer>(request: () => Promise<Answer>) {
  for (let tries = 1; ; tries++) {
    try {
      return await request()
    } catch (error) {
      if (serverContact() !== 'lost' || tries === MOST_TRIES) throw error
      await serverThere()
    }
  }
}

/**
 * Sends the user's edits one after another, in the order in which they were made: the server must end with the last
 * one, and a list of its recordings is only worth showing when no edit was under way meanwhile.
 */
export class EditQueue {
  #sent = 0
  #answered = 0
  #last: Promise<unknown> = Promise.resolve()
  readonly #waiting = new Set<() => void>()

  get sent() {
    return this.#sent
  }

  get areUnderWay() {
    return this.#answered < this.#sent
  }

  send<Answer>(request: () => Promise<Answer>): Promise<Answer> {
    this.#sent += 1
    const answer = this.#turn()
      .then(() => sendUntilHeard(request))
      .finally(() => {
        this.#answered += 1
      })
    this.#last = answer.catch(() => {})
    return answer
  }

  #turn() {
    return new Promise<void>((resolve) => {
      const begin = () => {
        this.#waiting.delete(begin)
        resolve()
      }
      this.#waiting.add(begin)
      void this.#last.then(begin)
    })
  }

  /** For a page that goes away: an edit that waits for the one before it would never be sent. */
  sendWaiting() {
    for (const begin of this.#waiting) begin()
  }

  /** Waits until none is under way, and answers how many were sent by then. */
  async settled() {
    let last: unknown
    while (last !== this.#last) {
      last = this.#last
      await last
    }
    return this.#sent
  }
}
