/** The little of it that the local store uses; the package brings no types. */
declare module 's3rver' {
  import type { RequestListener } from 'node:http'

  export default class S3rver {
    constructor(options: {
      directory: string
      silent: boolean
      vhostBuckets: boolean
      configureBuckets: { name: string; configs: string[] }[]
    })
    store: {
      getMetadata: (bucket: string, key: string) => Promise<{ etag: string }>
      getObject: (
        bucket: string,
        key: string,
      ) => Promise<{ metadata: { etag: string }; content: AsyncIterable<Buffer> | null } | null>
    }
    configureBuckets: () => Promise<unknown>
    callback: () => RequestListener
  }
}
