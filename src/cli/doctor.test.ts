import { chmodSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { makeSampleLibrary } from '../../scripts/sample-library/sampleLibrary.ts'
import { useStandIns } from '../../test/standIns.ts'
import { removeFolder, withTempFolder } from '../filesystem/tempFolder.ts'
import { formatDoctorReport, runDoctor } from './doctor.ts'

test('a healthy Mac is told in eight lines', () =>
  withTempFolder('pellucrane-test-', async (folder) => {
    useStandIns()
    const store = join(folder, 'Recordings')
    const [evicted] = await makeSampleLibrary({ folder: store, count: 3 })
    // Three recordings are made and the sound of one is removed, hence 3 records but 2 local audio
    // files.
    removeFolder(evicted?.path ?? '')
    const lines = formatDoctorReport(await runDoctor(store)).split('\n')
    expect(lines[0]).toMatch(/^Pellucrane — doctor report \(\d{4}-.*Z\)$/)
    expect(lines.slice(1)).toEqual([
      '',
      'macOS version: 15.6.1',
      `Node.js version: ${process.version}`,
      `App home: ${process.env.PELLUCRANE_HOME}`,
      '',
      'Mac synced Voice Memos store: FOUND (3 records, 2 local audio files)',
      `  ${store}`,
      '',
      'Vocal separator (lab tool, not in the pipeline): binary missing, model not downloaded',
    ])
  }))

test('what is missing or unreadable is told, not thrown', () =>
  withTempFolder('pellucrane-test-', async (folder) => {
    // The empty folder holds no database, so the store counts as not found and the list of issues
    // closes the report.
    useStandIns().refuse('sw_vers', 'no')
    const report = formatDoctorReport(await runDoctor(folder))
    expect(report).toContain('macOS version: unknown')
    expect(report).toMatch(
      /not found\n[\s\S]*\n\nIssues found:\n {2}! Mac synced Voice Memos store not found\. .*it\.$/,
    )

    writeFileSync(join(folder, 'CloudRecordings.db'), 'no database')
    // The database file is there but can't be read, so the record count is a question mark. The
    // folder itself can still be listed, which gives a true 0 for audio files.
    chmodSync(join(folder, 'CloudRecordings.db'), 0)
    expect(formatDoctorReport(await runDoctor(folder))).toContain('FOUND (? records, 0 local audio files)')
  }))
