import { controlPlaneBaseUrl } from '../settings/env.ts'
import { deviceSignedHeaders } from './deviceSignedHeaders.ts'
import { reach } from './reach.ts'

/** Asks as this Mac, which answers for what it made before. The fields are sent as JSON. */
export async function askControlPlane(method: 'GET' | 'POST', path: string, fields?: object) {
  const controlPlane = controlPlaneBaseUrl()
  // Written once, since what is signed must be what is sent.
  const body = fields ? JSON.stringify(fields) : ''
  const headers = await deviceSignedHeaders(controlPlane, method, path, body)
  return reach(`${controlPlane}${path}`, {
    method,
    headers: { ...headers, ...(body && { 'Content-Type': 'application/json' }) },
    ...(body && { body }),
  })
}
