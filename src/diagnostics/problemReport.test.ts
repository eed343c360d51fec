/*
 * Builds support letters from a log file or from none, and reads them back out of the mailto link
 * as a mail program would. The log goes through readLogTail into problemReportMailto, so both are
 * tested together.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { problemReportMailto, readLogTail } from './problemReport.ts'

const input = { appName: 'Pellucrane', appVersion: '1.2.3', macosVersion: '26.1' }

const letter = (link: string) => {
  // Mail programs read a plus sign as one.
  expect(link).toMatch(/^mailto:[^?]+\?subject=[^+&\s]+&body=[^+&\s]+$/)
  // searchParams turns a plus into a space too, so only the check on the raw link can notice one.
  return Object.fromEntries(new URL(link).searchParams)
}

test('a letter to support holds the end of the log', () =>
  withTempFolder('pellucrane-test-', (folder) => {
    const path = join(folder, 'app.log')
    const lines = Array.from({ length: 250 }, (_, at) => `line ${at} & more`)
    // The cut goes through the bell, of which half alone can't be sent.
    lines[249] = `${'x'.repeat(399)}🔔`
    // The blank lines in between must not count towards the 200: of the 250 real lines, numbers 50
    // to 249 remain.
    writeFileSync(path, lines.join('\n \n'))
    const { subject, body } = letter(problemReportMailto({ ...input, logLines: readLogTail(path) }))
    expect(subject).toBe('Pellucrane 1.2.3: a problem')
    expect(body?.split('\n')).toEqual([
      'What happened, and what did you expect?',
      ...['', '', '', '---', 'Pellucrane 1.2.3', 'macOS 26.1', ''],
      "The last 200 lines of the app's log:",
      ...lines.slice(50, 249),
      `${'x'.repeat(399)}…`,
    ])
  }))

test('without a log it says so', () => {
  for (const path of [null, '/nowhere/app.log']) {
    const link = problemReportMailto({ ...input, macosVersion: null, logLines: readLogTail(path) })
    expect(letter(link).body).toMatch(/\nmacOS unknown\n\nNo app log was found\.$/)
  }
})
