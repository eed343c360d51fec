import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { buildCompositeSource } from '../src/library/buildSource.ts'
import { listEverything } from '../src/library/library.ts'
import { processPendingWithGrouping } from '../src/processing/processPending.ts'
import { modelFilePath } from '../src/runtime/models.ts'
import { whisperModel } from '../src/settings/env.ts'
import { fastestInTurns } from './inTurns.ts'

// Run by itself, since where the library lies is fixed for a process. The times are the last line.
const model = modelFilePath(whisperModel()) ?? ''
mkdirSync(dirname(model), { recursive: true })
writeFileSync(model, '')

const times = await fastestInTurns(Number(process.argv[2]), {
  ours: () => processPendingWithGrouping(),
  limit: () => listEverything(buildCompositeSource().source),
})
console.log(JSON.stringify(times))
