import { existsSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { listExportedNotes, setExportedNote } from '../apple-notes/exportedNotes.ts'
import { mergedFromSnapshot, readLibrarySnapshot } from '../container/librarySnapshot.ts'
import { foldLogIn } from '../database/indexFiles.ts'
import { listSnippets } from '../database/snippets.ts'
import { listTakes } from '../database/takes.ts'
import { withTransaction } from '../database/transaction.ts'
import { type WithIndex, withIndex, withIndexAt } from '../database/withIndex.ts'
import { logger } from '../diagnostics/logger.ts'
import { namesIn } from '../filesystem/folder.ts'
import { readJsonFile, replaceJsonFile } from '../filesystem/jsonFile.ts'
import { copyToDisk, linkOrCopy } from '../filesystem/linkOrCopy.ts'
import {
  CONTAINER_LIBRARY_SNAPSHOT_PATH,
  WORKBENCH_INDEX_DB_PATH,
  WORKBENCH_TAKES_DIR,
} from '../filesystem/paths.ts'
import { readSettings } from '../settings/settings.ts'
import { isDiagnosticsEnabled, isUsageAnalyticsEnabled } from '../settings/switches.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { isRecord } from '../shared/isRecord.ts'
import { isTakeId } from '../shared/sourceIds.ts'
import { sidecarFileName, sourceIdFromSnippetFile } from '../snippets/files.ts'
import { sourceIdFromTakeFile, takeSidecarName } from '../takes/files.ts'
import { linkTree } from './linkTree.ts'
import {
  INDEX_NAME,
  LIBRARY_SNAPSHOT_NAME,
  PROFILE_TREES,
  profileFiles,
  SETTINGS_NAME,
} from './profileParts.ts'
import { dropNextProfile, NEXT_PROFILE_DIR } from './replaceProfile.ts'
import { type ContainerView, republishRestored } from './republish.ts'
import type { SnapshotManifest } from './snapshotManifest.ts'

const nextPath = (name: string) => join(NEXT_PROFILE_DIR, name)

/** What the devices agreed on when the file was written; nothing without one. */
function readContainerView(path: string): ContainerView {
  const container = readLibrarySnapshot(path)
  return container ? mergedFromSnapshot(container) : new Map()
}

/** What stands in Notes stays there: as the snapshot knew it, an export would pass over newer words or write a second note. */
function keepExportedNotes(withNextIndex: WithIndex) {
  if (!existsSync(WORKBENCH_INDEX_DB_PATH)) return
  try {
    const notes = withIndex(listExportedNotes)
    withNextIndex((index) =>
      withTransaction(index, () => {
        for (const note of notes) setExportedNote(index, note.sourceId, note)
      }),
    )
  } catch (error) {
    // A damaged library is why many restore.
    logger.warn('snapshot.exported_notes_unread', { message: errorMessage(error) })
  }
}

/** Brings the index up to this version, and has it win over what the other devices were told since. */
async function prepareIndex(snapshot: string, absent: SnapshotManifest['absent']) {
  const path = nextPath(INDEX_NAME)
  await mkdir(dirname(path), { recursive: true })
  if (absent.includes(INDEX_NAME)) {
    return { republished: 0, snippets: new Set<string>(), takes: new Set<string>() }
  }
  await copyToDisk(join(snapshot, INDEX_NAME), path)
  const withNextIndex = withIndexAt(path)
  const republished = republishRestored(
    withNextIndex,
    readContainerView(CONTAINER_LIBRARY_SNAPSHOT_PATH),
    readContainerView(join(snapshot, LIBRARY_SNAPSHOT_NAME)),
  )
  keepExportedNotes(withNextIndex)
  const known = withNextIndex((index) => ({
    snippets: new Set(listSnippets(index).keys()),
    takes: new Set(listTakes(index).keys()),
  }))
  // Its file alone goes over to the profile.
  foldLogIn(path)
  return { republished, ...known }
}

/** The snapshots stay where the app looks for them now, and what isn't sent to anybody now isn't sent after it either. */
async function prepareSettings(saved: string) {
  const { snapshotFolderPath } = readSettings()
  const settings = readJsonFile(saved)
  if (!isRecord(settings) && existsSync(saved)) return copyToDisk(saved, nextPath(SETTINGS_NAME))
  const { snapshotFolderPath: _, ...others } = isRecord(settings) ? settings : {}
  const next = {
    ...others,
    ...(snapshotFolderPath && { snapshotFolderPath }),
    ...(!isUsageAnalyticsEnabled() && { usageAnalyticsEnabled: false }),
    ...(others.diagnosticsEnabled === true && { diagnosticsEnabled: isDiagnosticsEnabled() }),
  }
  if (settings || Object.keys(next).length > 0) replaceJsonFile(nextPath(SETTINGS_NAME), next)
}

async function prepareTree(from: string, name: string, leaveOut = new Set<string>()) {
  if (existsSync(from)) await linkTree(from, nextPath(name), { leaveOut })
}

/**
 * Snapshots of earlier versions hold no clips, or no takes either. The present ones stay, but for those that the restored
 * index doesn't know: they would show up in a library that has no record of them.
 */
async function keepKnown(
  name: 'snippets' | 'takes',
  known: ReadonlySet<string>,
  idOf: (name: string) => string | null,
  sidecarOf: (id: string) => string,
) {
  const folder = PROFILE_TREES[name]
  const unknown = (namesIn(folder) ?? []).flatMap((file) => {
    const id = idOf(file)
    return id === null || known.has(id) ? [] : [file, sidecarOf(id)]
  })
  await prepareTree(folder, name, new Set(unknown))
}

/** New recordings have no row among the takes. */
function takeIdOf(name: string) {
  const id = sourceIdFromTakeFile(name)
  return id && isTakeId(id) ? id : null
}

/** No snapshot holds a take that is still to be saved after a crash. */
async function keepUnsavedTakes() {
  const next = nextPath('takes')
  for (const name of namesIn(WORKBENCH_TAKES_DIR) ?? []) {
    const id = sourceIdFromTakeFile(name, true)
    if (!id) continue
    await mkdir(next, { recursive: true })
    await linkOrCopy(join(WORKBENCH_TAKES_DIR, name), join(next, name))
    const sidecar = takeSidecarName(id)
    const [from, to] = [join(WORKBENCH_TAKES_DIR, sidecar), join(next, sidecar)]
    if (existsSync(from) && !existsSync(to)) await copyToDisk(from, to)
  }
}

/** Makes the whole profile ready beside the present one. Answers how many ops will tell the other devices of it. */
export async function prepareProfile(snapshot: string, { absent, snippets, takes }: SnapshotManifest) {
  dropNextProfile()
  const known = await prepareIndex(snapshot, absent)
  for (const [name] of profileFiles) {
    const saved = join(snapshot, name)
    if (name === SETTINGS_NAME) await prepareSettings(saved)
    else if (existsSync(saved)) await copyToDisk(saved, nextPath(name))
  }
  await prepareTree(join(snapshot, 'audio'), 'audio')
  if (snippets) await prepareTree(join(snapshot, 'snippets'), 'snippets')
  else await keepKnown('snippets', known.snippets, sourceIdFromSnippetFile, sidecarFileName)
  if (takes) await prepareTree(join(snapshot, 'takes'), 'takes')
  else await keepKnown('takes', known.takes, takeIdOf, takeSidecarName)
  await keepUnsavedTakes()
  return known.republished
}
