/** Ends a request wherever it's thrown; the answer has this status and the text as its `error`. */
export class Refusal extends Error {
  readonly status: number

  constructor(status: number, message: string) {
    super(message)
    this.name = 'Refusal'
    this.status = status
  }
}
