/*
 * Runs whole commands through the `cli` helper and checks their exit code, output and errors. Each
 * test keeps its state in a temporary folder and hands its places to the command through
 * environment variables, so calls in one test share what earlier calls left there. The first test
 * goes from list to inspect to play and takes the recording's id from one step to the next. The
 * others cover an index restored after a crash and a sync pass over a folder written by hand.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { makeSampleLibrary } from '../../scripts/sample-library/sampleLibrary.ts'
import { cli as runCli } from '../../test/cli.ts'
import { makeCrashedIndex } from '../../test/crashedIndex.ts'
import { useStandIns } from '../../test/standIns.ts'
import { opsOf } from '../../test/syncOps.ts'
import { openWorkbenchIndex } from '../database/open.ts'
import { removeFolder, withTempFolder } from '../filesystem/tempFolder.ts'
import { serializeChunk } from '../shared/syncChunk.ts'

test('the command line lists, shows and plays the library', () =>
  withTempFolder('pellucrane-test-', async (folder) => {
    const store = join(folder, 'Recordings')
    const made = await makeSampleLibrary({ folder: store, count: 2 })
    const mac = useStandIns()
    const cli = (...args: string[]) =>
      runCli(args, { PELLUCRANE_SYNCED_STORE_DIR: store, PELLUCRANE_HOME: folder })

    // A limit of 0 is falsy after parsing, so the command falls back to its default of 20 and both
    // recordings appear below the source line: three lines in all.
    const list = (await cli('memos:list', '--limit', '0')).out.trimEnd().split('\n')
    expect(list[0]).toBe(`Source: Mac synced Voice Memos store (${store})`)
    expect(list).toHaveLength(3)
    expect(list[1]).toMatch(/^[0-9A-F-]{16} {2}2026-\S+ {2} {2,4}\d+s {2}.+ {2}audio=(found|MISSING)$/)

    const playable = made.find(({ path }) => path !== null)
    // Twelve characters are enough because the command matches an id by its beginning.
    const shown = await cli('memo:inspect', `--id=${playable?.id.slice(0, 12)}`)
    const memo = JSON.parse(shown.out)
    expect(memo).toMatchObject({ sourceId: playable?.id, resolvedBackupPath: playable?.path })
    expect((await cli('memo:inspect', '--id', 'nothing')).out).toBe(
      'No recording found matching id "nothing".\n',
    )

    const play = () => cli('memo:play', '--id', memo.sourceId)
    const out = `Playing: ${memo.title} (${memo.resolvedBackupPath})\n`
    expect(await play()).toEqual({ code: 0, out, err: '' })
    // The `Playing:` line is printed before the player starts, so the output is the same as in a
    // good run; the exit code and the error tell the difference.
    mac.refuse('afplay', 'no sound device')
    const refused = await play()
    expect(refused).toMatchObject({ code: 1, out })
    expect(refused.err).toContain('"detail":"afplay exited with code 1"')
    // With the sound gone the command says so and ends with 0, since it checks that the file
    // exists before it starts the player.
    removeFolder(memo.resolvedBackupPath)
    expect(await play()).toEqual({
      code: 0,
      out: `Could not resolve an audio file for "${memo.title}".\n`,
      err: '',
    })
  }))

test('a command that comes before the app leaves an index whole that was put back after a crash', () =>
  withTempFolder('pellucrane-test-', async (folder) => {
    const path = join(folder, 'index', 'index.sqlite')
    const { backup, putBack } = makeCrashedIndex(path)
    // The index must be put back before the command runs, because the command is then the first to
    // open it.
    putBack(backup)
    expect(await runCli(['title:refrain-scan'], { PELLUCRANE_HOME: folder })).toMatchObject({ code: 0 })
    const index = openWorkbenchIndex(path)
    expect(index.pragma('integrity_check', { simple: true })).toBe('ok')
    index.close()
  }))

test('a sync pass on the command line shows what each device told and what became of it', () =>
  withTempFolder('pellucrane-test-', async (folder) => {
    // `sync` reads this object anew at each call, so the change to it at the end of the test
    // reaches the last pass.
    const places = {
      PELLUCRANE_HOME: folder,
      PELLUCRANE_SYNC_CONTAINER_DEFAULT: join(folder, 'none'),
    }
    const sync = async (...args: string[]) => {
      const { code, out } = await runCli(['sync:ingest', ...args], places)
      const lines = out.split('\n')
      // Empty lines and lines that open with a brace are dropped, which leaves the text meant for
      // a reader.
      return { code, lines: lines.filter((line) => line && !line.startsWith('{')) }
    }
    // The first line names this device. Later passes must print the same line, which shows that
    // the device keeps its identity in the home folder between runs.
    const [device] = (await sync()).lines
    expect(await sync()).toEqual({
      code: 0,
      lines: [device, 'No sync container found. Pass --root <folder>, or set syncContainerPath.'],
    })

    const root = join(folder, 'shared')
    const log = join(root, 'devices', 'phone:1', 'ops')
    mkdirSync(log, { recursive: true })
    const ops = opsOf([
      ['08:00', 'recording.created', {}],
      ['09:00', 'title.set', { title: 'Harbour' }],
    ])
    // The chunk holds two good operations and then `{}`. The bad line is reported as malformed,
    // yet the two before it are still read and ingested.
    writeFileSync(join(log, '0000000000000001.ndjson'), `${serializeChunk(ops)}{}\n`)
    // An empty chunk counts among the device's two chunks but is listed as not yet downloaded.
    writeFileSync(join(log, '0000000000000003.ndjson'), '')
    // The slash at the end of the root is gone from the printed container, and the unknown option
    // is passed over.
    expect(await sync('--root', `${root}/`, '--nonsense')).toEqual({
      code: 0,
      lines: [
        device,
        `Container: ${root}`,
        'Protocol version: unknown',
        '  phone:1 — no info.json, 2 chunk(s), through seq 2 (downloading)',
        'Ops read: 2',
        'Chunks not yet downloaded: 1',
        '  devices/phone:1/ops/0000000000000003.ndjson',
        'Malformed: devices/phone:1/ops/0000000000000001.ndjson: SyncOp.id required',
        'Ingested 1 recording(s): 0 transcript(s), 1 title(s), 0 analysis row(s), 1 label row(s).',
      ],
    })

    // The default container exists from here on, yet an empty `--root` still ends with 1 and
    // prints nothing after the device line.
    places.PELLUCRANE_SYNC_CONTAINER_DEFAULT = root
    expect(await sync('--force', '--root', '')).toEqual({ code: 1, lines: [device] })
  }))
