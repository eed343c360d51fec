/*
 * Writes small models to the paths where the speech and the title model belong, so that the app
 * can be tried without the real ones. Both go through `provide`, which settles the path and leaves
 * the content to the writer it's given.
 */
import { existsSync, mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import { modelFilePath } from '../src/runtime/models.ts'
import { whisperModel } from '../src/settings/env.ts'
import { TITLE_MODEL_ID } from '../src/shared/models.ts'
import { writeSpeechModel } from '../test/models/speechModel.ts'
import { writeTitleModel } from '../test/models/titleModel.ts'

function provide(id: string, write: (path: string) => void) {
  const path = modelFilePath(id)
  // A model that is there already, real or small, is never overwritten.
  if (path === null || existsSync(path)) return
  console.log(`Making a small model in place of ${id}: it says the same of every recording`)
  mkdirSync(dirname(path), { recursive: true })
  write(path)
}

/** Setup ends only with both models, and the real ones are large. */
export function provideTrialModels() {
  provide(whisperModel(), (path) =>
    writeSpeechModel(path, [{ from: 0, to: 4, text: 'We walked down to the river' }]),
  )
  provide(TITLE_MODEL_ID, (path) => writeTitleModel(path, ['River in May', 'Lyric']))
}
