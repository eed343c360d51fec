import { appendFileSync } from 'node:fs'
import { Socket } from 'node:net'

/** Writes down where this process connects to, whatever for: a line for each, with its host and port. */
export function noteConnections(path: string) {
  const { connect } = Socket.prototype
  Socket.prototype.connect = function (this: Socket, ...given: unknown[]) {
    const [to] = given.flat() as [{ host?: string; port?: number }]
    if (to.port) appendFileSync(path, `${to.host}:${to.port}\n`)
    return Reflect.apply(connect, this, given)
  }
}
