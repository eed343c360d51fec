import { existsSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { currentProduct, PRODUCTS } from '../app/product.ts'
import { CURRENT_SCHEMA_VERSION } from '../database/migrations.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import type { SnapshotSummary } from '../shared/snapshots.ts'
import type { SnapshotTreeCounts } from './linkTree.ts'

export const MANIFEST_FORMAT = 3
export const MANIFEST_NAME = 'manifest.json'

/** What a snapshot holds, written last. */
export interface SnapshotManifest extends Omit<SnapshotSummary, 'bytes' | 'restorable'> {
  format: number
  /** The home folder that was saved. */
  home: string
  files: { name: string; bytes: number }[]
  /** What the profile didn't have. */
  absent: string[]
  audio: SnapshotTreeCounts
  /** Older snapshots never held clips, and the oldest no takes either. */
  snippets?: SnapshotTreeCounts
  takes?: SnapshotTreeCounts
}

export class SnapshotNotFoundError extends Error {
  override name = 'SnapshotNotFoundError'

  constructor(id: string) {
    super(`No snapshot ${id}`)
  }
}

export class SnapshotTooNewError extends Error {
  override name = 'SnapshotTooNewError'
  readonly schemaVersion: number

  constructor(schemaVersion: number) {
    super(
      `This snapshot is from a newer version of the app (schema ${schemaVersion}; this app reads up to ${CURRENT_SCHEMA_VERSION}). Update the app before restoring it.`,
    )
    this.schemaVersion = schemaVersion
  }
}

/** It names a folder, and comes from outside. */
const isSnapshotId = (id: string) => /^[A-Za-z0-9_-][A-Za-z0-9._-]*$/.test(id)

/** Both products may keep their snapshots in one folder, and each would restore or delete those of the other. */
const isOfOtherProduct = ({ home }: SnapshotManifest) =>
  home !== WORKBENCH_HOME &&
  Object.values(PRODUCTS).some(
    (product) => product !== currentProduct() && product.homeDirName === basename(String(home)),
  )

/** The folder's name is the id, whatever the manifest says: a user may have renamed it. */
export function readManifest(root: string, id: string): SnapshotManifest {
  const path = join(root, id, MANIFEST_NAME)
  if (!isSnapshotId(id) || !existsSync(path)) throw new SnapshotNotFoundError(id)
  const manifest: SnapshotManifest = JSON.parse(readFileSync(path, 'utf8'))
  const isReadable =
    [1, 2, MANIFEST_FORMAT].includes(manifest.format) && typeof manifest.schemaVersion === 'number'
  if (!isReadable || isOfOtherProduct(manifest)) throw new SnapshotNotFoundError(id)
  return { ...manifest, id }
}

export function summarize(manifest: SnapshotManifest): SnapshotSummary {
  const { id, createdAt, kind, reason, appVersion, macId, schemaVersion } = manifest
  const { files, audio, snippets, takes, isIndexDamaged } = manifest
  return {
    id,
    createdAt,
    kind,
    reason,
    appVersion,
    ...(macId && { macId }),
    schemaVersion,
    bytes: [...files, audio, snippets, takes].reduce((sum, part) => sum + (part?.bytes ?? 0), 0),
    restorable: schemaVersion <= CURRENT_SCHEMA_VERSION,
    ...(isIndexDamaged && { isIndexDamaged }),
  }
}
