/*
 * Lets a child script name recordings in a temporary store until it is killed, round after round,
 * and checks what each kill left behind. The script tells on stderr which renames it has begun and
 * done, and that moves the expected content forward. The store must then match the state before or
 * after the last begun rename, and whichever is found is where the next round starts.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { expect, test } from 'vitest'
import { bundleScript } from '../../../test/bundleScript.ts'
import { contentOf, makeMemoStore, storePath } from '../../../test/memoStore.ts'
import { WORKBENCH_BACKUPS_DIR } from '../../filesystem/paths.ts'
import { withTempFolder } from '../../filesystem/tempFolder.ts'

/** More of them meet rarer moments. */
const KILLS = Number(process.env.PELLUCRANE_KILLS ?? 8)
const RECORDINGS = 30

test(
  'whenever it is killed while naming recordings, each has its old name or its new one, and every backup is whole',
  () =>
    withTempFolder('pellucrane-killed-', async (folder) => {
      const script = await bundleScript(new URL('../../../test/nameUntilKilled.ts', import.meta.url), folder)
      await makeMemoStore(Array.from({ length: RECORDINGS }, (_, at) => `New Recording ${at}`))
      let expected = contentOf()
      const rename = (sourceId: string, title: string) => {
        const named = { ZENCRYPTEDTITLE: title, ZCUSTOMLABELFORSORTING: title }
        const rows = expected.ZCLOUDRECORDING?.map((row) =>
          row.ZUNIQUEID === sourceId ? { ...row, ...named } : row,
        )
        return { ...expected, ZCLOUDRECORDING: rows ?? [] }
      }

      for (let kill = 0; kill < KILLS; kill++) {
        // Without a reader, whoever writes also puts the log into the main file.
        const reader = kill % 2 === 0 ? new Database(storePath, { readonly: true }) : null
        // In SQLite, `BEGIN` alone takes no snapshot. The first read does, and it holds until the
        // reader is closed.
        reader?.exec('BEGIN; SELECT count(*) FROM ZCLOUDRECORDING')
        const { code, stderr } = await script('nameUntilKilled', RECORDINGS, kill)
        reader?.close()
        // The code is null when a signal ended the script. A number would mean that it ended by
        // itself.
        expect(code, stderr).toBeNull()
        for (const [, sourceId = '', title = ''] of stderr.matchAll(/^done (\S+) (.+)$/gm)) {
          expected = rename(sourceId, title)
        }
        // Only a `begun` in the very last line leaves its outcome open. Without one the id is
        // empty, no row matches, and both expected states are the same.
        const [, sourceId = '', title = ''] = /begun (\S+) (.+)\n$/.exec(stderr) ?? []
        const found = contentOf()
        expect([expected, rename(sourceId, title)]).toContainEqual(found)
        expected = found
      }

      const backups = readdirSync(WORKBENCH_BACKUPS_DIR).filter((name) => name.endsWith('.db'))
      expect(backups.length).toBeGreaterThanOrEqual(KILLS)
      for (const name of backups) {
        expect(contentOf(join(WORKBENCH_BACKUPS_DIR, name)).ZCLOUDRECORDING).toHaveLength(RECORDINGS)
      }
    }),
  120_000 + KILLS * 3000,
)
