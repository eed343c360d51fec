import { startControlPlane } from '../control-plane/src/server.ts'
import { errorMessage } from '../src/shared/errorMessage.ts'
import { startLocalStore } from '../test/localStore.ts'

// Serves the private links of an app that was started from the checkout, for as long as that runs.

process.once('disconnect', () => process.exit())

const [folder = '', port] = process.argv.slice(2)
try {
  const { settings } = await startLocalStore(folder)
  await startControlPlane({ port: Number(port), env: { ...process.env, ...settings } })
} catch (error) {
  console.error(`The server for private links didn't start: ${errorMessage(error)}`)
  process.exit(1)
}
