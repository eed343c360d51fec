import { basename } from 'node:path'
import { safeFileStem } from '../shared/fileStem.ts'

/** The name under which people get a file, from what the window proposes. */
export function sanitizeShareFilename(proposed: string | null) {
  const name = basename(proposed?.trim() || 'recording.bin')
  const [extension = ''] = /\.[a-z0-9]{1,8}$/i.exec(name) ?? []
  return `${safeFileStem(name.slice(0, name.length - extension.length))}${extension || '.bin'}`
}
