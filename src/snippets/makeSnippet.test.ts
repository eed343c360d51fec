/*
 * Cuts real clips with makeSnippet from audio that ffmpeg generates, then checks the files, the
 * clip's rows in the index and the parent's tags together. Before each test a fresh home gets a
 * twelve-second memo with a transcript and the tag Hold, and the tests open the index of that home
 * themselves. The first tests look at what a finished clip inherits. The later ones stop a cut by
 * an error or by a kill and expect either a whole clip or no trace of one.
 */
import { mkdirSync, readdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import { indexIn, leftByKills } from '../../test/killed.ts'
import { stopClock } from '../../test/stoppedClock.ts'
import { probeFileFacts } from '../audio/fileFacts.ts'
import type { WritableIndex } from '../database/access.ts'
import { getRecordingLabelsByIds, setRecordingLabels } from '../database/labels.ts'
import { upsertTranscript } from '../database/machineTranscripts.ts'
import { listSnippets } from '../database/snippets.ts'
import { getTitleSuggestion } from '../database/titleSuggestions.ts'
import { getTranscript } from '../database/transcripts.ts'
import { updateUserTranscript } from '../database/userTranscripts.ts'
import { claim } from '../filesystem/claim.ts'
import { makeTempFolder, removeFolder, withTempFolder } from '../filesystem/tempFolder.ts'
import { SnippetSource } from '../library/sources/snippetSource.ts'
import { ffmpegBin } from '../runtime/binaries.ts'
import { runChild } from '../runtime/runChild.ts'
import { makeSnippet, type SnippetParent } from './makeSnippet.ts'

/**
 * Encoded once, then written out afresh for each test, so that no test can change the audio of
 * another.
 */
let sound: Buffer
beforeAll(() =>
  withTempFolder('pellucrane-sound-', async (folder) => {
    const path = join(folder, 'sound.m4a')
    // Twelve seconds of a sine tone. The length matters to the tests below: 2.5 to 10 fits into
    // it, while 8 to 20 runs past its end.
    await runChild(ffmpegBin(), ['-f', 'lavfi', '-i', 'sine=d=12', path])
    sound = readFileSync(path)
  }),
)

let home: string
let snippets: string
let parent: SnippetParent

const tagsOf = (index: WritableIndex, id: string) => getRecordingLabelsByIds(index, [id]).get(id)?.tags

beforeEach(() => {
  home = makeTempFolder('pellucrane-clips-')
  onTestFinished(() => removeFolder(home))
  snippets = join(home, 'snippets')
  const audioPath = join(home, 'memo.m4a')
  writeFileSync(audioPath, sound)
  // Noon by the local clock, and month 5 is June. The title's date is read by the local clock too,
  // so it comes out as 6/23/26 in whatever time zone the tests run.
  const recordedAt = new Date(2026, 5, 23, 12).toISOString()
  parent = { sourceId: 'memo-1', title: 'My Old', recordedAt, audioPath }

  const index = indexIn(home)
  // The lines lie just beside the edges of the range 2.5 to 10. Its start counts as inside and its
  // end doesn't, so the middle two are inherited.
  const segments = [
    { t: 2.4, text: 'too early' },
    { t: 2.5, text: 'first line' },
    { t: 9.999, text: 'last line' },
    { t: 10, text: 'too late' },
  ]
  upsertTranscript(index, {
    sourceId: 'memo-1',
    text: '',
    segments,
    words: [{ text: 'last', start: 9.8, end: 10.6 }],
    sampleStartSeconds: 0,
    sampleSeconds: 12,
    isPartial: false,
    transcribeBackend: 'whisper',
    transcribeModel: 'small',
    speechKind: 'lyrics',
    status: 'ready',
    error: null,
  })
  setRecordingLabels(index, [{ sourceId: 'memo-1', tags: ['Hold'] }])
  index.close()
})

/**
 * Vitest runs these handlers in reverse order, so the index is closed before the home that
 * beforeEach registered is removed.
 */
function openIndex() {
  const index = indexIn(home)
  onTestFinished(() => {
    index.close()
  })
  return index
}

test('a clip is a kept recording of its own, with the words of its range', async () => {
  stopClock()
  const index = openIndex()
  const { snippet, audioPath, ...cut } = await makeSnippet(index, parent, 2.5, 10, snippets)
  const { sourceId } = snippet
  const title = 'clip from "My Old" | 6/23/26'
  // Everything else in the result is compared as a whole, so a field added to SnippetCutResult
  // fails here until it is expected.
  expect(cut).toEqual({ streamCopied: true, inheritedSegments: 2, title })
  expect((await probeFileFacts(audioPath)).durationSeconds).toBeCloseTo(7.5, 1)
  // The length is exact here, unlike the probed one above, because the sidecar holds the range
  // that was asked for: 10 - 2.5 = 7.5.
  expect(await new SnippetSource(snippets).listRecordings()).toMatchObject([
    { sourceId, title, durationSeconds: 7.5, recordedAt: snippet.createdAt, resolvedBackupPath: audioPath },
  ])

  // Times count from the clip's start, so 9.999 becomes 7.499. The word starts at 9.8, inside the
  // range, and is kept, but its end is held to 10 instead of 10.6, which gives 7.3 to 7.5. The
  // model field carries the parent's id.
  expect(getTranscript(index, sourceId)).toMatchObject({
    text: 'first line\nlast line',
    segments: [
      { t: 0, text: 'first line' },
      { t: 7.499, text: 'last line' },
    ],
    words: [{ text: 'last', start: 7.3, end: 7.5 }],
    speechKind: 'lyrics',
    transcribeBackend: 'inherited',
    transcribeModel: 'memo-1',
    userEdited: false,
  })
  expect(getTitleSuggestion(index, sourceId)).toMatchObject({
    originalTitle: title,
    suggestedTitle: null,
    status: 'skipped_semantic',
  })
  expect(getRecordingLabelsByIds(index, [sourceId]).get(sourceId)).toMatchObject({
    tags: ['Keepers'],
    reviewed: true,
  })
  // Hold survives because storeSnippet reads the parent's tags first and writes them back with the
  // new one behind them.
  expect(tagsOf(index, 'memo-1')).toEqual(['Hold', 'Mined'])
})

test('corrected words stay corrected, a mined recording is marked once, and one without words gives none', async () => {
  const index = openIndex()
  // The line at 8 falls outside the range, which leaves the blank one at the end, where
  // withoutBlankEnds drops it.
  updateUserTranscript(index, 'memo-1', [
    { t: 3, text: 'as I sang it', chords: 'Am', marks: [] },
    { t: 3, text: '' },
    { t: 8, text: 'another verse' },
  ])
  // In capitals on purpose: isMinedTag has to recognise this spelling too, or the parent would get
  // a second tag of the same meaning.
  setRecordingLabels(index, [{ sourceId: 'memo-1', tags: ['MINED'] }])
  // A start before the recording is raised to 0, so the line at 3 keeps its time.
  const { snippet } = await makeSnippet(index, parent, -1, 5, snippets)
  expect(snippet.startSeconds).toBe(0)
  expect(getTranscript(index, snippet.sourceId)).toMatchObject({
    segments: [{ t: 3, text: 'as I sang it', chords: 'Am' }],
    userEdited: true,
  })
  expect(tagsOf(index, 'memo-1')).toEqual(['MINED'])

  // The index has no transcript for memo-2, so storeSnippet writes none for the clip. A title of
  // blanks counts as no title.
  const silent = await makeSnippet(index, { ...parent, sourceId: 'memo-2', title: ' ' }, 0, 1, snippets)
  expect(silent).toMatchObject({ inheritedSegments: 0, title: 'clip | 6/23/26' })
  expect(getTranscript(index, silent.snippet.sourceId)).toBeNull()
})

test('a clip of a recording that got shorter meanwhile is as long as it sounds', async () => {
  const { snippet } = await makeSnippet(openIndex(), parent, 8, 20, snippets)
  // The cut ends far more than SLACK_SECONDS before 20, so makeSnippet takes the end from what was
  // written: 8 + 4 = 12.
  expect(snippet.endSeconds).toBeCloseTo(12, 1)
  expect(listSnippets(openIndex()).get(snippet.sourceId)).toEqual(snippet)
  const [listed] = await new SnippetSource(snippets).listRecordings()
  expect(listed?.durationSeconds).toBeCloseTo(4, 1)
})

test('a clip that fails leaves nothing behind', async () => {
  const index = openIndex()
  const fails = async (work: Promise<unknown>, message: string) => {
    await expect(work).rejects.toThrow(message)
    expect(readdirSync(snippets)).toEqual([])
    expect(listSnippets(index).size).toBe(0)
    expect(tagsOf(index, 'memo-1')).toEqual(['Hold'])
  }
  // A bad range is refused before makeSnippet creates the folder, so without this line readdirSync
  // would throw in the first check.
  mkdirSync(snippets)
  await fails(makeSnippet(index, parent, 3, 3, snippets), 'A snippet needs a positive range (got 3 to 3)')
  const gone = { ...parent, audioPath: join(home, 'gone.m4a') }
  await fails(makeSnippet(index, gone, 0, 1, snippets), 'Audio not found')
  // The title suggestion is the last thing that storeSnippet writes. When it fails, the snippet's
  // row, its transcript and both sets of labels are already written, and the transaction has to
  // take them back. The audio still has its partial name then, and the catch block removes it
  // along with the sidecar.
  index.exec('ALTER TABLE title_suggestions RENAME TO broken')
  await fails(makeSnippet(index, parent, 0, 1, snippets), 'no such table')
})

test('wherever the process is killed, there is a whole clip or none', async () => {
  const left = await leftByKills(home, (index) => makeSnippet(index, parent, 0, 5, snippets))
  // With an empty list the loop would look at home alone and prove nothing about kills.
  expect(left.length).toBeGreaterThan(5)
  for (const folder of [...left, home]) {
    const index = indexIn(folder)
    const listed = await new SnippetSource(join(folder, 'snippets')).listRecordings()
    // Only in home did the cut run to its end. In the other folders the listing, the index and the
    // parent's tags must agree that there is no clip.
    const whole = folder === home ? 1 : 0
    expect(listed).toHaveLength(whole)
    expect(listSnippets(index).size).toBe(whole)
    expect(tagsOf(index, 'memo-1')).toEqual(whole ? ['Hold', 'Mined'] : ['Hold'])
    index.close()
  }
})

test('what a killed process was cutting goes with the next clip, but not what another cuts now', async () => {
  mkdirSync(snippets)
  const names = ['.snip-old.part.m4a', 'snip-old.meta.json', '.snip-now.part.m4a', 'snip-now.meta.json']
  for (const name of names) writeFileSync(join(snippets, name), '{}')
  // A clock may jump while a clip is cut.
  const yesterday = Date.now() / 1000 - 86_400
  utimesSync(join(snippets, '.snip-now.part.m4a'), yesterday, yesterday)
  // While this claim is held, removeLeftovers can't get the lock of snip-now and passes it over,
  // however old its file looks. Nobody holds the lock of snip-old, so its partial file and sidecar
  // go.
  const release = claim(join(snippets, '.snip-now.lock'))
  await makeSnippet(openIndex(), parent, 0, 1, snippets)
  release?.()
  // Leaves out the new clip's own files: their names contain a UUID, whose first eight characters
  // stand between two dashes.
  expect(readdirSync(snippets).filter((name) => !/-\w{8}-/.test(name))).toEqual([
    '.snip-now.part.m4a',
    'snip-now.meta.json',
  ])
})
