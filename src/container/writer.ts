import { existsSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { replaceFile } from '../filesystem/jsonFile.ts'

export class OwnershipError extends Error {
  override name = 'OwnershipError'
  readonly deviceId: string
  readonly relativePath: string

  constructor(deviceId: string, relativePath: string) {
    super(`Ownership violation: device ${deviceId} cannot write ${relativePath}`)
    this.deviceId = deviceId
    this.relativePath = relativePath
  }
}

/**
 * Two devices that wrote one file would leave iCloud to choose between them, so each keeps to its own places. Answers the
 * path with its separators put right.
 */
export function assertOwnedPath(deviceId: string, relativePath: string) {
  const path = relativePath.replaceAll('\\', '/').replace(/^\/+/, '')
  const isOwn = ['devices', 'requests', 'audio'].some((folder) => path.startsWith(`${folder}/${deviceId}/`))
  if ((isOwn || path === 'manifest.json') && !path.split('/').includes('..')) return path
  throw new OwnershipError(deviceId, path)
}

/** Writes a device's own files of the shared folder, each at once: whoever reads meanwhile finds the old one or the new. */
export class ContainerWriter {
  readonly root: string
  readonly deviceId: string

  constructor(root: string, deviceId: string) {
    this.root = root
    this.deviceId = deviceId
  }

  /** Made anew, a folder that was moved away meanwhile would take in what no other device ever reads. */
  assertRootExists() {
    if (!existsSync(this.root)) throw new Error(`The folder shared with the phone is gone: ${this.root}`)
  }

  writeFile(relativePath: string, data: string | Uint8Array) {
    const ownedPath = assertOwnedPath(this.deviceId, relativePath)
    this.assertRootExists()
    const path = join(this.root, ownedPath)
    // Readers skip names that begin with a dot.
    const temporary = join(dirname(path), `.${basename(path)}.${process.pid}.${Date.now()}.tmp`)
    replaceFile(path, data, { temporary })
  }
}
