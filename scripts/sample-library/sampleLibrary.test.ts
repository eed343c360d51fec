/*
 * Makes real libraries in a temporary folder and checks them from outside: sqlite3 counts the
 * rows, ffmpeg decodes the sounds, and the transcripts are read from the files' bytes. The small
 * library is made once and shared by the first two tests, which only read it. The last test makes
 * sure that a folder with something in it is refused and left as it was.
 */
import { execFileSync } from 'node:child_process'
import { copyFileSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { makeTempFolder, removeFolder } from '../../src/filesystem/tempFolder.ts'
import { ffmpegBin } from '../../src/runtime/binaries.ts'
import { makeSampleLibrary, type SampleRecording } from './sampleLibrary.ts'

const home = makeTempFolder('sample-library-')
afterAll(() => removeFolder(home))

/**
 * With -json, sqlite3 prints an array with one object per row, so a count comes back as [{ count:
 * 12 }].
 */
const ask = (database: string, sql: string): unknown =>
  JSON.parse(execFileSync('sqlite3', ['-readonly', '-json', database, sql], { encoding: 'utf8' }))

const countRows = (database: string) => ask(database, 'SELECT count(*) AS count FROM ZCLOUDRECORDING')

const secondsOf = (path: string) => {
  // Decoded to one channel of 16-bit samples at 8000 a second, so 160,000 bytes are 10 seconds.
  // Node's default maxBuffer of 1 MiB would end the call after about 65 seconds of sound.
  const pcm = execFileSync(
    ffmpegBin(),
    ['-v', 'error', '-i', path, '-f', 's16le', '-ac', '1', '-ar', '8000', '-'],
    { maxBuffer: 2 ** 26 },
  )
  return pcm.length / 2 / 8000
}

const SMALL = 12

describe('makeSampleLibrary', () => {
  const folder = join(home, 'small')
  let small: SampleRecording[]
  beforeAll(async () => {
    small = await makeSampleLibrary({ folder, count: SMALL, seed: 7 })
  })

  const checkStore = (folder: string, count: number, recordings: readonly SampleRecording[]) => {
    const database = join(folder, 'CloudRecordings.db')
    const withoutLog = join(home, `${count}-without-log.db`)
    // SQLite looks for the log beside the database under the database's own name, so this lone
    // copy shows just what is in the main file: 9 of the small library's 12 rows.
    copyFileSync(database, withoutLog)

    expect(countRows(database)).toEqual([{ count }])
    expect(countRows(withoutLog)).toEqual([
      { count: count - recordings.filter((one) => one.onlyInLog).length },
    ])
    const onDisk = recordings.flatMap(({ path }) => (path ? [basename(path)] : []))
    expect(
      readdirSync(folder)
        .filter((name) => /\.(m4a|qta)$/.test(name))
        .sort(),
    ).toEqual(onDisk.sort())
    // Evicted and trashed recordings have a row but no file, so 12 rows go with 10 files.
    expect(new Set(onDisk).size).toBeLessThan(count)
  }

  it('makes a store of any size whose newest rows are in the log alone', async () => {
    checkStore(folder, SMALL, small)
    const large = join(home, 'large')
    checkStore(large, 5000, await makeSampleLibrary({ folder: large, count: 5000 }))
  })

  it('makes sounds as long as their rows say, with the spoken words inside where promised', () => {
    for (const { path, durationSeconds, hasTranscript, spokenText } of small) {
      if (!path) continue
      expect(Math.abs(secondsOf(path) - durationSeconds)).toBeLessThan(0.1)
      const file = readFileSync(path)
      // The box type stands right before the JSON's opening brace. Without a transcript indexOf
      // gives -1.
      const marker = file.indexOf('tsrp{')
      expect(marker > 0).toBe(hasTranscript)
      if (!hasTranscript) continue
      // The transcript is the last thing in the file, so the JSON runs from behind the four
      // letters to the end.
      const { attributedString } = JSON.parse(file.toString('utf8', marker + 4))
      // In line, attributedString is itself the array and has no runs; with a table, the array is
      // in runs.
      const runs: unknown[] = attributedString.runs ?? attributedString
      // Dropping the times or table indexes leaves the texts, which carry their own spaces.
      expect(runs.filter((run) => typeof run === 'string').join('')).toBe(spokenText)
    }
  })

  it('leaves a folder alone that holds something, such as a real store', async () => {
    const folder = join(home, 'taken')
    mkdirSync(folder)
    writeFileSync(join(folder, 'CloudRecordings.db'), 'mine')
    await expect(makeSampleLibrary({ folder })).rejects.toThrow('is not empty')
    expect(readdirSync(folder)).toEqual(['CloudRecordings.db'])
  })
})
