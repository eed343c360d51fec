/** The lines of a reply that is one JSON object on each, as they arrive. What follows the last line break isn't read. */
export async function* readLines(body: ReadableStream<Uint8Array>) {
  const reader = body.getReader()
  const decoder = new TextDecoder()
  let rest = ''
  try {
    for (let chunk = await reader.read(); !chunk.done; chunk = await reader.read()) {
      const lines = (rest + decoder.decode(chunk.value, { stream: true })).split('\n')
      rest = lines.pop() ?? ''
      yield* lines.map((line) => line.trim()).filter(Boolean)
    }
  } finally {
    // The caller may leave before the end; the server then stops sending.
    await reader.cancel()
  }
}
