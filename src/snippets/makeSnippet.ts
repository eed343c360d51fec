import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { cutRange } from '../audio/cut.ts'
import type { WritableIndex } from '../database/access.ts'
import { getRecordingLabelsByIds, setRecordingLabels } from '../database/labels.ts'
import { upsertTranscript } from '../database/machineTranscripts.ts'
import { insertSnippet, type SnippetRow } from '../database/snippets.ts'
import { upsertTitleSuggestion } from '../database/titleSuggestions.ts'
import { withTransaction } from '../database/transaction.ts'
import { getTranscript } from '../database/transcripts.ts'
import { logger } from '../diagnostics/logger.ts'
import { claim } from '../filesystem/claim.ts'
import { flushFile } from '../filesystem/flushFile.ts'
import { WORKBENCH_SNIPPETS_DIR } from '../filesystem/paths.ts'
import { SNIPPET_PREFIX } from '../shared/sourceIds.ts'
import { isMinedTag, KEEPERS_TAG, MINED_TAG } from '../shared/tags.ts'
import {
  snippetFileName,
  snippetLockName,
  snippetPartialFileName,
  sourceIdFromLeftover,
} from './fileNames.ts'
import { inheritTranscript } from './inheritTranscript.ts'
import { removeSnippetSidecar, writeSnippetSidecar } from './sidecar.ts'
import { snippetName } from './snippetName.ts'

/** Names the parent's words and title as what a clip's own were taken from; the model is the parent's id. */
export const SNIPPET_TRANSCRIPT_BACKEND = 'inherited'

export interface SnippetParent {
  sourceId: string
  /** As people see it. */
  title: string | null
  audioPath: string
  recordedAt?: string | null
}

export interface SnippetCutResult {
  snippet: SnippetRow
  audioPath: string
  /** The audio is the parent's own, not encoded a second time. */
  streamCopied: boolean
  inheritedSegments: number
  title: string
}

/** A cut is whole when it ends this close to where it should. */
const SLACK_SECONDS = 0.2

/**
 * Cuts a range of a recording into a recording of its own. It sounds as the source does, without the parent's effects,
 * and the parent may change or go without touching it.
 */
export async function makeSnippet(
  index: WritableIndex,
  parent: SnippetParent,
  startSeconds: number,
  endSeconds: number,
  folder = WORKBENCH_SNIPPETS_DIR,
): Promise<SnippetCutResult> {
  const start = Math.max(0, startSeconds)
  if (!(endSeconds > start)) {
    throw new Error(`A snippet needs a positive range (got ${start} to ${endSeconds})`)
  }
  const snippet: SnippetRow = {
    sourceId: `${SNIPPET_PREFIX}${randomUUID()}`,
    parentSourceId: parent.sourceId,
    parentTitle: parent.title,
    parentRecordedAt: parent.recordedAt ?? null,
    startSeconds: start,
    endSeconds,
    createdAt: new Date().toISOString(),
  }
  const { sourceId, createdAt } = snippet
  const title = snippetName(parent.title, parent.recordedAt)
  const partialPath = join(folder, snippetPartialFileName(sourceId))
  const audioPath = join(folder, snippetFileName(sourceId))
  mkdirSync(folder, { recursive: true })
  removeLeftovers(folder)
  const release = claim(join(folder, snippetLockName(sourceId)))
  if (!release) throw new Error('Other snippets are being cut. Try again.')
  let streamCopied: boolean
  let inheritedSegments: number
  try {
    const cut = { audioPath: parent.audioPath, outputPath: partialPath, startSeconds: start, endSeconds }
    const written = await cutRange(cut)
    streamCopied = written.streamCopied
    const end = start + (written.durationSeconds ?? Number.POSITIVE_INFINITY)
    // The recording may have become shorter than its listing says.
    if (end < endSeconds - SLACK_SECONDS) snippet.endSeconds = end
    await flushFile(partialPath)
    writeSnippetSidecar(folder, sourceId, { title, createdAt, durationSeconds: snippet.endSeconds - start })
    inheritedSegments = withTransaction(index, () => {
      const inherited = storeSnippet(index, snippet, title)
      // Last of all: until the audio has its name no listing shows it, and a process killed here leaves no clip.
      renameSync(partialPath, audioPath)
      return inherited
    })
  } catch (error) {
    for (const path of [partialPath, audioPath]) rmSync(path, { force: true })
    removeSnippetSidecar(folder, sourceId)
    throw error
  } finally {
    release()
  }
  logger.info('snippet.cut', {
    sourceId,
    parent: parent.sourceId.slice(0, 16),
    startSeconds: start,
    endSeconds: snippet.endSeconds,
    streamCopied,
    inheritedSegments,
  })
  return { snippet, audioPath, streamCopied, inheritedSegments, title }
}

/** What killed processes were cutting, but not what another cuts now. */
function removeLeftovers(folder: string) {
  for (const name of readdirSync(folder)) {
    const sourceId = sourceIdFromLeftover(name)
    const release = sourceId && claim(join(folder, snippetLockName(sourceId)))
    if (!release) continue
    const partialPath = join(folder, snippetPartialFileName(sourceId))
    try {
      // A clip that was finished meanwhile keeps its facts.
      if (!existsSync(partialPath)) continue
      rmSync(partialPath, { force: true })
      removeSnippetSidecar(folder, sourceId)
    } finally {
      release()
    }
  }
}

/** What the index knows of a new clip. Answers how many lines it got from its parent. */
function storeSnippet(index: WritableIndex, snippet: SnippetRow, title: string) {
  const { sourceId, parentSourceId, startSeconds, endSeconds, createdAt } = snippet
  const heard = getTranscript(index, parentSourceId)
  const { segments, text, words } = inheritTranscript(heard?.segments, heard?.words, startSeconds, endSeconds)
  const origin = {
    sourceId,
    sampleStartSeconds: 0,
    sampleSeconds: endSeconds - startSeconds,
    transcribeBackend: SNIPPET_TRANSCRIPT_BACKEND,
    transcribeModel: parentSourceId,
    error: null,
  }
  insertSnippet(index, snippet)
  if (segments.length) {
    upsertTranscript(index, {
      ...origin,
      text,
      segments,
      words,
      isPartial: false,
      speechKind: heard?.speechKind,
      userEdited: heard?.userEdited,
      transcribedAt: createdAt,
      status: 'ready',
    })
  }
  const parentTags = getRecordingLabelsByIds(index, [parentSourceId]).get(parentSourceId)?.tags ?? []
  setRecordingLabels(index, [
    // Nobody cuts out what isn't worth keeping.
    { sourceId, tags: [KEEPERS_TAG], reviewed: true },
    ...(parentTags.some(isMinedTag) ? [] : [{ sourceId: parentSourceId, tags: [...parentTags, MINED_TAG] }]),
  ])
  upsertTitleSuggestion(index, {
    ...origin,
    originalTitle: title,
    suggestedTitle: null,
    transcript: segments.length ? text : null,
    llmProvider: null,
    llmModel: null,
    latencyMs: 0,
    estimatedCostUsd: 0,
    status: 'skipped_semantic',
  })
  return segments.length
}
