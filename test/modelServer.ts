import { createHash } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { makeTempFolder, removeFolder } from '../src/filesystem/tempFolder.ts'
import { modelFilePath } from '../src/runtime/models.ts'
import { whisperModel } from '../src/settings/env.ts'
import { TITLE_MODEL_ID } from '../src/shared/models.ts'
import { installModels } from './memoLibrary.ts'
import { type Answer, startMirror } from './mirror.ts'
import { built, runFirst } from './serverProcess.ts'

/**
 * Serves small models in place of the two that setup fetches. The first requests get the answers given here. A process of
 * the built app that is started with these options takes them for the published ones, and itself for one on a Mac.
 */
export async function startModelServer(...answers: Answer[]) {
  installModels()
  const [speech, title] = [whisperModel(), TITLE_MODEL_ID].map((id) => readFileSync(modelFilePath(id) ?? ''))
  if (!speech || !title) throw new Error('There are no models')
  const mirror = await startMirror((path) => (path.endsWith('.gguf') ? title : speech), ...answers)
  const published = [
    mirror.origin,
    Math.min(speech.length, title.length),
    createHash('sha256').update(title).digest('hex'),
  ]
  const folder = makeTempFolder('pellucrane-connections-')
  onTestFinished(() => removeFolder(folder))
  const connections = join(folder, 'connections')
  writeFileSync(connections, '')
  const script = `
    import { noteConnections } from ${built('test/noteConnections.js')}
    import { takeModelsFrom } from ${built('test/takeModelsFrom.js')}
    import { pretendPlatform } from ${built('src/runtime/hostPlatform.js')}
    takeModelsFrom(...${JSON.stringify(published)})
    pretendPlatform('darwin')
    noteConnections(${JSON.stringify(connections)})`
  return {
    ...mirror,
    /** Where such processes have connected to, each place once. */
    connections: () => new Set(readFileSync(connections, 'utf8').split('\n').filter(Boolean)),
    nodeOptions: [runFirst(script)],
  }
}
