import { spawn } from 'node:child_process'
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

/** Something its reader can mend: shown as it stands, without a stack. */
export class SetupProblem extends Error {}

const LINES_SHOWN = 12

/** Runs a command to its end. Its output is shown only when it fails, in front of `advice`. */
export function run(command, args, { advice, cwd, env }) {
  return new Promise((resolve, reject) => {
    const child = spawn(command, args, {
      cwd,
      env: { ...process.env, ...env },
      stdio: ['ignore', 'pipe', 'pipe'],
    })
    // Left running after a Ctrl-C, it would go on changing what the next set-up works on.
    const stop = () => child.kill()
    process.once('exit', stop)
    const output = []
    child.stdout.on('data', (chunk) => output.push(chunk))
    child.stderr.on('data', (chunk) => output.push(chunk))
    const fail = (said) => reject(new SetupProblem(`${said}\n${advice}`))
    child.on('error', (error) => fail(`${command} did not start: ${error.message}`))
    child.on('close', (code) => {
      process.off('exit', stop)
      if (code === 0) return resolve()
      fail(Buffer.concat(output).toString('utf8').trimEnd().split('\n').slice(-LINES_SHOWN).join('\n'))
    })
  })
}

/** Where a command lies on PATH, or undefined. */
export const findCommand = (name) =>
  (process.env.PATH ?? '')
    .split(delimiter)
    .filter(Boolean)
    .map((folder) => join(folder, name))
    .find((path) => {
      try {
        accessSync(path, constants.X_OK)
        return true
      } catch {
        return false
      }
    })
