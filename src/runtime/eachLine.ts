import { StringDecoder } from 'node:string_decoder'

/** Takes a child's output as it comes and passes on its lines. What follows the last line break isn't one. */
export function eachLine(take: (line: string) => void) {
  const decoder = new StringDecoder('utf8')
  let rest = ''
  return (chunk: Buffer) => {
    const lines = (rest + decoder.write(chunk)).split('\n')
    rest = lines.pop() ?? ''
    for (const line of lines) take(line)
  }
}
