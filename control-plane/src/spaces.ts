import { randomUUID } from 'node:crypto'
import {
  DeleteObjectCommand,
  GetObjectCommand,
  ListObjectsV2Command,
  PutObjectCommand,
  type PutObjectCommandInput,
  S3Client,
  S3ServiceException,
} from '@aws-sdk/client-s3'
import { getSignedUrl } from '@aws-sdk/s3-request-presigner'
import { inTurn } from './inTurn.ts'

// The client is pinned to a version that runs on this Node, and says at every start that later ones won't.
process.env.AWS_SDK_JS_NODE_VERSION_SUPPORT_WARNING_DISABLED ??= 'true'

/** The bucket that holds everything the control plane keeps. */
export interface SpacesConfig {
  endpoint: string
  region: string
  bucket: string
  accessKeyId: string
  secretAccessKey: string
}

export interface ListedObject {
  objectKey: string
  sizeBytes: number
  lastModified: string | null
}

export const PRESIGN_EXPIRES_SECONDS = 15 * 60

export function readSpacesConfig(env: NodeJS.ProcessEnv = process.env): SpacesConfig | null {
  const read = (name: string) => env[`SYNC_SPACES_${name}`]?.trim() ?? ''
  const config = {
    endpoint: read('ENDPOINT'),
    region: read('REGION') || 'nyc3',
    bucket: read('BUCKET'),
    accessKeyId: read('KEY'),
    secretAccessKey: read('SECRET'),
  }
  return Object.values(config).every(Boolean) ? config : null
}

/** Records are written one after the other: one write that's never answered would stop all that follow. */
const PATIENCE_MS = 10_000

/**
 * By default the store is asked 50 things at a time, and whoever revokes a link would wait until a flood of strangers is
 * answered. The server bounds how many there are.
 */
const ALL_AT_ONCE = { maxSockets: Number.POSITIVE_INFINITY }

export function createSpacesClient({ endpoint, region, accessKeyId, secretAccessKey }: SpacesConfig) {
  return new S3Client({
    endpoint,
    region,
    credentials: { accessKeyId, secretAccessKey },
    requestHandler: {
      connectionTimeout: PATIENCE_MS,
      requestTimeout: PATIENCE_MS,
      throwOnRequestTimeout: true,
      socketTimeout: PATIENCE_MS,
      httpAgent: ALL_AT_ONCE,
      httpsAgent: ALL_AT_ONCE,
    },
    // By default a presigned upload address demands the checksum of an empty body.
    requestChecksumCalculation: 'WHEN_REQUIRED',
    responseChecksumValidation: 'WHEN_REQUIRED',
  })
}

let cached: { key: string; client: S3Client } | null = null

export function getClient(config: SpacesConfig) {
  const key = `${config.endpoint}|${config.bucket}|${config.accessKeyId}`
  if (cached?.key !== key) cached = { key, client: createSpacesClient(config) }
  return cached.client
}

export function resetSpacesClientCache() {
  cached = null
}

const JSON_TYPE = 'application/json; charset=utf-8'
/** The name under which a record tells which update wrote it. */
const WRITTEN_BY = 'written-by'

/** With a condition the store refuses the write when another one came first. Metadata is kept beside the record. */
async function writeJson(
  config: SpacesConfig,
  objectKey: string,
  body: unknown,
  options: Pick<PutObjectCommandInput, 'IfMatch' | 'IfNoneMatch' | 'Metadata'> = {},
) {
  await getClient(config).send(
    new PutObjectCommand({
      Bucket: config.bucket,
      Key: objectKey,
      Body: JSON.stringify(body),
      ContentType: JSON_TYPE,
      ...options,
    }),
  )
}

export const putJsonObject = (config: SpacesConfig, objectKey: string, body: unknown) =>
  writeJson(config, objectKey, body)

async function readJson(config: SpacesConfig, objectKey: string) {
  const object = await getClient(config).send(new GetObjectCommand({ Bucket: config.bucket, Key: objectKey }))
  const text = await object.Body?.transformToString('utf-8')
  return {
    value: text ? (JSON.parse(text) as unknown) : null,
    etag: object.ETag,
    writtenBy: object.Metadata?.[WRITTEN_BY],
  }
}

/** Null when the object is empty; one that isn't there fails the call. */
export const getJsonObject = async (config: SpacesConfig, objectKey: string) =>
  (await readJson(config, objectKey)).value

/** Not every 404: where the whole bucket can't be found, Macs would be told that their links are gone, and forget them. */
const isMissing = (error: unknown) => error instanceof S3ServiceException && error.name === 'NoSuchKey'
/** The object isn't as the condition of a write says, or another write of it is on its way. */
const isOvertaken = (error: unknown) =>
  isMissing(error) ||
  (error instanceof S3ServiceException && [409, 412].includes(error.$metadata.httpStatusCode ?? 0))

