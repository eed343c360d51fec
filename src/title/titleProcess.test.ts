/*
 * Runs the title worker as a real child process, to see what callers get when the model is
 * missing, the process is killed, a question is cancelled or Node has moved. Model files are small
 * ones written by the tests. The last test goes round the backend and talks to the worker
 * directly.
 */
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, rmSync } from 'node:fs'
import { dirname } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { writeTitleModel } from '../../test/models/titleModel.ts'
import { forkHelper, type HelperProcess } from '../runtime/forkHelper.ts'
import { runChild } from '../runtime/runChild.ts'
import { localTitleModelStatus } from './titleModelFile.ts'
import { buildLocalTitleRequest } from './titleRequests.ts'
import { createUtilityTitleBackend } from './utilityTitleBackend.ts'

/**
 * The built worker is what runs, so `dist` has to be up to date before these tests.
 */
const worker = new URL('../../dist/src/title/titleWorker.js', import.meta.url)
const request = buildLocalTitleRequest({ transcript: 'down by the river' })

test('the model answers from a process of its own; when that is killed, from another; told to end, it goes', async () => {
  const started: HelperProcess[] = []
  const onCrash = vi.fn()
  const { title, unload } = createUtilityTitleBackend({
    fork: () => {
      const child = forkHelper(worker)
      started.push(child)
      return child
    },
    onCrash,
  })
  // Registered before the first check, so that a failing one leaves no process behind.
  onTestFinished(unload)

  // A missing model fails the question but not the process: the same one answers once the file is
  // there.
  await expect(title(request)).rejects.toMatchObject({ reason: 'model-missing' })
  const { path } = localTitleModelStatus()
  mkdirSync(dirname(path), { recursive: true })
  writeTitleModel(path, ['River in May', 'Lyric'])
  expect(await title(request)).toMatchObject({ title: 'River in May', category: 'Lyric' })

  const held = title(request)
  started[0]?.kill()
  // The question under way is lost with its process and isn't asked again; the next one starts
  // another.
  await expect(held).rejects.toThrow('The title process stopped (code 137); this take will be titled later.')
  expect(onCrash).toHaveBeenCalledWith(137, 1)

  const control = new AbortController()
  // Both are asked before the abort, which may end only the question it belongs to.
  const [stopped, answered] = [title(request, control.signal), title(request)]
  control.abort()
  await expect(stopped).rejects.toMatchObject({ name: 'AbortError' })
  expect(await answered).toMatchObject({ title: 'River in May' })

  const exit = vi.fn()
  started[1]?.on('exit', exit)
  await unload()
  // `unload` resolves after the process has gone, and code 0 shows that it ended by itself.
  expect(exit).toHaveBeenCalledWith(0)
  expect(started).toHaveLength(2)
})

test.each([
  ['starts in the new one', dirname(process.execPath), 'model-missing'],
  ['has stopped where there is no other', '/nowhere', 'worker-failed'],
])('with its Node gone after an update, the process %s', async (_what, PATH, reason) => {
  // Without a model file, "model-missing" can only come from a worker that did start.
  rmSync(localTitleModelStatus().path, { force: true })
  const execPath = process.execPath
  // This path doesn't exist, so Node can be found only through `PATH`.
  process.execPath = '/nowhere/node'
  vi.stubEnv('PATH', PATH)
  onTestFinished(() => {
    process.execPath = execPath
    vi.unstubAllEnvs()
  })
  const { title, unload } = createUtilityTitleBackend({ fork: () => forkHelper(worker) })
  onTestFinished(unload)
  await expect(title(request)).rejects.toMatchObject({ reason })
})

test('it runs for the app alone, and no longer than that', async () => {
  // Started as a plain program, it has no channel to a parent and gives up with code 1.
  const alone = await runChild(process.execPath, [worker.pathname])
  expect(alone).toMatchObject({ code: 1, stderr: expect.stringContaining('child process of the app') })

  const child = fork(worker)
  child.send({ type: 'title', id: 1, request })
  // The first message shows that the worker is up before its channel is cut.
  await once(child, 'message')
  child.disconnect()
  // At once, also when it is in the middle of a title.
  expect(await once(child, 'exit')).toEqual([null, 'SIGKILL'])
})
