import { copyFileSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'

export const STORE_FILE = 'CloudRecordings.db'

export interface StoreRow {
  uniqueId: string
  recordedAt: Date
  trashedAt: Date | null
  durationSeconds: number
  fileName: string
  encryptedTitle: string | null
  customLabel: string | null
  labelForSorting: string | null
}

const COLUMNS = `(
  Z_PK INTEGER PRIMARY KEY, Z_ENT INTEGER, Z_OPT INTEGER, ZFLAGS INTEGER, ZSHAREDFLAGS INTEGER, ZFOLDER INTEGER,
  ZDATE TIMESTAMP, ZDURATION FLOAT, ZEVICTIONDATE TIMESTAMP, ZLOCALDURATION FLOAT, ZPLAYBACKPOSITION FLOAT,
  ZCUSTOMLABEL VARCHAR, ZCUSTOMLABELFORSORTING VARCHAR, ZENCRYPTEDTITLE VARCHAR,
  ZPATH VARCHAR, ZUNIQUEID VARCHAR, ZAUDIODIGEST BLOB, ZAUDIOFUTURE BLOB
)`

/** The old table is still there, with the same columns and never a row. */
const SCHEMA = `
  CREATE TABLE Z_PRIMARYKEY (Z_ENT INTEGER PRIMARY KEY, Z_NAME VARCHAR, Z_SUPER INTEGER, Z_MAX INTEGER);
  CREATE TABLE ZRECORDING ${COLUMNS};
  CREATE TABLE ZCLOUDRECORDING ${COLUMNS};
  INSERT INTO Z_PRIMARYKEY VALUES (1, 'CloudRecording', 0, 0), (2, 'Recording', 0, 0);
`

const CORE_DATA_EPOCH = Date.UTC(2001, 0, 1)

export const coreDataSeconds = (date: Date) => (date.getTime() - CORE_DATA_EPOCH) / 1000

/**
 * Leaves the store as it lies on a Mac where Voice Memos runs: the last rows are in the write-ahead log alone.
 * SQLite moves them into the main file when its last connection closes, so the store is written in a folder of
 * its own, and both files are copied from there while the connection is open.
 */
export function writeStore(
  folder: string,
  workFolder: string,
  settled: readonly StoreRow[],
  inLog: readonly StoreRow[],
) {
  const database = new Database(join(workFolder, STORE_FILE))
  try {
    database.pragma('journal_mode = WAL')
    database.pragma('wal_autocheckpoint = 0')
    database.exec(SCHEMA)
    const insert = database.prepare(`
      INSERT INTO ZCLOUDRECORDING (Z_ENT, Z_OPT, ZDATE, ZDURATION, ZLOCALDURATION, ZEVICTIONDATE, ZCUSTOMLABEL,
        ZCUSTOMLABELFORSORTING, ZENCRYPTEDTITLE, ZPATH, ZUNIQUEID)
      VALUES (1, 1, ?, ?, ?, ?, ?, ?, ?, ?, ?)`)
    const insertAll = database.transaction((rows: readonly StoreRow[]) => {
      for (const row of rows) {
        insert.run(
          coreDataSeconds(row.recordedAt),
          row.durationSeconds,
          row.durationSeconds,
          row.trashedAt && coreDataSeconds(row.trashedAt),
          row.customLabel,
          row.labelForSorting,
          row.encryptedTitle,
          row.fileName,
          row.uniqueId,
        )
      }
      database.exec('UPDATE Z_PRIMARYKEY SET Z_MAX = (SELECT max(Z_PK) FROM ZCLOUDRECORDING) WHERE Z_ENT = 1')
    })
    insertAll(settled)
    database.pragma('wal_checkpoint(TRUNCATE)')
    insertAll(inLog)
    for (const file of [STORE_FILE, `${STORE_FILE}-wal`]) {
      copyFileSync(join(workFolder, file), join(folder, file))
    }
  } finally {
    database.close()
  }
}
