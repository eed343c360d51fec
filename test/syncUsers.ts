import type { Database } from 'better-sqlite3'
import { pick, type Random } from '../scripts/sample-library/random.ts'
import { getRecordingLabelsByIds } from '../src/database/labels.ts'
import { upsertTranscript } from '../src/database/machineTranscripts.ts'
import { listOutboxOps } from '../src/database/outbox.ts'
import { getTitleSuggestion, upsertTitleSuggestion } from '../src/database/titleSuggestions.ts'
import { getTranscript } from '../src/database/transcripts.ts'
import type { ApiTranscript } from '../src/shared/apiRecording.ts'
import { isNewRecordingId, isPhoneId } from '../src/shared/sourceIds.ts'
import type { startTestServer } from './apiServer.ts'
import type { Phone } from './phone.ts'

type Act = (sourceId: string) => unknown

/** Each text is there once, so that it can be told where it came from. */
export function textMaker(random: Random) {
  let count = 0
  return (how: 'typed' | 'heard') => `${how} ${pick(random, ['river', 'harbour'])} ${++count}`
}
type NewText = ReturnType<typeof textMaker>

interface Mac {
  send: Awaited<ReturnType<typeof startTestServer>>['send']
  index: Database
}

/** What a user does in the Mac's window, as far as it concerns the phone. */
export function macsUser({ send, index }: Mac, random: Random, newText: NewText) {
  /** What the others must be told, each text once, and again when it's back. */
  const told: string[] = []
  /** Those that were gone, or had given way to later words, before a pass had told them, unless one was just doing so. */
  const takenBack = new Set<string>()
  /** The words that the user typed into the phone's recordings: they stay on the Mac. */
  const keptHere = new Map<string, string>()

  /** A pass has yet to tell them, and the words that are saved next take their place. */
  const noteWaitingWords = (id: string) => {
    const owed = listOutboxOps(index).filter(
      ({ sourceId, type }) => sourceId === id && type === 'transcript.set',
    )
    for (const { payload } of owed) takenBack.add(String(payload.text))
  }
  async function type(path: string, bodyWith: (text: string) => unknown, travels = true) {
    const text = newText('typed')
    const { status } = await send('PUT', `/api/recordings/${path}`, bodyWith(text))
    if (status !== 200) return null
    if (travels) told.push(text)
    return text
  }
  const label = (body: unknown) => send('PUT', '/api/recordings/labels', body)
  /** The window says which tags it showed. */
  const retagged = (id: string, change: (tags: readonly string[]) => string[]) => {
    const knownTags = getRecordingLabelsByIds(index, [id]).get(id)?.tags ?? []
    return { items: [{ id, knownTags, tags: change(knownTags) }] }
  }

  const acts: Act[] = [
    (id) => type(`${id}/title`, (title) => ({ title })),
    (id) => {
      // What another device has called its own comes back only with the next pass.
      if (isPhoneId(id) || isNewRecordingId(id)) return undefined
      const title = getTitleSuggestion(index, id)?.suggestedTitle
      takenBack.add(String(title))
      return send('POST', `/api/recordings/${id}/title/reset`, { title })
    },
    (id) => type('labels', (note) => ({ items: [{ id, note }] })),
    (id) => type('labels', (tag) => retagged(id, (tags) => [...tags, tag])),
    async (id) => {
      noteWaitingWords(id)
      const words = await type(
        `${id}/transcript`,
        (text) => ({ segments: [{ t: 0, text, chords: pick(random, ['', 'Am  G']) }] }),
        !isPhoneId(id),
      )
      if (words && isPhoneId(id)) keptHere.set(id, words)
    },
    async (id) => {
      if (isPhoneId(id)) return
      noteWaitingWords(id)
      await send('PUT', `/api/recordings/${id}/transcript`, { segments: [] })
    },
    async (id) => {
      const path = `${id}/transcript`
      noteWaitingWords(id)
      const edit = await type(path, (text) => ({ segments: [{ t: 0, text }], edit: text }), !isPhoneId(id))
      if (edit === null) return
      const { status, body } = await send('POST', `/api/recordings/${path}/reset`, { edit })
      takenBack.add(edit)
      const { transcript } = body as { transcript?: ApiTranscript }
      if (transcript?.userEdited && !isPhoneId(id)) told.push(transcript.text)
      if (status !== 200 && isPhoneId(id)) keptHere.set(id, edit)
    },
    async (id) => {
      await send('POST', `/api/recordings/${id}/transcript/reset`)
      if (!getTranscript(index, id)?.userEdited) keptHere.delete(id)
    },
    (id) => label(retagged(id, (tags) => tags.slice(1))),
    (id) => label(retagged(id, () => [pick(random, ['Keepers', 'Hold'])])),
    (id) => label({ items: [{ id, reviewed: random() < 0.5, rating: 9, category: 'Riff' }] }),
    (id) => {
      const state = pick(random, ['trashed', 'active', 'active', 'deleted'])
      return send('POST', '/api/recordings/state', { ids: [id], state })
    },
  ]
  return { acts, told, takenBack, keptHere }
}

/** What the Mac finds out about its own recordings. */
export function macsProcessing(index: Database, newText: NewText): Act[] {
  const heard = {
    sampleStartSeconds: 0,
    sampleSeconds: 30,
    transcribeBackend: 'whisper',
    transcribeModel: 'small',
    status: 'ready',
    error: null,
  } as const
  return [
    (sourceId) => {
      const text = newText('heard')
      upsertTranscript(index, { ...heard, sourceId, text, segments: [{ t: 0, text }], isPartial: false })
    },
    (sourceId) =>
      upsertTitleSuggestion(index, {
        ...heard,
        sourceId,
        originalTitle: null,
        suggestedTitle: newText('heard'),
        transcript: null,
        llmProvider: null,
        llmModel: null,
        latencyMs: 0,
        estimatedCostUsd: 0,
      }),
  ]
}

export function phonesUser(phone: Phone, random: Random, newText: NewText): Act[] {
  const changes: Record<string, () => Record<string, unknown>> = {
    'title.set': () => ({ title: newText('typed'), titleSource: 'user' }),
    'title.revert': () => ({}),
    'transcript.set': () => ({
      text: random() < 0.8 ? newText('typed') : '',
      segments: [],
      userEdited: true,
    }),
    'transcript.revert': () => ({}),
    'note.set': () => ({ note: newText('typed') }),
    'tag.add': () => ({ tag: pick(random, ['Keepers', 'Hold', newText('typed')]) }),
    'tag.remove': () => ({ tag: pick(random, ['keepers', 'hold']) }),
    'reviewed.set': () => ({ reviewed: random() < 0.5 }),
    'rating.set': () => ({ rating: 2 }),
    'category.set': () => ({ category: 'Lyric' }),
    'state.set': () => ({ state: pick(random, ['trashed', 'active', 'active', 'deleted']) }),
    'state.resurrect': () => ({}),
  }
  return [
    ...Object.entries(changes).map(
      ([type, payload]): Act =>
        (id) =>
          phone.write(id, type, payload()),
    ),
    (id) => phone.ask(id),
  ]
}
