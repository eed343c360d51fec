/*
 * Feeds readLines streams that are cut up or endless, and checks the lines it yields and that
 * leaving cancels the stream.
 */
import { expect, test } from 'vitest'
import { readLines } from './ndjson.ts'

test('lines are whole however the reply is cut up, and an unfinished one is left', async () => {
  const bytes = new TextEncoder().encode('{"title":"Für Élise"}\r\n\n  \n{"percent":50}\n{"per')
  const body = new ReadableStream<Uint8Array>({
    start(controller) {
      // One byte at a time splits "ü" and "É", which take two bytes each, so the decoder must keep
      // half a letter between chunks.
      for (const byte of bytes) controller.enqueue(Uint8Array.of(byte))
      controller.close()
    },
  })
  const lines: string[] = []
  for await (const line of readLines(body)) lines.push(line)
  expect(lines).toEqual(['{"title":"Für Élise"}', '{"percent":50}'])
})

test('a reader that leaves early lets the server stop', async () => {
  let stopped = false
  const body = new ReadableStream<Uint8Array>({
    pull: (controller) => controller.enqueue(new TextEncoder().encode('{}\n')),
    cancel: () => {
      stopped = true
    },
  })
  for await (const line of readLines(body)) if (line) break
  expect(stopped).toBe(true)
})
