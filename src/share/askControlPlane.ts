import { controlPlaneBaseUrl } from '../settings/env.ts'
import { deviceSignedHeaders } from './deviceSignedHeaders.ts'
import { fetchJson } from './fetchJson.ts'

interface Asking {
  headers?: Record<string, string>
  /** Asked once the request is signed. The Keychain and the network may take their time for that. */
  isStillWanted?: () => boolean
}

/** Asks as this Mac, which answers for what it made before. The fields are sent as JSON. */
export async function askControlPlane(
  method: 'GET' | 'POST',
  path: string,
  fields?: object,
  { headers, isStillWanted = () => true }: Asking = {},
) {
  const controlPlane = controlPlaneBaseUrl()
  // Written once, since what is signed must be what is sent.
  const body = fields ? JSON.stringify(fields) : ''
  const signature = await deviceSignedHeaders(controlPlane, method, path, body)
  if (!isStillWanted()) throw new Error("It wasn't wanted any more")
  return fetchJson(`${controlPlane}${path}`, {
    method,
    headers: { ...headers, ...signature, ...(body && { 'Content-Type': 'application/json' }) },
    ...(body && { body }),
  })
}
