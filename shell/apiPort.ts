import { join } from 'node:path'
import { type ApiServerOptions, startApiServer } from '../src/api/server.ts'
import { currentProduct } from '../src/app/product.ts'
import { readJsonFile, replaceFile } from '../src/filesystem/jsonFile.ts'
import { isRecord } from '../src/shared/isRecord.ts'

export const apiPortFile = (dataFolder: string) => join(dataFolder, 'api-port.json')

/** Null when none was saved that could be one. */
export function readSavedApiPort(dataFolder: string) {
  const file = readJsonFile(apiPortFile(dataFolder))
  return isRecord(file) && typeof file.port === 'number' && file.port > 0 ? file.port : null
}

/** Without it the next start only has less to go by. */
export function saveApiPort(dataFolder: string, port: number) {
  try {
    replaceFile(apiPortFile(dataFolder), JSON.stringify({ port }))
  } catch {}
}

/**
 * Serves the page where it was served before: what it keeps for itself, like the layout, belongs to that address and would
 * seem lost at any other.
 */
export async function startApiOnStablePort(dataFolder: string, hooks: ApiServerOptions) {
  let lastError: unknown
  // The last one is whichever is free.
  for (const port of new Set([readSavedApiPort(dataFolder), currentProduct().apiPort, 0])) {
    if (port === null) continue
    try {
      const server = await startApiServer(port, hooks)
      saveApiPort(dataFolder, server.port)
      return server
    } catch (error) {
      lastError = error
    }
  }
  throw lastError instanceof Error ? lastError : new Error('Failed to bind the API server')
}
