import { open } from 'node:fs/promises'

/** Waits until a file is on the disk itself. What only the system has of it is gone after a power cut. */
export async function flushFile(path: string) {
  const file = await open(path, 'r+')
  try {
    await file.sync()
  } finally {
    await file.close()
  }
}
