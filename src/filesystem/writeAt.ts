import { writeSync } from 'node:fs'

/** Writes all of the bytes: the system may take fewer at a time than it's given. */
export function writeAt(file: number, bytes: Uint8Array, position: number) {
  for (let done = 0; done < bytes.length; ) {
    done += writeSync(file, bytes, done, bytes.length - done, position + done)
  }
}
