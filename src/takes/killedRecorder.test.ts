import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { bundleScript } from '../../test/bundleScript.ts'
import { copyAsIs, song } from '../../test/recordUntilKilled.ts'
import { openTestIndex } from '../../test/testIndex.ts'
import { WAV_HEADER_BYTES } from '../audio/floatWav.ts'
import { getTake, listTakes } from '../database/takes.ts'
import { getTitleSuggestion } from '../database/titleSuggestions.ts'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { joinFamilies } from './families.ts'
import { sourceIdFromTakeFile } from './fileNames.ts'
import { TakeRecorder } from './recorder.ts'

/** More of them meet rarer moments. */
const KILLS = Number(process.env.PELLUCRANE_KILLS ?? 8)

test(
  'whenever the app is killed, its next start saves, numbers and names all that had arrived and harms nothing else',
  () =>
    withTempFolder('pellucrane-killed-', async (home) => {
      const script = await bundleScript(new URL('../../test/recordUntilKilled.ts', import.meta.url), home)
      const folder = join(home, 'takes')
      const others = ['rec-0a.m4a', 'rec-0b.wav', 'note-0c.meta.json', 'take-0d.m4a', '.take-0e.txt']
      mkdirSync(folder)
      for (const name of others) writeFileSync(join(folder, name), name)
      const index = openTestIndex()
      const acknowledged = new Map<string, number>()

      for (let kill = 1; kill <= KILLS; kill++) {
        const { code, stderr } = await script('recordUntilKilled', folder, kill)
        expect(code, stderr).toBeNull()
        for (const [, sourceId = '', written] of stderr.matchAll(/(\S+) (\d+)\n/g)) {
          acknowledged.set(sourceId, Number(written))
        }
        // Now and then the next start is killed as well.
        if (kill % 3 === 1 && kill < KILLS) continue

        await new TakeRecorder(folder, copyAsIs).recover()
        await joinFamilies(index, folder, async () => 'Song')
        const names = readdirSync(folder)
        expect(names.filter((name) => name.startsWith('.'))).toEqual(['.take-0e.txt'])
        for (const name of others) expect(readFileSync(join(folder, name), 'utf8')).toBe(name)

        // A machine too busy to look into an encoded take keeps the recorded one.
        const saved = names.filter((name) => /^take-.{36}\.(m4a|wav)$/.test(name))
        for (const name of saved) {
          const sourceId = String(sourceIdFromTakeFile(name))
          const file = readFileSync(join(folder, name))
          const end = WAV_HEADER_BYTES + file.readUInt32LE(40)
          const samples = file.subarray(WAV_HEADER_BYTES, end)
          expect(samples.length).toBeGreaterThanOrEqual(acknowledged.get(sourceId) ?? 0)
          expect(samples.equals(song(0, samples.length))).toBe(true)
          const number = getTake(index, sourceId)?.takeNumber
          expect(getTitleSuggestion(index, sourceId)?.suggestedTitle).toBe(`Song — Take ${number}`)
        }
        const arrived = [...acknowledged].filter(([, written]) => written > 0)
        expect(saved.map((name) => sourceIdFromTakeFile(name))).toEqual(
          expect.arrayContaining(arrived.map(([sourceId]) => sourceId)),
        )
        const numbers = Array.from(listTakes(index).values(), ({ takeNumber }) => takeNumber)
        expect(numbers.sort((a, b) => a - b)).toEqual(saved.map((_, at) => at + 2))
      }
      expect(acknowledged.size).toBeGreaterThan(KILLS / 2)
    }),
  120_000 + KILLS * 1000,
)
