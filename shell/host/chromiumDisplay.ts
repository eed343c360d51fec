import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline'
import type { Readable } from 'node:stream'

/** Whether someone sits before this machine and could see a window. */
export const hasDisplay = () => Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)

/** The environment of a program with a window. Without a display it gets one in memory, which ends with that program. */
export async function withDisplay(): Promise<NodeJS.ProcessEnv> {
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
  return { ...process.env, DISPLAY: `:${number}` }
}
