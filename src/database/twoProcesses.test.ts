/*
 * Lets two processes edit the same index file at random for some seconds, then checks what they
 * left behind. Each text that a process reports has to appear in a queued op, and replaying a
 * recording's ops has to give the title, words, tags and note that its rows hold. The index is
 * opened here only once both processes have answered, so ops and rows are compared at rest.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { callInOwnProcess } from '../../test/ownProcess.ts'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { getRecordingLabelsByIds } from './labels.ts'
import { openWorkbenchIndex } from './open.ts'
import { listOutboxOps, type OutboxRow } from './outbox.ts'
import { getTitleSuggestionsByIds } from './titleSuggestions.ts'
import { getTranscriptsByIds } from './transcripts.ts'

/** A longer run meets rarer moments. */
const SECONDS = Number(process.env.PELLUCRANE_RIVALS_SECONDS ?? 3)

/** What a device makes of a recording's ops: a machine's text counts only where no text of the user's stands. */
function replay(ops: OutboxRow[]) {
  // Two slots, because a revert empties only the user's: after "a" from a machine, "b" from the
  // user and a revert, "a" counts again.
  const title = { user: '', machine: '' }
  const words = { user: '', machine: '' }
  const tags = new Set<unknown>()
  let note: unknown = ''
  // The ops have to come in queue order, as a later one overrides an earlier one.
  for (const { type, payload } of ops) {
    if (type === 'title.set')
      title[payload.titleSource === 'user' ? 'user' : 'machine'] = String(payload.title)
    else if (type === 'title.revert') title.user = ''
    else if (type === 'transcript.set') words[payload.userEdited ? 'user' : 'machine'] = String(payload.text)
    else if (type === 'transcript.revert') words.user = ''
    else if (type === 'tag.add') tags.add(payload.tag)
    else if (type === 'tag.remove') tags.delete(payload.tag)
    else if (type === 'note.set') note = payload.note
    else throw new Error(`Unexpected ${type}`)
  }
  return { title, words, tags: [...tags].sort(), note }
}

// The time limit is in milliseconds and grows with the run: 3 seconds of edits give 123,000.
test(
  'two processes that change the same recordings lose nothing of the user’s, and the phone is told all of it',
  () =>
    withTempFolder('rivals-', async (folder) => {
      const path = join(folder, 'index', 'index.sqlite')
      const script = new URL('../../test/randomEdits.ts', import.meta.url)
      const writers = ['first', 'second']
      // Both are started before either is awaited; one after the other, their writes would not
      // meet.
      const edits = await Promise.all(
        writers.map((writer) => callInOwnProcess(script, 'editAtRandom', path, writer, SECONDS)),
      )

      const index = openWorkbenchIndex(path)
      try {
        const ops = listOutboxOps(index)
        const told = new Set(
          ops.flatMap(({ payload }) => [payload.title, payload.text, payload.tag, payload.note]),
        )
        for (const [at, own] of edits.entries()) {
          // A process that wrote nothing would pass the next check with an empty list, so its own
          // name has to turn up first.
          expect(own).toContainEqual(expect.stringContaining(writers[at] ?? ''))
          expect((own as string[]).filter((text) => !told.has(text))).toEqual([])
        }

        const ids = [...new Set(ops.map((op) => op.sourceId))]
        const titles = getTitleSuggestionsByIds(index, ids)
        const transcripts = getTranscriptsByIds(index, ids)
        const labels = getRecordingLabelsByIds(index, ids)
        // A recording without any op would otherwise drop out of the loop unnoticed.
        expect(ids).toHaveLength(4)
        for (const id of ids) {
          const { title, words, tags, note } = replay(ops.filter((op) => op.sourceId === id))
          const [titleRow, wordsRow, labelsRow] = [titles.get(id), transcripts.get(id), labels.get(id)]
          // A failed attempt takes the machine's title away here, and the phone isn't told.
          if (title.user || titleRow?.status === 'ready')
            expect([titleRow?.userEdited, titleRow?.suggestedTitle]).toEqual([
              title.user !== '',
              title.user || title.machine,
            ])
          // An empty string means that no text of the user's stands: the row mustn't be marked as
          // edited then, and the machine's latest text is expected.
          expect([wordsRow?.userEdited, wordsRow?.text]).toEqual([
            words.user !== '',
            words.user || words.machine,
          ])
          expect([labelsRow?.tags.toSorted(), labelsRow?.note]).toEqual([tags, note])
        }
      } finally {
        index.close()
      }
    }),
  (SECONDS + 120) * 1000,
)
