/*
 * Tests the backend that has titles made in a process of its own, with an event emitter in place
 * of that process. The emitter notes the orders it gets and says nothing until a test makes it
 * answer, fail or exit, so a test decides the order of events. Requests are numbered from 1 for
 * each backend, and the count goes on when a new process takes over. Waiting times are tested on a
 * stopped clock that is moved by hand.
 */
import { EventEmitter, getEventListeners } from 'node:events'
import { expect, test, vi } from 'vitest'
import { stopClock } from '../../test/stoppedClock.ts'
import { buildLocalLyricTitleRequest } from './titleRequests.ts'
import type { TitleWorkerOrder } from './titleWorkerProtocol.ts'
import { createUtilityTitleBackend } from './utilityTitleBackend.ts'

class MadeUpProcess extends EventEmitter {
  readonly orders: string[] = []
  postMessage(order: TitleWorkerOrder) {
    // Notes "title 1" or "abort 2", but plain "unload", which carries no id.
    this.orders.push('id' in order ? `${order.type} ${order.id}` : order.type)
  }
  kill() {
    // The exit is reported before kill() returns, so a test need not wait for it.
    this.emit('exit', 137)
  }
  answer(id: number, title: string) {
    // The type is "title" even when the request was an "ask": replies find their request by id
    // alone.
    this.emit('message', { type: 'title', id, result: { title } })
  }
  fail(id: number, error: object) {
    this.emit('message', { type: 'error', id, error })
  }
}

const request = buildLocalLyricTitleRequest('down by the river')

/**
 * Each call gives a backend with its own numbering and its own count of crashes, so tests do not
 * affect one another.
 */
function madeUpBackend() {
  const started: MadeUpProcess[] = []
  const onCrash = vi.fn()
  const fork = vi.fn(() => {
    const child = new MadeUpProcess()
    started.push(child)
    return child
  })
  const backend = createUtilityTitleBackend({ fork, onCrash })
  const last = () => started.at(-1) as MadeUpProcess
  return { ...backend, fork, onCrash, started, last }
}

test('one process answers until it is told to end; what is asked meanwhile goes to the next one together', async () => {
  const { title, ask, unload, started, onCrash } = madeUpBackend()
  // With no process running, unload settles at once and starts none.
  await unload()
  const [first, second] = [title(request), ask(request)]
  const [old] = started
  // Answered in reverse order, so a backend that handed replies out by turn would mix up the two.
  old?.answer(2, 'second')
  old?.answer(1, 'first')
  expect([await first, await second]).toEqual([{ title: 'first' }, { title: 'second' }])

  const gone = unload()
  // A second unload joins the first and sends no further order.
  expect(unload()).toBe(gone)
  const later = [title(request), title(request)]
  await Promise.resolve()
  // "unloaded" is not the end of the process. The waiting requests get a new one only after its
  // exit, so two models are never in memory together.
  old?.emit('message', { type: 'unloaded' })
  expect(started).toHaveLength(1)
  old?.emit('exit', 0)
  await gone
  // The waiting requests go out some promise turns after the exit, hence the poll.
  await expect.poll(() => started[1]?.orders).toEqual(['title 3', 'title 4'])
  started[1]?.answer(3, 'third')
  started[1]?.answer(4, 'fourth')
  expect(await Promise.all(later)).toEqual([{ title: 'third' }, { title: 'fourth' }])
  expect([old?.orders, started.length]).toEqual([['title 1', 'ask 2', 'unload'], 2])
  expect(onCrash).not.toHaveBeenCalled()
})

test('a process that never answers is ended, so that the next take has its turn', async () => {
  stopClock()
  const { title, fork } = madeUpBackend()
  // The expectation is attached before the clock moves, so the rejection finds a handler waiting.
  const held = expect(title(request)).rejects.toMatchObject({ reason: 'worker-failed' })
  // Ten minutes, by which time the backend must have given up on the process.
  vi.advanceTimersByTime(600_000)
  await held
  title(request)
  expect(fork).toHaveBeenCalledTimes(2)
})

test('nights that are slept through while a title is being thought of end no process', async () => {
  stopClock()
  const { title, last, onCrash } = madeUpBackend()
  const thought = title(request)
  // What was waited for when the Mac fell asleep is over when it wakes.
  for (let night = 0; night < 9; night++) vi.advanceTimersToNextTimer()
  last().answer(1, 'River')
  expect(await thought).toEqual({ title: 'River' })
  // Once the answer is in, no timer is left running.
  expect([onCrash.mock.calls, vi.getTimerCount()]).toEqual([[], 0])
})

