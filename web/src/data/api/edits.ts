import type { ApiTranscript } from '#shared/apiRecording.ts'
import type { TranscriptSegment } from '#shared/transcript.ts'
import type { UiRecording } from '../types.ts'
import { accept, acceptDone, readDirectly, recordingPath, request } from './requests.ts'

/**
 * The new labels of one recording; what is absent stays as it is. `knownTags` are those that the new tags were made from,
 * so that what other devices changed since can stay.
 */
export type LabelPatch = Readonly<
  { id: string; knownTags?: readonly string[] } & Partial<
    Pick<
      UiRecording,
      'category' | 'tags' | 'reviewed' | 'rating' | 'note' | 'trimStartSeconds' | 'trimEndSeconds'
    >
  >
>

export async function saveRecordingLabels(items: readonly LabelPatch[]) {
  if (!items.length) return
  await acceptDone(
    await request('recordings/labels', { method: 'PUT', body: { items } }),
    'Save labels failed',
  )
}

interface SavedTitle {
  title: string
  suggestedTitle: string
  userEdited: boolean
}

export async function saveRecordingTitle(
  id: string,
  newTitle: string,
  takesBack?: string,
): Promise<SavedTitle> {
  const { title, suggestedTitle, userEdited } = await accept<SavedTitle>(
    await request(recordingPath(id, 'title'), { method: 'PUT', body: { title: newTitle, takesBack } }),
    { failed: 'Save title failed', read: readDirectly, isWhole: (saved) => Boolean(saved.title) },
  )
  return { title, suggestedTitle: suggestedTitle ?? title, userEdited: Boolean(userEdited) }
}

/** The recording is called again as it was before the user typed this title. */
export async function withdrawRecordingTitle(id: string, title: string) {
  await accept(await request(recordingPath(id, 'title/reset'), { method: 'POST', body: { title } }), {
    failed: 'Reset title failed',
    read: readDirectly,
  })
}

/** Somebody typed other words since those that an edit began with. The server has kept them. */
export class NewerWordsError extends Error {
  readonly words: ApiTranscript

  constructor(message: string, words: ApiTranscript) {
    super(message)
    this.words = words
  }
}

/** Throws if newer words were the reason to refuse. The server refuses in the same way while a snapshot is being restored. */
export async function throwIfNewerWords(reply: Response) {
  if (reply.status !== 409) return
  const { error, transcript } = await reply.clone().json()
  if (transcript) throw new NewerWordsError(error, transcript)
}

interface WordsEdit {
  /** Its id, for an undo. All that is saved under the same one is one edit. */
  edit?: string
  /** Keeps a copy of the words that go: they exist nowhere else. */
  keepReplaced?: boolean | undefined
}

/** No segments clear the words. `knownSegments` are those that the new ones were made from, as the window shows them. */
export async function saveTranscript(
  id: string,
  segments: readonly TranscriptSegment[],
  knownSegments?: readonly TranscriptSegment[],
  { edit, keepReplaced }: WordsEdit = {},
) {
  const reply = await request(recordingPath(id, 'transcript'), {
    method: 'PUT',
    body: { segments, knownSegments, keepReplaced, edit },
  })
  await throwIfNewerWords(reply)
  const { transcript } = await accept<{ transcript?: ApiTranscript | null }>(reply, {
    failed: 'Save transcript failed',
    read: readDirectly,
  })
  return transcript ?? null
}

/** Brings back the words that an edit replaced, unless they have changed since. */
export async function undoWordsEdit(id: string, how: WordsEdit) {
  const reply = await request(recordingPath(id, 'transcript/reset'), { method: 'POST', body: how })
  const { transcript } = await accept<{ transcript?: ApiTranscript | null }>(reply, {
    failed: 'Reset transcript failed',
    read: readDirectly,
  })
  return transcript ?? null
}
