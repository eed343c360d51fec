/*
 * Checks how downloads that were cut off are found and carried on. The first test uses processes
 * of their own and a local mirror, so that one can die midway and two can compete for the rest.
 * The others put partial files into the models folder and watch which are picked up, when they are
 * tried again and what is logged on failure.
 */
import { mkdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { type Answer, startMirror } from '../../test/mirror.ts'
import { callInOwnProcess } from '../../test/ownProcess.ts'
import { logger } from '../diagnostics/logger.ts'
import { LOCAL_TITLE_MODEL_SPEC, modelFilePath } from './models.ts'
import { partialDownloadBytes, partialDownloadPath } from './partialDownload.ts'
import {
  interruptedModelDownloads,
  keepResumingModelDownloads,
  resumeInterruptedModelDownloads,
} from './resumeModelDownloads.ts'

const MIB = 1024 * 1024

test('what a killed process had begun is carried on, by one of two that start at once', async () => {
  // Each four bytes hold their own position as a number, so a rest joined on at the wrong place
  // would show in the comparison.
  const file = Buffer.from(Uint32Array.from({ length: (5 * MIB) / 4 }, (_, at) => at).buffer)
  // Promises 5 MiB but sends 4 and never ends the answer, so the download is still open when its
  // process dies.
  const sendMost: Answer = (response) => {
    response.writeHead(200, { 'content-length': file.length })
    response.write(file.subarray(0, 4 * MIB))
  }
  const mirror = await startMirror(file, sendMost)
  const script = new URL('../../test/interruptedDownload.ts', import.meta.url)
  const args = ['tiny', mirror.origin, file.length]
  const path = String(modelFilePath('tiny'))

  await expect(callInOwnProcess(script, 'dieDownloading', ...args)).rejects.toThrow()
  const left = partialDownloadBytes(path)
  expect(left).toBeGreaterThan(2 * MIB)
  const launches = [1, 2].map(() => callInOwnProcess(script, 'launch', ...args))
  expect(await Promise.all(launches)).toEqual([file.length, file.length])
  expect(readFileSync(path).equals(file)).toBe(true)
  // Two requests in all: the one that died, and a single one for the rest although two processes
  // started.
  expect(mirror.ranges()).toEqual(['all', `bytes=${left}-`])
})

test('only downloads that were begun and not finished are resumed, the title model last', async () => {
  const title = LOCAL_TITLE_MODEL_SPEC.id
  const write = (id: string, ending = '', text = '') => writeFileSync(`${modelFilePath(id)}${ending}`, text)
  mkdirSync(dirname(partialDownloadPath(String(modelFilePath(title)))), { recursive: true })
  write(title, '.download', 'half')
  // An empty partial file still counts as begun, because only a missing one gives null.
  write('small', '.download')
  // `base` has its finished file, so the partial one beside it doesn't make it interrupted.
  write('base')
  write('base', '.download', 'stale')
  const interrupted = interruptedModelDownloads(async () => {})
  expect(interrupted).toMatchObject([
    { modelId: 'small', partialBytes: 0 },
    { modelId: title, partialBytes: 4 },
  ])

  const warn = vi.spyOn(logger, 'warn')
  const resume = () => Promise.reject(new Error('no network'))
  // The ids come back at once, before the rejection is logged; hence the polling below.
  expect(resumeInterruptedModelDownloads([{ modelId: 'small', partialBytes: 0, resume }])).toEqual(['small'])
  await expect
    .poll(() => warn.mock.calls)
    .toEqual([['models.download_resume_failed', { modelId: 'small', error: 'no network' }]])
})

test('a download that the connection breaks off is taken up again while the app runs', async () => {
  const path = String(modelFilePath(LOCAL_TITLE_MODEL_SPEC.id))
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(partialDownloadPath(path), 'half')
  // The clock must be faked before the interval is set, or advancing it would not reach the second
  // try.
  vi.useFakeTimers()
  const download = vi.fn(() => Promise.reject(new Error('no network')))
  const stop = keepResumingModelDownloads(download)
  onTestFinished(() => {
    stop()
    vi.useRealTimers()
  })
  expect(download).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(5 * 60_000)
  expect(download).toHaveBeenCalledTimes(2)
})

test('a models folder that can’t be read ends neither the start nor the app', () => {
  const partial = partialDownloadPath(String(modelFilePath('small')))
  rmSync(partial, { force: true })
  // A link to itself makes `statSync` throw ELOOP, which `throwIfNoEntry: false` doesn't cover.
  symlinkSync(partial, partial)
  onTestFinished(() => rmSync(partial))
  const warn = vi.spyOn(logger, 'warn')
  // The first pass runs within the call, so the timer can be stopped straight away.
  keepResumingModelDownloads(async () => {})()
  expect(warn).toHaveBeenCalledWith('models.download_resume_failed', {
    error: expect.stringContaining('ELOOP'),
  })
})
