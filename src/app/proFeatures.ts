import type { IncomingMessage, ServerResponse } from 'node:http'
import type { Database } from 'better-sqlite3'
import { currentProduct } from './product.ts'

/** What a route of the Pro build is given. The library's own types lie above this folder, hence the plain ones. */
export interface ProRouteContext {
  method: string
  pathname: string
  url: URL
  request: IncomingMessage
  response: ServerResponse
  readJsonBody: (request: IncomingMessage) => Promise<unknown>
  sendJson: (response: ServerResponse, status: number, body: unknown) => void
  findRecording: (source: object, id: string) => Promise<object | null>
  source: object
}

export interface ProFeatures {
  /** True when it answered the request; false lets the server go on. */
  handleApiRoute: (context: ProRouteContext) => Promise<boolean>
  routeProcessedRecording: (index: Database, recording: object) => Promise<void>
}

let registered: ProFeatures | null = null

/** The first record stays for the life of the process. */
export function registerProFeatures(features: ProFeatures) {
  registered ??= features
}

export const proFeatures = () => registered

/** The one place that reaches for the Pro build's code; the music build is shipped without it. */
export async function loadProFeaturesIfPro() {
  if (currentProduct().id !== 'pro') return false
  if (!registered) await import('../pro/register.ts')
  return true
}
