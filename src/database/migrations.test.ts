/*
 * Builds indexes as older schema versions had them, fills them, opens them with
 * `openWorkbenchIndex` and looks at what the upgrade made of them. One test goes through every
 * older version and compares the form with that of a new index and the rows with those put in. The
 * later ones start right below a step that rewrites values, and check what becomes of rows that
 * are odd or incomplete.
 */
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { expect, onTestFinished, test } from 'vitest'
import { createOldIndex, fillEveryColumn, rowsOf, tablesOf } from '../../test/oldIndex.ts'
import { openTestIndex } from '../../test/testIndex.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { CURRENT_SCHEMA_VERSION, MIGRATIONS } from './migrations.ts'
import { openWorkbenchIndex } from './open.ts'
import { getUserVersion } from './runMigrations.ts'

/** Opens an index that a build with that schema version left behind, after `fill` gave it rows. */
function upgraded(version: number, fill: (old: Database.Database) => void) {
  // Each call gets a folder of its own, as the upgrade leaves a copy beside the index.
  const folder = makeTempFolder('pellucrane-old-')
  const path = join(folder, 'index.sqlite')
  const old = createOldIndex(path, version)
  fill(old)
  old.close()
  const index = openWorkbenchIndex(path)
  // Registered with the test, so it also runs after a failed expectation. The index is closed
  // before its folder goes.
  onTestFinished(() => {
    index.close()
    removeFolder(folder)
  })
  return index
}

/** What a table admits and how it's searched, whatever the order of its columns. */
function formOf(index: Database.Database) {
  const indexes = index
    .prepare("SELECT name, sql FROM sqlite_master WHERE type = 'index' ORDER BY name")
    .all()
  const definition = index
    .prepare<[string], string>("SELECT sql FROM sqlite_master WHERE type = 'table' AND name = ?")
    .pluck()
  const tables = tablesOf(index).map((table) => ({
    table,
    columns: index
      .prepare('SELECT name, type, "notnull", dflt_value, pk FROM pragma_table_info(?) ORDER BY name')
      .all(table),
    checks: definition
      .get(table)
      ?.match(/CHECK \(.+?\)\)/g)
      ?.sort(),
  }))
  return { indexes, tables }
}

test('each number is given once, without gaps', () => {
  // Compares the order as well, so two steps that changed places fail here even if no number is
  // missing.
  expect(MIGRATIONS.map((step) => step.version)).toEqual(
    Array.from({ length: CURRENT_SCHEMA_VERSION }, (_, at) => at + 1),
  )
})

// Runs from 0, an index before any step, to one below the current version.
test.each(Array.from({ length: CURRENT_SCHEMA_VERSION }, (_, version) => version))(
  'an index of version %i comes to the form of a new one, keeps every value and leaves a copy',
  (version) => {
    // Filled inside the callback, which `upgraded` runs before it opens the index, so these are
    // the rows before any step.
    let before: ReturnType<typeof rowsOf> = {}
    const index = upgraded(version, (old) => {
      fillEveryColumn(old)
      before = rowsOf(old)
    })
    expect(formOf(index)).toEqual(formOf(openTestIndex()))
    const copy = new Database(`${index.name}.bak`)
    // The old version number and the old rows together show that the copy was made before the
    // first step changed anything.
    expect([getUserVersion(copy), rowsOf(copy)]).toEqual([version, before])
    copy.close()
    // The tags of what was heard are derived anew, as the fixture's aren't what today's rules say.
    if (version < 30)
      before.recording_labels = [
        { ...before.recording_labels?.[0], tags_json: '["Mined","guitar"]', updated_at: expect.any(String) },
      ]
    // The upgraded index may have more tables and columns than the old one, but each old table
    // must keep its number of rows and their values.
    expect(rowsOf(index)).toMatchObject(before)
  },
)

test('machine words from before edits were tracked become their own originals', () => {
  const index = upgraded(0, (old) => {
    // Names no columns, so the values follow the order of the table at version 0.
    const insert = old.prepare(
      "INSERT INTO transcripts VALUES (?, ?, '[1]', 0, 9, 0, 'local', 'base', 'then', ?, NULL)",
    )
    insert.run('a', 'words', 'ready')
    insert.run('b', '', 'failed')
  })
  expect(
    index.prepare('SELECT source_id, original_text, original_segments_json FROM transcripts').raw().all(),
  ).toEqual([
    ['a', 'words', '[1]'],
    ['b', null, null],
  ])
})

test('a title row without a word on who wrote it is the machine’s', () => {
  const index = upgraded(1, (old) => {
    // Version 1 lacks this column. Added by hand without a default, it can hold the null that the
    // step has to turn into 0.
    old.exec('ALTER TABLE title_suggestions ADD COLUMN user_edited INTEGER')
    fillEveryColumn(old)
    old.exec('UPDATE title_suggestions SET user_edited = NULL')
  })
  expect(index.prepare('SELECT user_edited, suggested_title FROM title_suggestions').raw().all()).toEqual([
    [0, 'suggested_title'],
  ])
  // Throws if the upgraded table doesn't admit this status.
  index.exec("UPDATE title_suggestions SET status = 'skipped_semantic'")
})

test('deleted names keep one row a recording; a name blocked for all is free again', () => {
  // Of the two rows for `a` the one deleted later stays, although it was inserted first. The row
  // without a source id goes.
  const index = upgraded(10, (old) =>
    old.exec(`
      INSERT INTO deleted_names (source_id, name_key, deleted_at)
      VALUES ('a', 'second', '2025-02'), ('a', 'first', '2025-01'), (NULL, 'blocked', '2025-03')
    `),
  )
  expect(rowsOf(index).deleted_names).toEqual([
    { source_id: 'a', name_key: 'second', raw_name_key: null, deleted_at: '2025-02' },
  ])
})

test('older takes get the names their families gave them then', () => {
  const index = upgraded(27, (old) => {
    const insert = old.prepare("INSERT INTO takes VALUES (?, 'family', 'family', ?, ?, 'then')")
    // A missing and a blank name both leave just the take's number, as in `Take 2`. A real one is
    // trimmed and put before it, as in `Harbour, Take 4`.
    insert.run('a', 2, null)
    insert.run('b', 3, '   ')
    insert.run('c', 4, ' Harbour ')
  })
  expect(index.prepare('SELECT family_name FROM takes ORDER BY take_number').pluck().all()).toEqual([
    'Take 2',
    'Take 3',
    'Harbour, Take 4',
  ])
})

test('an analysed recording without labels gets the tags of what was heard, on tables of that time', () => {
  const index = upgraded(8, (old) => {
    fillEveryColumn(old)
    // Now the step has to make the row itself, on a table that has no trim columns until version
    // 10.
    old.exec('DELETE FROM recording_labels')
  })
  expect(rowsOf(index).recording_labels).toEqual([
    {
      source_id: 'source_id',
      category: 'Uncategorized',
      tags_json: '["guitar"]',
      reviewed: 0,
      rating: null,
      note: '',
      trim_start_seconds: null,
      trim_end_seconds: null,
      updated_at: expect.any(String),
    },
  ])
  // Derived tags never travel, so the upgrade must not queue them.
  expect(rowsOf(index).sync_outbox).toEqual([])
})
