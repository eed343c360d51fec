/*
 * Tests the path from an audio file to a verdict, first with the real classifier on a generated
 * sample library, then with small shell scripts in its place. The scripts make the frames, exit
 * codes and timing predictable, while ffmpeg still cuts real windows. Those tests share one silent
 * recording, one tool path that is rewritten as needed, and a temp folder that must be empty after
 * each.
 */
import { execFileSync } from 'node:child_process'
import { chmodSync, existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { makeSampleLibrary, type SampleRecording } from '../../scripts/sample-library/sampleLibrary.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { ffmpegBin } from '../runtime/binaries.ts'
import { deriveCategoryTags } from '../shared/tags.ts'
import { classifyAudioFile, runSoundClassify, windowStarts } from './runSoundClassify.ts'

const home = makeTempFolder('classify-')
afterAll(() => removeFolder(home))

const WHAT_IT_SHOULD_BE = {
  spoken: 'Spoken, tagged spoken',
  hummed: 'Sung, tagged sung',
  plucked: 'Guitar, tagged guitar',
  silent: 'Unknown, tagged nothing',
  noise: 'Unknown, tagged nothing',
}

it('tells the recordings of a library apart', async () => {
  const recordings = await makeSampleLibrary({ folder: join(home, 'library') })
  const right: Record<string, number> = {}
  const wrong: string[] = []
  const listen = async ({ kind, path, durationSeconds }: SampleRecording) => {
    if (!path) return
    const { contentStyle, evidence } = await classifyAudioFile({ audioPath: path, durationSeconds })
    const heard = `${contentStyle}, tagged ${deriveCategoryTags(evidence).join(' and ') || 'nothing'}`
    // Recordings are heard side by side, so results are counted by kind and do not depend on which
    // ends first.
    if (heard === WHAT_IT_SHOULD_BE[kind]) right[kind] = (right[kind] ?? 0) + 1
    else wrong.push(`${kind}: ${heard}`)
  }
  await Promise.all(recordings.map(listen))
  expect({ right, wrong }).toEqual({
    right: { spoken: 3, hummed: 2, plucked: 3, silent: 1, noise: 1 },
    wrong: [],
  })
})

// A start is held back so that 12 seconds still fit: for 60 s the third place would be 51, but the
// last start is 48.
it.each([
  [10, [0]],
  [13, [1]],
  [30, [4.5]],
  [60, [9, 30, 48]],
  [100, [15, 50, 85]],
])('listens to %s s from %j', (duration, starts) => {
  expect(windowStarts(duration)).toEqual(starts)
})

describe('with a classifier of a few lines', () => {
  const temp = join(home, 'temp')
  const audioPath = join(home, 'silence.wav')
  const tool = join(home, 'tool')

  beforeAll(() => {
    // The silent source has no end of its own, so the length must be given.
    const silence = ['-f', 'lavfi', '-i', 'anullsrc=r=16000:cl=mono', '-t', '60']
    execFileSync(ffmpegBin(), ['-v', 'error', ...silence, audioPath])
  })
  beforeEach(() => {
    mkdirSync(temp, { recursive: true })
    vi.stubEnv('TMPDIR', temp)
    vi.stubEnv('SOUNDCLASSIFY_PATH', tool)
  })
  afterEach(() => {
    vi.unstubAllEnvs()
    // Holds after failures and aborts too: the folder of cut windows must go however the work
    // ended.
    expect(readdirSync(temp)).toEqual([])
  })

  const writeTool = (script: string) => {
    writeFileSync(tool, `#!/bin/sh\n${script}\n`)
    // A newly written file is not executable, and the tool is started directly.
    chmodSync(tool, 0o755)
  }

  it('gathers what it hears in every window', async () => {
    // The first pattern matches only if the label limits are passed as well. Sixty seconds make
    // three windows, and the middle one answers with two frames, so there are 4 frames: singing is
    // present in 3 of them, and the mean is (0.5 + 1 + 0 + 0.5) / 4 = 0.5.
    writeTool(
      `case "$*" in
        *w1.wav\\ --floor\\ 0.05\\ --top\\ 12) echo '[{"time":0,"labels":{"singing":1}},{"time":1,"labels":{}}]' ;;
        *) echo '[{"time":0,"labels":{"singing":0.5}}]' ;;
      esac`,
    )
    const heard = await classifyAudioFile({ audioPath, durationSeconds: 60 })
    const { contentStyle, evidence, analyzerVersion } = heard
    expect([contentStyle, analyzerVersion]).toEqual(['Sung', 'soundanalysis-v5'])
    expect(evidence).toMatchObject({
      windowCount: 4,
      fractions: { singing: 0.75 },
      meanPeaks: { singing: 0.5 },
    })
  })

  // Error output is preferred to normal output, which is told only when the former is blank.
  it.each([
    ['echo half; echo " no model " >&2; exit 3', 'soundclassify failed (3): no model'],
    ['echo " only this "; exit 4', 'soundclassify failed (4): only this'],
    ['echo "{}"', 'soundclassify returned non-array JSON'],
    ['echo oops', 'is not valid JSON'],
  ])('tells the failure of `%s`', async (script, message) => {
    writeTool(script)
    await expect(runSoundClassify(audioPath)).rejects.toThrow(message)
  })

  it('says where it looked for a missing tool', async () => {
    vi.stubEnv('SOUNDCLASSIFY_PATH', join(home, 'nowhere'))
    await expect(classifyAudioFile({ audioPath, durationSeconds: 10 })).rejects.toThrow(
      `soundclassify binary not found at ${join(home, 'nowhere')}.`,
    )
  })

  it('stops the tool at once when it is no longer wanted', async () => {
    const control = new AbortController()
    const started = join(home, 'started')
    // With exec the sleep takes the shell's place, so killing the tool leaves no child behind.
    writeTool(`touch '${started}'; exec sleep 600`)
    const heard = classifyAudioFile({ audioPath, durationSeconds: 10, signal: control.signal })
    // Attached before the abort, so that the rejection is never without a handler.
    const refused = expect(heard).rejects.toThrow('enough')
    // Aborting sooner could be caught by the check before the tool starts, and killing it would go
    // untested.
    await expect.poll(() => existsSync(started)).toBe(true)
    control.abort(new Error('enough'))
    await refused
  })
})
