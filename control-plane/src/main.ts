import { log } from './log.ts'
import { startControlPlane } from './server.ts'

/** Of this checkout, for whoever runs the server by hand. What the environment has already stays. */
const SETTINGS_FILE = 'control-plane/.env'

try {
  process.loadEnvFile(SETTINGS_FILE)
} catch (error) {
  if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
}

const { CONTROL_PLANE_PORT, CONTROL_PLANE_HOST } = process.env
const { origin, hasStore, close } = await startControlPlane({
  port: Number(CONTROL_PLANE_PORT || 8080),
  host: CONTROL_PLANE_HOST || '127.0.0.1',
})
log('server.started', { origin, hasStore })

// A store that doesn't answer would keep the process for half a minute more, though nobody waits for it any longer.
for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => void close().then(() => process.exit()))
}
