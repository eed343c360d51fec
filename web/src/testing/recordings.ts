import type { ApiRecording, ApiTranscript } from '#shared/apiRecording.ts'
import type { UiRecording } from '../data/types.ts'
import { toUiRecording } from '../data/uiRecording.ts'

/** A recording nobody has touched yet, as the server tells of it. */
export const wireRecording = (known: Partial<ApiRecording> = {}): ApiRecording => ({
  id: 'A',
  originalTitle: 'Night drive',
  voiceMemosName: null,
  title: 'Night drive',
  suggestedTitle: null,
  recordedAt: '2026-03-05T20:15:00.000Z',
  modifiedAt: null,
  durationSeconds: 30,
  audioAvailable: true,
  fileExtension: 'm4a',
  fileSizeBytes: 1000,
  audioUrl: '/api/recordings/A/audio',
  deleted: false,
  category: 'Uncategorized',
  categorySource: 'machine',
  tags: [],
  reviewed: false,
  rating: null,
  note: '',
  trimStartSeconds: null,
  trimEndSeconds: null,
  analysis: null,
  titleSuggestion: null,
  transcript: null,
  sourceDeviceId: 'mac-synced-store',
  snippetOf: null,
  snippets: null,
  takeOf: null,
  familyTakesUsed: 1,
  ...known,
})

/** What was heard in it, as the server tells. */
export const wireWords = (text: string, known: Partial<ApiTranscript> = {}): ApiTranscript => ({
  segments: [{ t: 0, text }],
  text,
  originalSegments: null,
  sampleStartSeconds: 0,
  sampleSeconds: 30,
  isPartial: false,
  userEdited: false,
  speechKind: 'lyrics',
  transcribedAt: '2026-03-05T21:00:00.000Z',
  status: 'ready',
  error: null,
  ...known,
})

/** A recording as the window holds it. */
export const recording = (id: string, known: Partial<UiRecording> = {}): UiRecording => ({
  ...toUiRecording(wireRecording({ id })),
  ...known,
})

/** Take number N of a family. */
export const take = (takeNumber: number, familyId = 'A', known: Partial<UiRecording> = {}) =>
  recording(`take:${familyId}${takeNumber}`, {
    title: `Night drive — Take ${takeNumber}`,
    takeOf: {
      familyId,
      familyTitle: 'Night drive',
      takeNumber,
      familyPresent: true,
      familyNamed: true,
    },
    ...known,
  })
