import { afterAll } from 'vitest'

// The app logs straight to the standard streams, which are always shown; of the console, only what failed tests print is.
const { log, error } = console
for (const [stream, print] of [
  [process.stdout, log],
  [process.stderr, error],
] as const) {
  const write = stream.write.bind(stream)
  stream.write = (text: string | Uint8Array) => {
    print(String(text).trimEnd())
    return true
  }
  // A line that the runner has yet to take when the file is through would fail the run.
  afterAll(() => {
    stream.write = write
  })
}
