/*
 * Fills the tables, runs `resetFirstUseIndex` and checks which rows are left. The rows are built
 * from each table's own columns, so a table added to `PER_RECORDING_TABLES` is covered too, as
 * long as its checks accept the values. The second test makes the reset fail on its way.
 */
import { expect, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import { CURRENT_SCHEMA_VERSION } from './migrations.ts'
import { PER_RECORDING_TABLES, resetFirstUseIndex } from './resetFirstUse.ts'
import { getUserVersion, setUserVersion } from './runMigrations.ts'

interface Column {
  name: string
  type: string
  dflt_value: string | null
}

/** Values that each table's own checks accept. */
const CHECKED: Record<string, unknown> = { status: 'ready', state: 'deleted', import_status: 'imported' }

test('a fresh start leaves only what the user made in the app, and the names of deleted recordings', () => {
  const index = openTestIndex()
  const add = (table: string, sourceId: string) => {
    const columns = index.pragma(`table_info(${table})`) as Column[]
    // Has to follow the table's column order, since the INSERT names no columns. Ids come first,
    // then the values from `CHECKED`, and whatever is left gets '' or 2.
    const values = columns.map(({ name, type }) => {
      if (name === 'source_id' || name === 'family_source_id') return sourceId
      return CHECKED[name] ?? (type === 'TEXT' ? '' : 2)
    })
    index.prepare(`INSERT INTO ${table} VALUES (${columns.map(() => '?').join(', ')})`).run(...values)
  }
  const userMade = ['note:1', 'rec:1', 'snip:1', 'take:1']
  const idsOf = (table: string) =>
    index.prepare(`SELECT source_id FROM ${table} ORDER BY source_id`).pluck().all()

  for (const table of PER_RECORDING_TABLES) {
    // `taken` begins like `take:1` but lacks the colon, and `phone:1` has a colon but isn't
    // user-made: both must go.
    for (const id of [...userMade, 'A1-memo', 'phone:1', 'taken']) add(table, id)
  }
  add('deleted_names', 'A1-memo')
  index.exec(`
      INSERT INTO song_groups VALUES ('grp_1', 'Takes', 'confirmed', '', '');
      INSERT INTO song_group_members VALUES ('grp_1', 'take:1', NULL, 'user');
      INSERT INTO import_errors (occurred_at, context, message) VALUES ('', '', '');
    `)
  // Stands for an index that a newer app has upgraded; the reset has to lower the number.
  setUserVersion(index, CURRENT_SCHEMA_VERSION + 2)

  resetFirstUseIndex(index)

  for (const table of PER_RECORDING_TABLES) expect(idsOf(table), table).toEqual(userMade)
  expect(idsOf('deleted_names')).toEqual(['A1-memo'])
  // The group goes although its member `take:1` stays as a recording. The empty outbox shows that
  // the phone isn't told of the states removed here.
  for (const table of ['song_groups', 'song_group_members', 'import_errors', 'sync_outbox']) {
    expect(index.prepare(`SELECT COUNT(*) FROM ${table}`).pluck().get(), table).toBe(0)
  }
  expect(getUserVersion(index)).toBe(CURRENT_SCHEMA_VERSION)
})

test('a fresh start that fails takes nothing away', () => {
  const index = openTestIndex()
  // `recordings` is the last table the reset empties, so `import_errors` is already cleared when
  // the missing table throws. Its row can be back only through the rollback.
  index.exec(`
      INSERT INTO import_errors (occurred_at, context, message) VALUES ('', '', '');
      DROP TABLE recordings;
    `)
  expect(() => resetFirstUseIndex(index)).toThrow('recordings')
  expect(index.prepare('SELECT COUNT(*) FROM import_errors').pluck().get()).toBe(1)
})
