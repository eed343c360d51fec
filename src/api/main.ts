import { loadProFeaturesIfPro } from '../app/proFeatures.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { startApiServer } from './server.ts'

// The server without the desktop shell: `node dist/src/api/main.js`. It runs until it's stopped.
try {
  await loadProFeaturesIfPro()
  await startApiServer()
} catch (error) {
  console.error(errorMessage(error))
  process.exitCode = 1
}
