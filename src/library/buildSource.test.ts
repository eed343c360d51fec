/*
 * Builds the library again and again while settings and folders are added one by one, and checks
 * which sources take part each time. The steps build on each other, since each one keeps the
 * settings and folders made before it.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { writeSettings } from '../settings/settings.ts'
import { buildCompositeSource } from './buildSource.ts'

test('the settings and the disk decide which sources take part', () =>
  withTempFolder('pellucrane-test-', (folder) => {
    const [store, imports, container] = ['store', 'imports', 'phone'].map((name) => join(folder, name)) as [
      string,
      string,
      string,
    ]
    // The store's folder is passed each time, because the default is the Mac's own recordings
    // folder.
    const build = (options = {}) => buildCompositeSource({ syncedStoreDir: store, ...options })

    expect(build()).toMatchObject({
      kind: 'synced-store',
      description: 'no sources available',
      appleNotesActive: false,
    })
    writeSettings({ importFolderPath: imports, syncContainerPath: container })
    // A configured folder that isn't on disk adds no source, but the description names it.
    expect(build().description).toBe(`import folder configured but missing (${imports})`)

    mkdirSync(imports)
    expect(build()).toMatchObject({
      kind: 'import-folder',
      importFolderPath: imports,
      syncContainerPath: null,
    })
    // A null option overrides the stored path, where leaving it out would use it.
    expect(build({ importFolderPath: null }).kind).toBe('synced-store')

    mkdirSync(container)
    mkdirSync(store)
    writeFileSync(join(store, 'CloudRecordings.db'), '')
    // The import and container paths written earlier still hold after this.
    writeSettings({ appleNotesFolder: 'Lyrics' })
    const all = build()
    expect(all).toMatchObject({ kind: 'composite', appleNotesActive: true, syncContainerPath: container })
    expect(all.description).toBe(
      `Mac synced Voice Memos store (${store}) + import folder (${imports}) + Apple Notes folder (Lyrics) + sync container (${container})`,
    )
    // Without a folder, and with no explicit switch, Apple Notes drop out.
    expect(build({ appleNotesFolder: null, syncContainerEnabled: false })).toMatchObject({
      appleNotesActive: false,
      syncContainerPath: null,
    })
    expect(build({ appleNotesSyncEnabled: false }).source.legs.appleNotes).toBeNull()
  }))
