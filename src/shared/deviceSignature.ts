/** The headers by which a device proves to the control plane that a request is its own. */
export const DEVICE_KEY_HEADER = 'x-device-key'
export const DEVICE_TIME_HEADER = 'x-device-time'
export const DEVICE_SIGNATURE_HEADER = 'x-device-signature'

export interface SignedRequest {
  method: string
  /** As it's sent after the control plane's address, the query included. */
  path: string
  /** Milliseconds since 1970, as the header has them. */
  time: string
  /** SHA-256 of the body, also of an empty one, in lower-case hex. */
  bodyDigest: string
}

/** What the device signs. */
export const deviceSigningPayload = ({ method, path, time, bodyDigest }: SignedRequest) =>
  [method.toUpperCase(), path, time, bodyDigest].join('\n')
