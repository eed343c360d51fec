import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { basename, dirname, join, relative } from 'node:path'
import { pick, type Random } from '../scripts/sample-library/random.ts'
import { replaceFile } from '../src/filesystem/jsonFile.ts'

/** What all devices have written, whole, by its path in the folder they share. */
export type Cloud = Map<string, Buffer>

/** `late`: nothing shows yet that there is such a file. */
type State = Buffer | 'late' | 'placeholder'

const isLog = (path: string) => path.endsWith('.ndjson')

/**
 * The shared folder as iCloud keeps it on one Mac: files of other devices come late, in pieces, twice and in any order, and
 * what was there, the Mac's own files too, may lose its bytes again.
 */
export class ICloudFolder {
  readonly root: string
  readonly #macId: string
  readonly #cloud: Cloud
  readonly #random: Random

  constructor(root: string, macId: string, cloud: Cloud, random: Random) {
    this.root = root
    this.#macId = macId
    this.#cloud = cloud
    this.#random = random
  }

  /** Some time passes: what the Mac wrote goes out, and some files come or go. */
  stir() {
    this.#upload()
    for (const [path, data] of this.#cloud) {
      if (this.#random() < 0.7) continue
      const half = data.subarray(0, Math.floor(this.#random() * data.length))
      const broken: State[] = this.#isOwn(path)
        ? ['placeholder', Buffer.alloc(0)]
        : ['late', 'placeholder', half]
      this.#show(path, this.#random() < 0.6 ? data : pick(this.#random, broken))
      // Two devices that wrote at one moment leave iCloud with a second copy.
      const isDoubled = isLog(path) && !this.#isOwn(path) && this.#random() < 0.1
      if (isDoubled) this.#write(path.replace('.ndjson', ' 2.ndjson'), data)
    }
  }

  /** Time enough for everything to arrive. */
  settle() {
    this.#upload()
    for (const [path, data] of this.#cloud) this.#show(path, data)
  }

  /** Somebody has thrown away all that it held. */
  empty() {
    for (const name of readdirSync(this.root)) rmSync(join(this.root, name), { recursive: true })
  }

  #isOwn(path: string) {
    return path.split('/')[1] === this.#macId
  }

  #upload() {
    for (const folder of ['devices', 'audio'].map((name) => join(this.root, name, this.#macId))) {
      const entries = existsSync(folder) ? readdirSync(folder, { recursive: true, withFileTypes: true }) : []
      for (const entry of entries) {
        if (!entry.isFile() || entry.name.startsWith('.')) continue
        const file = join(entry.parentPath, entry.name)
        const path = relative(this.root, file)
        const data = readFileSync(file)
        const known = this.#cloud.get(path)
        // Without bytes it's one whose bytes were taken back.
        if (data.length === 0 || known?.equals(data)) continue
        if (known && isLog(path)) throw new Error(`Ops were written over: ${path}`)
        this.#cloud.set(path, data)
      }
    }
  }

  #show(path: string, state: State) {
    const placeholder = join(dirname(path), `.${basename(path)}.icloud`)
    if (state instanceof Buffer) this.#write(path, state)
    else rmSync(join(this.root, path), { force: true })
    if (state === 'placeholder') this.#write(placeholder, Buffer.from('bplist'))
    else rmSync(join(this.root, placeholder), { force: true })
  }

  #write(path: string, data: Buffer) {
    replaceFile(join(this.root, path), data, { flush: false })
  }
}
