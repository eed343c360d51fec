import { copyFileSync, mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { onTestFinished } from 'vitest'
import { writeMemoFile } from '../scripts/sample-library/memoFile.ts'
import { SAMPLE_RATE } from '../scripts/sample-library/sounds.ts'
import { type StoreRow, writeStore } from '../scripts/sample-library/store.ts'
import { removeFolder, withTempFolder } from '../src/filesystem/tempFolder.ts'
import { modelFilePath } from '../src/runtime/models.ts'
import { whisperModel } from '../src/settings/env.ts'
import { unloadLocalTitleModel } from '../src/title/askTitleModel.ts'
import { localTitleModelStatus } from '../src/title/titleModelFile.ts'
import { SYNCED_STORE_RECORDINGS_DIR } from '../src/voice-memos/syncedStore.ts'
import { writeSpeechModel } from './models/speechModel.ts'
import { writeTitleModel } from './models/titleModel.ts'

const SECONDS = 5

/** What the speech model hears in every one of them, and what the title model calls it. */
export const HEARD = 'We walked down to the river'
export const TITLE = 'River in May'

export function installModels() {
  const speechModel = modelFilePath(whisperModel()) ?? ''
  mkdirSync(dirname(speechModel), { recursive: true })
  writeSpeechModel(speechModel, [{ from: 0, to: 4, text: HEARD }])
  writeTitleModel(localTitleModelStatus().path, [TITLE, 'Lyric'])
}

/**
 * Gives this test's Mac the models and a Voice Memos library with a short tone under each of these ids, the newest first,
 * a day between them. What the store says of them can be changed, each by its place.
 */
export async function makeMemoLibrary(
  ids: readonly string[],
  newest = new Date('2026-03-20T20:00:00Z'),
  differences: readonly Partial<StoreRow>[] = [],
) {
  installModels()
  const folder = SYNCED_STORE_RECORDINGS_DIR
  mkdirSync(folder, { recursive: true })
  onTestFinished(async () => {
    await unloadLocalTitleModel()
    removeFolder(folder)
  })
  await withTempFolder('pellucrane-memos-', async (work) => {
    const tone = Int16Array.from(
      { length: SECONDS * SAMPLE_RATE },
      (_, sample) => 9000 * Math.sin((2000 * sample) / SAMPLE_RATE),
    )
    const sound = join(work, 'tone.m4a')
    await writeMemoFile(sound, tone, 'm4a')
    const rows = ids.map((uniqueId, at) => ({
      uniqueId,
      recordedAt: new Date(newest.getTime() - at * 86_400_000),
      trashedAt: null,
      durationSeconds: SECONDS,
      fileName: `${uniqueId}.m4a`,
      encryptedTitle: 'New Recording',
      customLabel: null,
      labelForSorting: 'New Recording',
      ...differences[at],
    }))
    for (const { fileName } of rows) copyFileSync(sound, join(folder, fileName))
    writeStore(folder, work, rows, [])
  })
}
