import { MIGRATIONS } from '../src/database/migrations.ts'
import { openWorkbenchIndex } from '../src/database/open.ts'
import { getUserVersion } from '../src/database/runMigrations.ts'

export function versionOnceOpen(indexPath: string) {
  const index = openWorkbenchIndex(indexPath)
  try {
    return getUserVersion(index)
  } finally {
    index.close()
  }
}

/** Dies at the last step of an upgrade, when all others are done and nothing is committed. */
export function openAndBeKilled(indexPath: string) {
  for (const step of MIGRATIONS.slice(-1)) step.up = () => process.kill(process.pid, 'SIGKILL')
  openWorkbenchIndex(indexPath)
}
