import type { SourceInspection, VoiceMemoRecord, VoiceMemoSource } from '../voice-memos/types.ts'
import { APPLE_NOTES_DEVICE_ID } from './sources/appleNotesAudio.ts'
import { CONTAINER_DEVICE_ID } from './sources/containerSource.ts'
import { IMPORT_FOLDER_DEVICE_ID } from './sources/importFolder.ts'
import { SNIPPET_DEVICE_ID } from './sources/snippetSource.ts'
import { TAKE_DEVICE_ID } from './sources/takeSource.ts'

type Leg = VoiceMemoSource | null

/** The sources that take part in a library. Clips and takes are the app's own and always may. */
export interface CompositeLegs {
  synced: Leg
  imported: Leg
  appleNotes: Leg
  container: Leg
  snippets: Leg
  takes: Leg
}

const OWN_LEG = new Map<string, keyof CompositeLegs>([
  [SNIPPET_DEVICE_ID, 'snippets'],
  [TAKE_DEVICE_ID, 'takes'],
  [CONTAINER_DEVICE_ID, 'container'],
  [IMPORT_FOLDER_DEVICE_ID, 'imported'],
  [APPLE_NOTES_DEVICE_ID, 'appleNotes'],
])

const list = async (leg: Leg, limit: number | undefined) => {
  if (!leg) return []
  return limit === undefined ? leg.listRecordings() : leg.listRecordings({ limit })
}

/** All of a user's recordings as one library, each told once. */
export class CompositeSource implements VoiceMemoSource {
  readonly legs: Readonly<CompositeLegs>

  constructor(legs: Partial<CompositeLegs>) {
    const none = {
      synced: null,
      imported: null,
      appleNotes: null,
      container: null,
      snippets: null,
      takes: null,
    }
    this.legs = { ...none, ...legs }
  }

  /**
   * Voice Memos, imports and Notes share the limit. The rest each get all of it: a recording is opened by finding it in
   * this list, so a long local library must not push a phone recording, clip or take off its end.
   */
  async listRecordings({ limit }: { limit?: number } = {}) {
    const { legs } = this
    const rest = (...before: VoiceMemoRecord[][]) =>
      limit === undefined
        ? undefined
        : Math.max(0, limit - before.reduce((sum, { length }) => sum + length, 0))
    const listRest = async (leg: Leg, left: number | undefined) => (left === 0 ? [] : list(leg, left))

    const synced = await list(legs.synced, limit)
    const imported = await listRest(legs.imported, rest(synced))
    const appleNotes = await listRest(legs.appleNotes, rest(synced, imported))
    const container = await list(legs.container, limit)
    const snippets = await list(legs.snippets, limit)
    const takes = await list(legs.takes, limit)

    // A later record takes the place of an earlier one: the source that has the audio outranks the phone's view of it.
    const library = new Map<string, VoiceMemoRecord>()
    for (const records of [container, appleNotes, imported, synced, snippets, takes]) {
      for (const record of records) library.set(record.sourceId, record)
    }
    return [...library.values()]
  }

  async resolveAudio(record: VoiceMemoRecord) {
    const { legs } = this
    const own = OWN_LEG.get(record.deviceId)
    if (own) return (await legs[own]?.resolveAudio(record)) ?? null
    for (const leg of [legs.synced, legs.imported, legs.appleNotes, legs.container]) {
      const path = await leg?.resolveAudio(record)
      if (path) return path
    }
    return null
  }

  async inspect(): Promise<SourceInspection> {
    const { synced, imported, appleNotes, container, snippets } = this.legs
    let ok = false
    let backupPath: string | null = null
    let count = 0
    const notes: string[] = synced ? [] : ['[synced] No Mac Voice Memos store available.']
    const counted = { synced, import: imported, 'apple-notes': appleNotes, container }
    for (const [name, leg] of Object.entries({ ...counted, snippets })) {
      const found = await leg?.inspect()
      if (!found) continue
      count += found.voiceMemoRecordCount ?? 0
      notes.push(...found.notes.map((note) => `[${name}] ${note}`))
      if (name === 'snippets') continue
      ok ||= found.ok
      backupPath ??= found.backupPath
    }
    return {
      ok,
      backupPath,
      hasManifestDb: synced !== null,
      hasManifestPlist: false,
      hasStatusPlist: false,
      hasInfoPlist: false,
      isEncrypted: false,
      voiceMemoDomainFound: ok,
      voiceMemoRecordCount: count,
      notes,
    }
  }
}
