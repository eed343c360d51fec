/*
 * Lists, makes, restores and deletes snapshots through the server, each reply going through
 * `accept` with its own failure text.
 */
import type { SnapshotList, SnapshotSummary } from '#shared/snapshots.ts'
import { accept, request } from './requests.ts'

/**
 * Escaped so that an id with a slash in it stays one path segment: `a/b` gives `snapshots/a%2Fb`.
 */
const path = (id: string) => `snapshots/${encodeURIComponent(id)}`

export const fetchSnapshots = async () =>
  accept<SnapshotList>(await request('snapshots'), {
    failed: 'Could not list snapshots',
    isWhole: ({ folder }) => Boolean(folder),
  })

export async function createSnapshot() {
  // The new snapshot is checked for but not handed back, so callers find it through
  // `fetchSnapshots`.
  await accept<{ snapshot: SnapshotSummary }>(await request('snapshots', { method: 'POST' }), {
    failed: 'Could not save a snapshot',
    isWhole: ({ snapshot }) => Boolean(snapshot),
  })
}

/** The profile is another one then, so the window has to begin anew. */
export async function restoreSnapshotById(id: string) {
  await accept(await request(`${path(id)}/restore`, { method: 'POST' }), {
    failed: 'Could not restore the snapshot',
  })
}

export async function deleteSnapshotById(id: string) {
  await accept(await request(path(id), { method: 'DELETE' }), { failed: 'Could not delete the snapshot' })
}
