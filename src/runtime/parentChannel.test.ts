/*
 * Checks that `openParentChannel` uses `process.parentPort` when there is one, and hands listeners
 * the bare `data` of an event.
 */
import { EventEmitter } from 'node:events'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openParentChannel } from './parentChannel.ts'

test("in the desktop shell's helper processes messages go through its port", () => {
  const postMessage = vi.fn()
  const port = Object.assign(new EventEmitter(), { postMessage })
  // Must be in place before the channel is opened, since the port is looked up only then.
  Object.assign(process, { parentPort: port })
  onTestFinished(() => void Reflect.deleteProperty(process, 'parentPort'))
  const heard = vi.fn()
  const { send, listen } = openParentChannel()
  listen(heard)
  port.emit('message', { data: { type: 'run' }, ports: [] })
  send({ type: 'done' })
  expect(heard).toHaveBeenCalledWith({ type: 'run' })
  expect(postMessage).toHaveBeenCalledWith({ type: 'done' })
})