test('a process that does not end is killed, which is no crash, and its requests are told', async () => {
  stopClock()
  const { title, unload, onCrash, fork } = madeUpBackend()
  const held = expect(title(request)).rejects.toMatchObject({ reason: 'worker-failed' })
  const gone = unload()
  // Ten seconds are enough for the process to be killed. Its exit then settles both the unload and
  // the request that was still held.
  vi.advanceTimersByTime(10_000)
  await Promise.all([gone, held])
  expect(onCrash).not.toHaveBeenCalled()
  title(request)
  expect(fork).toHaveBeenCalledTimes(2)
})

/** What became of each process: it gave an answer, said an error, or stopped with the request in hand. */
test.each([
  [['stop'], true],
  [['stop', 'stop'], false],
  [['stop', 'error', 'stop'], false],
  [['stop', 'answer', 'stop'], true],
])('after %j another process may start: %s', async (events, mayStart) => {
  // Two stops with a request in hand and no answer between them turn titles off. An error does not
  // clear the count, so stop, error, stop comes to two. An answer does, so stop, answer, stop
  // comes to one.
  const { title, last, fork, onCrash } = madeUpBackend()
  for (const [before, event] of events.entries()) {
    const settled = title(request).catch((error: Error) => error.message)
    // Each round makes one request, so the request of round 0 has id 1.
    if (event === 'answer') last().answer(before + 1, 'River')
    else if (event === 'error') last().fail(before + 1, { name: 'Error', message: 'no' })
    else last().emit('exit', 6)
    const said = await settled
    if (event === 'stop') {
      expect(said).toBe('The title process stopped (code 6); this take will be titled later.')
      // The second argument is the number of requests that were in hand when the process stopped.
      expect(onCrash).toHaveBeenLastCalledWith(6, 1)
    }
  }
  const forked = fork.mock.calls.length
  const next = title(request).catch((error: unknown) => error)
  // Number(mayStart) is 1 or 0: either one more process is started or the request is refused
  // without one.
  expect(fork).toHaveBeenCalledTimes(forked + Number(mayStart))
  if (!mayStart) {
    expect(await next).toMatchObject({
      name: 'LocalTitleUnavailableError',
      message: 'The title process keeps stopping; titles are off until Pellucrane restarts.',
    })
  }
})

test('an abort is passed on, and only while there is something to stop', async () => {
  const { title, last, fork } = madeUpBackend()
  const control = new AbortController()
  const { signal } = control
  const answered = title(request, signal)
  last().answer(1, 'River')
  await answered
  // Signals may outlive a request, so the listener has to go once the answer is there.
  expect(getEventListeners(signal, 'abort')).toEqual([])

  const stopped = title(request, signal)
  control.abort()
  // The abort only sends an order. The request stays open until the process reports the error.
  expect(last().orders).toEqual(['title 1', 'title 2', 'abort 2'])
  last().fail(2, { name: 'AbortError', message: 'stopped' })
  await expect(stopped).rejects.toMatchObject({ name: 'AbortError', message: 'stopped' })

  last().emit('exit', 1)
  // An aborted signal is checked before a process is started, so the request fails with the
  // signal's own reason and fork is not called again.
  await expect(title(request, signal)).rejects.toBe(signal.reason)
  expect(fork).toHaveBeenCalledTimes(1)
})

test('what is missing in the process is missing here; anything else on the channel changes nothing', async () => {
  const { title, last } = madeUpBackend()
  const asked = title(request)
  // None of these passes as a worker message: two are no objects, and the third has an unknown
  // type although its id is in use.
  for (const message of [null, 'title', { type: 'hello', id: 1 }]) last().emit('message', message)
  last().answer(7, 'Not asked for')
  // The error's class is lost between processes. It is built again from the reason, which must be
  // one of the known ones.
  last().fail(1, { name: 'LocalTitleUnavailableError', message: 'gone', reason: 'model-missing' })
  await expect(asked).rejects.toMatchObject({
    name: 'LocalTitleUnavailableError',
    message: 'gone',
    reason: 'model-missing',
  })
})

test('a process that cannot start, or cannot be told, fails that request alone', async () => {
  const { title, fork, last, onCrash } = madeUpBackend()
  fork.mockImplementationOnce(() => {
    throw new Error('no more processes')
  })
  await expect(title(request)).rejects.toThrow('no more processes')
  // This request has id 1, so the one that found no process used up no number.
  const first = title(request)
  vi.spyOn(last(), 'postMessage').mockImplementationOnce(() => {
    throw new Error('not to be sent')
  })
  await expect(title(request)).rejects.toThrow('not to be sent')
  last().answer(1, 'River')
  expect(await first).toEqual({ title: 'River' })
  last().emit('exit', 1)
  // None in hand: the first was answered, and the one that could not be sent is not counted.
  expect(onCrash).toHaveBeenCalledWith(1, 0)
})
