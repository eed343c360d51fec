/*
 * Stores plain lines as a finished transcript of one take, spaced four seconds apart, so that a
 * test can have sung words in the index without any transcriber running.
 */
import type { WritableIndex } from '../src/database/access.ts'
import { upsertTranscript } from '../src/database/machineTranscripts.ts'
import type { TranscriptRow } from '../src/shared/transcript.ts'

/** Stores what was heard in a take, line by line. */
export function storeSungTake(
  index: WritableIndex,
  sourceId: string,
  lines: readonly string[],
  facts: Partial<TranscriptRow> = {},
) {
  // Three lines give segments at 0, 4 and 8 and a sample of 12 seconds. The facts come last and
  // win over everything above them, but a text given there leaves the segments as they were.
  upsertTranscript(index, {
    sourceId,
    text: lines.join('\n'),
    segments: lines.map((text, at) => ({ t: at * 4, text })),
    sampleStartSeconds: 0,
    sampleSeconds: lines.length * 4,
    isPartial: false,
    speechKind: 'lyrics',
    transcribeBackend: 'local',
    transcribeModel: 'base',
    status: 'ready',
    error: null,
    ...facts,
  })
}
