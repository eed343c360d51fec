import { errorMessage } from './errorMessage.ts'
import { parseSyncOp, type SyncOp } from './syncOp.ts'

export interface ChunkReading {
  ops: SyncOp[]
  /** Why each unreadable line was left out. */
  refused: string[]
  /** The end of the text hasn't arrived yet. A last line that happens to be whole still gives its op. */
  trailingPartial: boolean
}

/** Reads a piece of a device's log, one op on each line, and goes on past lines that aren't ops. */
export function readChunk(text: string): ChunkReading {
  const ops: SyncOp[] = []
  const refused: string[] = []
  const trailingPartial = text !== '' && !text.endsWith('\n')
  const lines = text.split('\n')
  for (const [at, line] of lines.entries()) {
    const json = line.trim()
    if (!json) continue
    try {
      ops.push(parseSyncOp(JSON.parse(json)))
    } catch (error) {
      const cutOff = trailingPartial && at === lines.length - 1
      if (!cutOff) refused.push(errorMessage(error))
    }
  }
  return { ops, refused, trailingPartial }
}

/** Reads our own log, where one bad line puts everything after it in doubt. */
export function parseChunk(text: string) {
  const { ops, refused, trailingPartial } = readChunk(text)
  if (refused[0] !== undefined) throw new Error(refused[0])
  return { ops, trailingPartial }
}

export const serializeChunk = (ops: readonly SyncOp[]) => ops.map(lineOf).join('')

const lineOf = ({ id, deviceId, seq, timestamp, type, sourceId, payload }: SyncOp) =>
  `${JSON.stringify({ id, deviceId, seq, timestamp, type, sourceId, payload })}\n`
