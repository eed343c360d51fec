/*
 * Checks that waiting for Notes ends with the caller's patience, and that the script ends with it.
 */
import { readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { useNotes } from '../../test/notesApp.ts'
import { withIndex } from '../database/withIndex.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { writeSettings } from '../settings/settings.ts'
import { readNotesFirst } from './readNotesFirst.ts'

test('a Notes that does not answer holds nobody up, and is not asked any longer', async () => {
  onTestFinished(() => rmSync(WORKBENCH_HOME, { recursive: true, force: true }))
  const { replace, state } = useNotes()
  writeSettings({ appleNotesSyncEnabled: true })
  // With exec the sleep keeps the shell's process id, so the file names the very process that must
  // end.
  replace('osascript', `echo $$ > '${state}/pid'; exec sleep 60`)
  await readNotesFirst(withIndex, 1000)
  const pid = Number(readFileSync(join(state, 'pid'), 'utf8'))
  // Signal 0 only asks whether the process exists; it may end shortly after the call returns.
  await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow('ESRCH'))
})
