import { isRecord } from '../shared/isRecord.ts'

interface Answer {
  ok: boolean
  status: number
  /** Empty when the answer is no JSON. */
  fields: Record<string, unknown>
}

const PATIENCE_MS = 30_000

/** Like fetch, but doesn't wait for ever, and whoever reads why it failed learns what to do about it. */
export async function reach(address: string, request: RequestInit): Promise<Answer> {
  try {
    const reply = await fetch(address, { signal: AbortSignal.timeout(PATIENCE_MS), ...request })
    const body: unknown = await reply.json().catch(() => null)
    return { ok: reply.ok, status: reply.status, fields: isRecord(body) ? body : {} }
  } catch (cause) {
    const advice = 'Check your internet connection, then try again.'
    throw new Error(`The server for private links can't be reached. ${advice}`, { cause })
  }
}

/** In the server's own words, where it has any. */
export const refusalOf = ({ status, fields }: Answer, what: string) =>
  (typeof fields.error === 'string' && fields.error) || `${what} (${status}).`
