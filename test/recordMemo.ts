import { copyFileSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { coreDataSeconds, STORE_FILE } from '../scripts/sample-library/store.ts'
import { SYNCED_STORE_RECORDINGS_DIR } from '../src/voice-memos/syncedStore.ts'

/**
 * Voice Memos has just recorded another memo, which sounds like the newest one there was: first its file, then its row. It's
 * a minute later than that one unless told.
 */
export function recordMemo(id: string, recordedAt?: Date, folder = SYNCED_STORE_RECORDINGS_DIR) {
  const store = new Database(join(folder, STORE_FILE))
  try {
    const newest = store.prepare('SELECT ZPATH FROM ZCLOUDRECORDING ORDER BY ZDATE DESC').pluck().get()
    copyFileSync(join(folder, String(newest)), join(folder, `${id}.m4a`))
    store
      .prepare(
        `INSERT INTO ZCLOUDRECORDING (Z_ENT, Z_OPT, ZDATE, ZDURATION, ZCUSTOMLABELFORSORTING, ZENCRYPTEDTITLE, ZPATH,
                                      ZUNIQUEID)
         SELECT 1, 1, coalesce(@date, ZDATE + 60), ZDURATION, 'New Recording', 'New Recording', @id || '.m4a', @id
           FROM ZCLOUDRECORDING ORDER BY ZDATE DESC LIMIT 1`,
      )
      .run({ id, date: recordedAt ? coreDataSeconds(recordedAt) : null })
  } finally {
    store.close()
  }
}
