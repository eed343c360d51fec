import { appendFileSync, existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'

// Does what the app's scripts do in the window of Voice Memos, which can't run here, to the store of this test's Mac. Voice
// Memos runs while the state holds memos.running. While it holds memos.slow, names are taken but not written down yet.
// Each rename goes to the state's memos.log.

const [findTitle, newTitle, wasRunning] = process.argv.slice(2)
const state = (name) => join(process.env.STAND_IN_STATE ?? '', name)

function fail(message) {
  console.error(`1432:1517: execution error: ${message} (-2700)`)
  process.exit(1)
}

if (wasRunning !== '1') writeFileSync(state('memos.running'), '')
if (!existsSync(state('memos.running'))) fail('VoiceMemos process not found')

const store = new Database(join(process.env.PELLUCRANE_SYNCED_STORE_DIR ?? '', 'CloudRecordings.db'))
const rows = store
  .prepare(
    'SELECT Z_PK AS id, ZENCRYPTEDTITLE AS title FROM ZCLOUDRECORDING WHERE ZEVICTIONDATE IS NULL ORDER BY ZDATE DESC',
  )
  .all()
// The first of that name, as the script takes it.
const row = rows.find(({ title }) => title === findTitle)
if (!row) {
  const seen = rows.slice(0, 12).map(({ title }) => `${title}, Today, 0:05 | `)
  fail(`recording not found in UI: ${findTitle} || seen ${rows.length}: ${seen.join('')}`)
}
if (!existsSync(state('memos.slow'))) {
  store
    .prepare('UPDATE ZCLOUDRECORDING SET ZENCRYPTEDTITLE = ?, ZCUSTOMLABELFORSORTING = ? WHERE Z_PK = ?')
    .run(newTitle, newTitle, row.id)
}
store.close()
appendFileSync(state('memos.log'), `${findTitle} > ${newTitle}\n`)
console.log(`ok;valAfterConfirm=${newTitle}`)
