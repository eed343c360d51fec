import { existsSync, readFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { isRecord } from '../shared/isRecord.ts'
import { readChunk } from '../shared/syncChunk.ts'
import type { SyncOp } from '../shared/syncOp.ts'
import { ContainerPaths } from './paths.ts'

/** Under this name iCloud keeps the place of a file whose bytes aren't here. */
const placeholderName = (name: string) => `.${name}.icloud`

/** The name of the file that a placeholder stands for; any other name is answered as it is. */
export const nameBehindPlaceholder = (name: string) => /^\.(.+)\.icloud$/.exec(name)?.[1] ?? name

export type Inspection =
  | { kind: 'placeholder'; reason: 'icloud-suffix' | 'zero-length' }
  | { kind: 'missing' }
  | { kind: 'ready'; bytes: Buffer }

export interface ContainerChunk {
  /** `incomplete`: its end has yet to arrive. */
  status: 'missing' | 'placeholder' | 'incomplete' | 'ready'
  ops: SyncOp[]
  /** Why each unreadable line was left out. */
  malformed: string[]
}

/** Reads the shared folder, in which a file can be listed long before it has arrived. */
export class ContainerReader {
  readonly paths: ContainerPaths

  constructor(root: string) {
    this.paths = new ContainerPaths(root)
  }

  /** A file that can't be read counts as one that isn't here: the next pass tries again. */
  inspect(relativePath: string): Inspection {
    const path = join(this.paths.root, relativePath)
    if (path.endsWith('.icloud')) return { kind: 'placeholder', reason: 'icloud-suffix' }
    try {
      const bytes = readFileSync(path)
      return bytes.length > 0 ? { kind: 'ready', bytes } : { kind: 'placeholder', reason: 'zero-length' }
    } catch {
      const isOnItsWay = existsSync(join(dirname(path), placeholderName(basename(path))))
      return isOnItsWay ? { kind: 'placeholder', reason: 'icloud-suffix' } : { kind: 'missing' }
    }
  }

  readNdjsonChunk(relativePath: string): ContainerChunk {
    const file = this.inspect(relativePath)
    if (file.kind !== 'ready') return { status: file.kind, ops: [], malformed: [] }
    const { ops, refused, trailingPartial } = readChunk(file.bytes.toString('utf8'))
    return { status: trailingPartial ? 'incomplete' : 'ready', ops, malformed: refused }
  }

  /** Null for a file that hasn't arrived, and for one that holds no record. */
  readRecord(relativePath: string) {
    const file = this.inspect(relativePath)
    if (file.kind !== 'ready') return null
    try {
      const value: unknown = JSON.parse(file.bytes.toString('utf8'))
      return isRecord(value) ? value : null
    } catch {
      return null
    }
  }
}