const nullIfMissing = (error: unknown) => {
  if (isMissing(error)) return null
  throw error
}

export const findJsonObject = (config: SpacesConfig, objectKey: string) =>
  getJsonObject(config, objectKey).catch(nullIfMissing)

/** An overtaken update tries again at once, since another got on. This ends it where a store refuses every condition. */
const OVERTAKEN_MS = 30_000

/** Whoever asks may be gone long before their turn, and what they sent is kept until then. */
const MOST_WAITING = 100

/**
 * Writes what `change` makes of the stored record, which is null when there is none, and answers it. Undefined leaves the
 * record as it is. No update is lost, also when another server writes the same record: then `change` is asked again.
 */
export function updateJsonObject<T>(
  config: SpacesConfig,
  objectKey: string,
  change: (stored: unknown) => T,
): Promise<T> {
  const update = async () => {
    const giveUpAt = Date.now() + OVERTAKEN_MS
    const id = randomUUID()
    while (true) {
      const stored = await readJson(config, objectKey).catch(nullIfMissing)
      // When an answer gets lost, the client sends the write again, and it's overtaken by itself.
      if (stored?.writtenBy === id) return stored.value as T
      const body = change(stored?.value ?? null)
      if (body === undefined) return body
      try {
        const condition = stored ? { IfMatch: stored.etag } : { IfNoneMatch: '*' }
        await writeJson(config, objectKey, body, { ...condition, Metadata: { [WRITTEN_BY]: id } })
        return body
      } catch (error) {
        if (!isOvertaken(error) || Date.now() > giveUpAt) throw error
      }
    }
  }
  return inTurn(objectKey, update, MOST_WAITING)
}

/** In the store's order, ascending by key. */
export async function listPrefix(config: SpacesConfig, prefix: string) {
  const objects: ListedObject[] = []
  let token: string | undefined
  do {
    const page = await getClient(config).send(
      new ListObjectsV2Command({ Bucket: config.bucket, Prefix: prefix, ContinuationToken: token }),
    )
    for (const { Key: objectKey, Size: sizeBytes = 0, LastModified } of page.Contents ?? []) {
      // A folder made by hand in the store's own page is an object, too.
      if (!objectKey || objectKey.endsWith('/')) continue
      objects.push({ objectKey, sizeBytes, lastModified: LastModified?.toISOString() ?? null })
    }
    token = page.IsTruncated ? page.NextContinuationToken : undefined
  } while (token)
  return objects
}

const READ_AT_ONCE = 16

/**
 * Every record under a prefix as `parse` reads it, in the store's order; what can't be read, or parses to null, is left
 * out.
 */
export async function loadRecords<T>(
  config: SpacesConfig,
  prefix: string,
  parse: (stored: unknown) => T | null,
) {
  const objects = await listPrefix(config, prefix)
  const records: (T | null)[] = []
  for (let next = 0; next < objects.length; next += READ_AT_ONCE) {
    const some = objects.slice(next, next + READ_AT_ONCE)
    const stored = some.map(({ objectKey }) => getJsonObject(config, objectKey).catch(() => null))
    records.push(...(await Promise.all(stored)).map(parse))
  }
  return records.filter((record) => record !== null)
}

/** One after the other; the first that fails ends the call and leaves the rest in place. */
export async function deleteObjectKeys(config: SpacesConfig, objectKeys: readonly string[]) {
  for (const objectKey of objectKeys) {
    await getClient(config).send(new DeleteObjectCommand({ Bucket: config.bucket, Key: objectKey }))
  }
}

/** With a length given, the store takes an upload of exactly that many bytes and no other. */
export function presignPutUrl(
  config: SpacesConfig,
  objectKey: string,
  contentType?: string,
  contentLength?: number,
) {
  const command = new PutObjectCommand({
    Bucket: config.bucket,
    Key: objectKey,
    ...(contentType && { ContentType: contentType }),
    ...(contentLength !== undefined && { ContentLength: contentLength }),
  })
  return getSignedUrl(getClient(config), command, {
    expiresIn: PRESIGN_EXPIRES_SECONDS,
    // They'd be left out by themselves, and anything could be uploaded.
    signableHeaders: new Set(['content-length', ...(contentType ? ['content-type'] : [])]),
  })
}

export const presignGetUrl = (
  config: SpacesConfig,
  objectKey: string,
  expiresInSeconds = PRESIGN_EXPIRES_SECONDS,
) =>
  getSignedUrl(getClient(config), new GetObjectCommand({ Bucket: config.bucket, Key: objectKey }), {
    expiresIn: expiresInSeconds,
  })
