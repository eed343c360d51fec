import { spawn } from 'node:child_process'
import { connect } from 'node:net'
import { createInterface } from 'node:readline'
import type { Readable } from 'node:stream'

/** Whether someone sits before this machine and could see a window. */
export const hasDisplay = () =>
  // Also where a test has the app act as on another system.
  process.platform === 'darwin' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)

/** How a program that needs no key says hello to a display: the order of its bytes, and version 11 of the protocol. */
const HELLO = Uint8Array.of(0x6c, 0, 11, 0, 0, 0, 0, 0, 0, 0, 0, 0)

/**
 * A display in memory goes when the last program leaves it, so one that nobody ever came to would stay for good. This
 * process comes first, and leaves however it ends.
 */
function visitDisplay(number: string) {
  const visit = connect(`/tmp/.X11-unix/X${number}`)
  visit
    .on('error', () => {})
    .resume()
    .unref()
  visit.write(HELLO)
}

/** The environment of a program with a window. Without a display it gets one in memory, for as long as this process runs. */
export async function openDisplay(): Promise<NodeJS.ProcessEnv> {
  if (hasDisplay()) return process.env
  // A first look at the display is no program's end yet, hence the seconds before it goes.
  const args = ['-displayfd', '3', '-terminate', '5', '-nolisten', 'tcp', '-screen', '0', '1440x900x24']
  const server = spawn('Xvfb', args, { stdio: ['ignore', 'ignore', 'ignore', 'pipe'], detached: true })
  const answer = server.stdio[3] as Readable
  const number = await new Promise<string>((resolve, reject) => {
    // The whole line: closed before its end, the pipe would end the server.
    createInterface(answer).once('line', resolve)
    server.once('error', reject).once('exit', (code) => reject(new Error(`Xvfb ended with ${code}`)))
  })
  answer.destroy()
  server.unref()
  visitDisplay(number)
  return { ...process.env, DISPLAY: `:${number}` }
}
