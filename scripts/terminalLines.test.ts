/*
 * Gives `isForTerminal` entries as the logger makes them, and one plain line: `debug` and `info`
 * stay out of the terminal, the others are shown.
 */
import { expect, test } from 'vitest'
import { logEntry } from '../src/diagnostics/logger.ts'
import { isForTerminal } from './terminalLines.ts'

const logged = (level: Parameters<typeof logEntry>[0]) => JSON.stringify(logEntry(level, 'app.started'))

test.each([
  [logged('debug'), false],
  [logged('info'), false],
  [logged('warn'), true],
  [logged('error'), true],
  ['PelluCrane API listening on http://127.0.0.1:8787', true],
])('%s is for the terminal: %s', (line, isShown) => {
  expect(isForTerminal(line)).toBe(isShown)
})
