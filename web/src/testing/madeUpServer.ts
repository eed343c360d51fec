import { onTestFinished, vi } from 'vitest'
import type { ApiRecording } from '#shared/apiRecording.ts'
import type { ApiModel } from '#shared/models.ts'
import type { StoredSettings } from '#shared/settings.ts'
import type { SongGroup } from '#shared/songGroup.ts'
import type { TranscriptSegment } from '#shared/transcript.ts'
import type { LabelPatch } from '../data/api/edits.ts'
import { wireRecording, wireWords } from './recordings.ts'

interface Asked {
  method: string
  path: string
  /** Of the recording that the path names, where it names one. */
  id: string
  body: unknown
}

type Answer = (asked: Asked) => unknown

/** Like the server's, it's another one for every other list. */
const tagOf = (list: unknown) => `"${encodeURIComponent(JSON.stringify(list))}"`

function sendList(list: unknown, { headers }: RequestInit) {
  const tag = tagOf(list)
  return new Headers(headers).get('If-None-Match') === tag
    ? new Response(null, { status: 304 })
    : Response.json(list, { headers: { ETag: tag } })
}

/**
 * Stands in for the server until the test ends. It changes its recordings as it's asked to, and can be told to answer
 * late, to refuse, or to be gone.
 */
export function madeUpServer(recordings: ApiRecording[]) {
  const server = {
    recordings,
    groups: [] as SongGroup[],
    settings: {} as StoredSettings,
    isGone: false,
    models: [] as ApiModel[],
    /** How many it has that are too old for the list. */
    notListed: 0,
    /** Of Voice Memos. */
    summary: { available: true, count: 812, earliestYear: 2009, latestYear: 2026, totalBytes: 1e9 },
    /** What it's at by itself. */
    processingId: null as string | null,
    /** What it answers to these, like `POST support`, whatever it would say otherwise; a whole response goes as it is. */
    replies: {} as Record<string, unknown>,
    /** What was asked so far, without the lists. */
    edits: [] as unknown[],
    /** How often the whole list was asked for. */
    lists: 0,
    /** The next such request gets its answer only when the test says so. What it asks for is read before that. */
    holdNext,
    refuseNext: (path: string) => void refused.add(path),
  }
  const held = new Map<string, Promise<void>>()
  const refused = new Set<string>()

  function holdNext(path: string) {
    let answer = () => {}
    held.set(
      path,
      new Promise<void>((resolve) => {
        answer = resolve
      }),
    )
    // A test that failed before it said so must not leave the next ones waiting.
    onTestFinished(() => answer())
    return () => answer()
  }

  /** The bytes of the take that's being recorded. */
  let written = 0
  const change = (id: string, news: Partial<ApiRecording>) => {
    server.recordings = server.recordings.map((known) => (known.id === id ? { ...known, ...news } : known))
  }

  const sendSettings = () => ({
    stored: server.settings,
    effective: {
      whisperModel: 'small',
      transcribeBackend: 'whisper_cpp',
      speechGateDbfs: -45,
      trimThresholdDbfs: -40,
    },
    analytics: { usageEnabled: server.settings.usageAnalyticsEnabled !== false },
    meta: {
      appleNotesSyncEnabled: server.settings.appleNotesSyncEnabled === true,
      folderPickerAvailable: true,
    },
    models: server.models,
  })

  const answers: Record<string, Answer> = {
    'GET recordings': () => {
      server.lists += 1
      const { recordings, notListed } = server
      return { source: 'made-up', total: recordings.length + notListed, withAudio: 0, recordings }
    },
    'GET groups': () => ({ groups: server.groups }),
    'GET startup': () => ({ kind: 'ok' }),
    'GET processing-now': () => ({ sourceId: server.processingId }),
    'GET health': () => ({ syncedStore: server.summary.available }),
    'GET library/summary': () => server.summary,
    'GET settings': sendSettings,
    'PUT settings': ({ body }) => {
      server.settings = { ...server.settings, ...(body as StoredSettings) }
      return sendSettings()
    },
    'PUT recordings/labels': ({ body }) => {
      for (const { id, ...labels } of (body as { items: LabelPatch[] }).items) change(id, labels)
      return { ok: true }
    },
    'POST recordings/state': ({ body }) => {
      const { ids, state } = body as { ids: string[]; state: string }
      for (const id of ids) change(id, { deleted: state === 'trashed' })
      return { ok: true }
    },
    'POST new-note': ({ body }) => {
      const { id, segments } = body as { id: string; segments: TranscriptSegment[] }
      const [first] = segments
      server.recordings = [...server.recordings, wireRecording({ id, suggestedTitle: first?.text ?? null })]
      return { id }
    },
    'POST recordings/A/takes': () => ({ id: 'take:1', takeNumber: 2 }),
    'POST takes/take%3A1/audio': ({ body }) => {
      written += (body as Uint8Array).length
      return { written }
    },
    'POST takes/take%3A1/finish': () => ({ saved: null }),
    'POST video': () => ({ jobId: '1' }),
    'GET video/status': () => ({ state: 'done', filename: 'Night drive.mp4' }),
    'POST share-link': () => ({
      link: 'https://listen.example/l/token#key',
      lifetime: '24h',
      expiresAt: '2026-03-06T20:15:00.000Z',
      copied: true,
    }),
    'GET recordings/ID': ({ id }) =>
      server.recordings.find((known) => known.id === id) ?? new Response(null, { status: 404 }),
    'PUT recordings/ID/transcript': ({ id, body }) => {
      const { segments } = body as { segments: TranscriptSegment[] }
      const transcript = segments.length ? wireWords('', { segments, userEdited: true }) : null
      change(id, { transcript })
      return { transcript }
    },
    'PUT recordings/ID/title': ({ id, body }) => {
      const { title } = body as { title: string }
      change(id, { title, suggestedTitle: title })
      return body
    },
  }

  async function answer(url: string, init: RequestInit = {}) {
    const method = init.method ?? 'GET'
    const path = url.replace('/api/', '').replace(/\?.*/, '')
    const body: unknown = typeof init.body === 'string' ? JSON.parse(init.body) : (init.body ?? null)
    if (server.isGone) throw new TypeError('Failed to fetch')
    if (method !== 'GET') server.edits.push([path, body])
    if (refused.delete(path)) return Response.json({ error: 'No' }, { status: 400 })
    const wait = held.get(path)
    held.delete(path)
    // The list is read when it's asked for, an edit takes effect when it's answered.
    const [, id = ''] = /^recordings\/([^/]+)/.exec(path) ?? []
    const answerNow = () => {
      const ofAny = path.replace(/^recordings\/[^/]+/, 'recordings/ID')
      const found = answers[`${method} ${path}`] ?? answers[`${method} ${ofAny}`]
      return found?.({ method, path, id: decodeURIComponent(id), body })
    }
    const early = server.replies[`${method} ${path}`] ?? (method === 'GET' ? answerNow() : undefined)
    await wait
    if (early instanceof Response) return early.clone()
    // As on a Mac whose user doesn't try the app for its makers.
    if (early === undefined && path.startsWith('dev/')) {
      return Response.json({ error: 'Not found' }, { status: 404 })
    }
    if (path === 'recordings') return sendList(early, init)
    return Response.json(early ?? answerNow() ?? {})
  }
  vi.stubGlobal('fetch', answer)
  onTestFinished(() => void vi.unstubAllGlobals())
  return server
}
