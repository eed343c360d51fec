/*
 * Decides which sources make up the user's library and wires them into one CompositeSource.
 * Options are laid over the stored settings, each source is created only if its folder or switch
 * allows it, and a kind and description are derived from those present. Clips and takes are always
 * included but count towards neither. resolveVoiceMemoSource builds from settings alone and then
 * judges whether the result is enough to work with.
 */
import { existsSync } from 'node:fs'
import { syncDeviceId } from '../container/identity.ts'
import { sharedContainerRoot } from '../container/place.ts'
import { CONTAINER_LIBRARY_SNAPSHOT_PATH, WORKBENCH_TAKES_DIR } from '../filesystem/paths.ts'
import { readSettings } from '../settings/settings.ts'
import { isAppleNotesSyncEnabled } from '../settings/switches.ts'
import {
  SYNCED_STORE_RECORDINGS_DIR,
  SyncedStoreSource,
  syncedStoreExists,
} from '../voice-memos/syncedStore.ts'
import { CompositeSource } from './compositeSource.ts'
import { AppleNotesSource } from './sources/appleNotesAudio.ts'
import type { hashFileContents } from './sources/audioFiles.ts'
import { ContainerSource } from './sources/containerSource.ts'
import { ImportFolderSource } from './sources/importFolder.ts'
import { SnippetSource } from './sources/snippetSource.ts'
import { TakeSource } from './sources/takeSource.ts'

/** Each given option, null included, stands in for the setting of its name. */
export interface SourceOptions {
  /**
   * Taken from the options or the built-in folder, never from the settings.
   */
  syncedStoreDir?: string
  importFolderPath?: string | null
  /**
   * Passed on to the import folder's source, as is hashFile; the other sources don't see them.
   */
  idCachePath?: string
  hashFile?: typeof hashFileContents
  appleNotesFolder?: string | null
  /**
   * Left out, the settings decide. When given, only false turns Apple Notes off, so null turns
   * them on even without a folder.
   */
  appleNotesSyncEnabled?: boolean | null
  syncContainerEnabled?: boolean | null
  syncContainerPath?: string | null
  takesDir?: string
}

export interface BuiltSource {
  source: CompositeSource
  /**
   * 'synced-store' is also the answer when nothing is present, so it doesn't prove that a store
   * exists.
   */
  kind: 'composite' | 'import-folder' | 'apple-notes' | 'sync-container' | 'synced-store'
  description: string
  /**
   * The configured path, trimmed, whether or not the folder is there.
   */
  importFolderPath: string | null
  appleNotesFolder: string | null
  appleNotesActive: boolean
  syncContainerPath: string | null
}

/** The user's library as the settings and the disk have it now. A changed setting shows in the next one built. */
export function buildCompositeSource(options: SourceOptions = {}): BuiltSource {
  const stored = readSettings()
  // A key that is present wins even when its value is null or undefined, so leave an option out to
  // keep the stored setting.
  const settings = { ...stored, ...options }
  const storeDir = options.syncedStoreDir ?? SYNCED_STORE_RECORDINGS_DIR
  // A blank path counts as none, so '  ' becomes null.
  const importFolderPath = settings.importFolderPath?.trim() || null
  const appleNotesFolder = settings.appleNotesFolder?.trim() || null
  // The switch is judged with the folder that is in force, not the stored one: a null option
  // arrives as an empty string.
  const appleNotesActive =
    options.appleNotesSyncEnabled === undefined
      ? isAppleNotesSyncEnabled({ ...stored, appleNotesFolder: appleNotesFolder ?? '' })
      : options.appleNotesSyncEnabled !== false
  // Null means there is no shared container to read from.
  const containerRoot = sharedContainerRoot(settings)

  const legs = {
    synced: syncedStoreExists(storeDir) ? new SyncedStoreSource(storeDir) : null,
    imported:
      importFolderPath && existsSync(importFolderPath)
        ? new ImportFolderSource(importFolderPath, options.idCachePath, options.hashFile)
        : null,
    appleNotes: appleNotesActive ? new AppleNotesSource() : null,
    // Signed out of iCloud, or no longer reading, the user keeps what the phone has sent.
    container:
      containerRoot === null && !existsSync(CONTAINER_LIBRARY_SNAPSHOT_PATH)
        ? null
        : new ContainerSource(containerRoot, { syncDeviceId }),
  }
  // The order here is the order in the description. The container is judged by its root and not by
  // its leg, so a library kept alive only by the phone's last snapshot has a container leg but is
  // not listed.
  const present = [
    legs.synced && { kind: 'synced-store', text: `Mac synced Voice Memos store (${storeDir})` },
    legs.imported && { kind: 'import-folder', text: `import folder (${importFolderPath})` },
    legs.appleNotes && {
      kind: 'apple-notes',
      text: appleNotesFolder ? `Apple Notes folder (${appleNotesFolder})` : 'Apple Notes (all folders)',
    },
    containerRoot === null ? null : { kind: 'sync-container', text: `sync container (${containerRoot})` },
  ].filter((leg) => leg !== null) as { kind: BuiltSource['kind']; text: string }[]
  // Only shown when no source is listed, as joining an empty list gives an empty string.
  const nothing = importFolderPath
    ? `import folder configured but missing (${importFolderPath})`
    : 'no sources available'

  return {
    source: new CompositeSource({
      ...legs,
      snippets: new SnippetSource(),
      takes: new TakeSource(options.takesDir ?? WORKBENCH_TAKES_DIR),
    }),
    kind: present.length > 1 ? 'composite' : (present[0]?.kind ?? 'synced-store'),
    description: present.map(({ text }) => text).join(' + ') || nothing,
    importFolderPath,
    appleNotesFolder,
    appleNotesActive,
    syncContainerPath: containerRoot,
  }
}

/** The library, or null when this Mac has nothing to read. The phone's recordings alone are no library to work on. */
export function resolveVoiceMemoSource(): BuiltSource | null {
  const built = buildCompositeSource()
  const { kind, importFolderPath, appleNotesActive } = built
  // A synced store is enough by itself. Without one, a lone container gives kind 'sync-container'
  // with no import folder and Apple Notes off, and the answer is null.
  if (built.source.legs.synced) return built
  return kind === 'synced-store' || !(importFolderPath || appleNotesActive) ? null : built
}
