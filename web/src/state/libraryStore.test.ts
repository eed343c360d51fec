/*
 * Runs a real LibraryStore against a made-up server on a fake clock, and checks what is left on
 * screen, on the server and on the undo stack when edits, refreshes, full loads and undos overlap.
 * Each test opens the store through `openLibrary`, whose first full load is already counted, so
 * `server.lists` starts at 1. `settle` lets promise chains run out, while moving the clock on sets
 * off the regular refresh and the retries. Where the order matters, `holdNext` keeps one answer
 * back until the function it returned is called, so that something else can happen between a
 * request and its answer.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { ApiRecording } from '#shared/apiRecording.ts'
import { madeUpServer } from '../testing/madeUpServer.ts'
import { wireRecording, wireWords } from '../testing/recordings.ts'
import { LIBRARY_REFRESH_MS, LibraryStore } from './libraryStore.ts'
import { reprocess } from './reprocess.ts'

/** Lets everything that needs no clock come to its end. */
const settle = () => vi.advanceTimersByTimeAsync(0)

const recordingsOf = (...ids: string[]) => ids.map((id) => wireRecording({ id }))

/**
 * The fake clock and the two globals have to be in place before `start`, which sets its interval
 * and adds its listeners at once. `hidden` must be false, or unforced refreshes would return
 * without asking for a list.
 */
async function openLibrary(recordings: ApiRecording[] = recordingsOf('A', 'B')) {
  vi.useFakeTimers()
  vi.stubGlobal('window', new EventTarget())
  vi.stubGlobal('document', Object.assign(new EventTarget(), { hidden: false }))
  const server = madeUpServer(recordings)
  const store = new LibraryStore()
  const stop = store.start()
  // Stopping comes first, because the store's interval belongs to the fake clock and has to be
  // cleared there.
  onTestFinished(() => {
    stop()
    vi.useRealTimers()
  })
  // Ends the first full load. Until the status is 'ready', `refresh` returns without doing
  // anything.
  await settle()
  // Looks the record up anew at every call, since a change puts a new object into the state and
  // one kept from earlier would go on showing the old values.
  const record = (id: string) => store.value().state.recordings.find((known) => known.id === id)
  return { server, store, stop, record }
}

test('a slow refresh never undoes a fresh click', async () => {
  const { server, store, record } = await openLibrary()
  const answerList = server.holdNext('recordings')
  const refreshed = store.refresh()
  await settle()
  store.dispatch({ type: 'SET_TRIAGE', id: 'A', triage: 'keepers' })
  await settle()
  answerList()
  await refreshed
  // The three lists are the one at opening, the held one, and one more: the edit went out while
  // the held list was under way, so the count of sent edits no longer matched and the list was
  // asked for again.
  expect([record('A')?.tags, server.lists]).toEqual([['Keepers'], 3])
})

test('a refresh waits for an edit that is still on its way', async () => {
  const { server, store, record } = await openLibrary()
  const answerEdit = server.holdNext('recordings/labels')
  store.dispatch({ type: 'SET_TRIAGE', id: 'A', triage: 'keepers' })
  const refreshed = store.refresh({ force: true })
  await settle()
  // Still one list, because a refresh waits until the edits are settled before it asks for
  // anything. The click itself shows at once.
  expect([record('A')?.tags, server.lists]).toEqual([['Keepers'], 1])
  answerEdit()
  await refreshed
  expect([record('A')?.tags, server.lists]).toEqual([['Keepers'], 2])
})

test('edits arrive in the order in which they were made', async () => {
  const { server, store } = await openLibrary()
  const answerFirst = server.holdNext('recordings/labels')
  store.dispatch({ type: 'SET_TRIAGE', id: 'A', triage: 'keepers' })
  store.dispatch({ type: 'RENAME', id: 'A', title: 'Harbour' })
  store.dispatch({ type: 'SET_TRIAGE', id: 'A', triage: 'hold' })
  await settle()
  // Three changes were made, but the second and third stay in the queue until the first has its
  // answer.
  expect(server.edits).toHaveLength(1)
  answerFirst()
  await settle()
  // `knownTags` are the tags on screen just before the change, since the request is worked out
  // from the state at the time of the click. The last edit therefore names Keepers, although the
  // server hadn't yet confirmed it then.
  expect(server.edits).toEqual([
    ['recordings/labels', { items: [{ id: 'A', tags: ['Keepers'], knownTags: [] }] }],
    ['recordings/A/title', { title: 'Harbour' }],
    ['recordings/labels', { items: [{ id: 'A', tags: ['Hold'], knownTags: ['Keepers'] }] }],
  ])
})

// The refusal starts a full load, and that load waits for the edits still in the queue. The
// archiving of B has therefore reached the server before the list is read, and survives while the
// title falls back.
test('where an edit is refused, the window says so and shows what the server holds, later edits included', async () => {
  const { server, store, record } = await openLibrary()
  server.refuseNext('recordings/A/title')
  store.dispatch({ type: 'RENAME', id: 'A', title: 'Harbour' })
  store.dispatch({ type: 'ARCHIVE', ids: ['B'] })
  expect([record('A')?.title, record('B')?.trashed]).toEqual(['Harbour', true])
  await settle()
  expect([record('A')?.title, record('B')?.trashed]).toEqual(['Night drive', true])
  expect(store.value().state.loadStatus).toBe('ready')
  expect(store.value().unsaved).toMatch(/^The title “Harbour” wasn’t saved: ./)
  // Any change that has a request to send clears the message at once, without waiting for its
  // answer.
  store.dispatch({ type: 'SET_TRIAGE', id: 'A', triage: 'keepers' })
  expect(store.value().unsaved).toBeNull()
})

test('a refused edit is taken back too where the server has no news to send', async () => {
  const { server, store, record } = await openLibrary()
  server.refuseNext('recordings/labels')
  store.dispatch({ type: 'SET_TRIAGE', id: 'A', triage: 'keepers' })
  expect(record('A')?.tags).toEqual(['Keepers'])
  await settle()
  // The server's list is the same as at opening, so a comparison with the last list received would
  // find nothing new. The full load has to replace the records on screen all the same.
  expect([server.lists, record('A')?.tags]).toEqual([2, []])
})

test('whoever has a track open stays there when a change is refused', async () => {
  const { server, store } = await openLibrary()
  store.dispatch({ type: 'SELECT_RECORDING', id: 'B' })
  server.refuseNext('recordings/labels')
  store.dispatch({ type: 'SET_TRIAGE', id: 'B', triage: 'keepers' })
  await settle()
  expect(store.value().unsaved).toMatch(/wasn’t saved/)
  // `activeRecordingId` is kept because the load selects the open track again once the new list is
  // in. Otherwise the next key press could act on another track.
  expect(store.value().state.activeRecordingId).toBe('B')
})

test('a full load leaves open what is being typed, as long as it is listed', async () => {
  const { server, store } = await openLibrary()
  store.dispatch({ type: 'START_TITLE_EDIT', id: 'B' })
  store.dispatch({ type: 'REQUEST_TRASH', ids: ['A'] })
  store.reload()
  await settle()
  const { state } = store.value()
  // The question about A is closed by the load, while the title field stays open because B is
  // still listed. B also becomes the active recording, as what is being typed takes precedence
  // over what was open before.
  expect(state).toMatchObject({ titleEditingId: 'B', activeRecordingId: 'B', confirmation: null })

  // Without B in the list there is nothing to type into, so the edit ends and no track is selected
  // again.
  server.recordings = recordingsOf('A')
  store.reload()
  await settle()
  expect(store.value().state).toMatchObject({ titleEditingId: null, activeRecordingId: null })
})

test('a list from before a full load is dropped, whichever comes first', async () => {
  const { server, store, record } = await openLibrary()
  const answerOld = server.holdNext('recordings')
  const refreshed = store.refresh()
  await settle()
  server.recordings = recordingsOf('A')
  store.reload()
  await settle()
  // The full load has raised the load counter since this list was asked for, so the refresh finds
  // that its number is out of date and applies nothing.
  answerOld()
  await refreshed
  expect([record('A')?.id, record('B')]).toEqual(['A', undefined])
})

test('a refresh that brings nothing new redraws nothing, and one that does only what is new', async () => {
  const { server, store, record } = await openLibrary([
    wireRecording({ id: 'A', recordedAt: null }),
    wireRecording({ id: 'B' }),
  ])
  const redraw = vi.fn()
  store.subscribe(redraw)
  const before = store.value()
  const [a, b] = before.state.recordings
  // A clone has equal contents in new objects, so the test fails if records are told apart by
  // identity instead of by what they hold.
  server.recordings = structuredClone(server.recordings)
  await vi.advanceTimersByTimeAsync(LIBRARY_REFRESH_MS)
  expect([server.lists, redraw.mock.calls.length, store.value() === before]).toEqual([2, 0, true])

  server.recordings = server.recordings.map((sent) => (sent.id === 'B' ? { ...sent, note: 'In D' } : sent))
  window.dispatchEvent(new Event('focus'))
  await settle()
  // A keeps its very object and only B gets a new one, which lets a view skip the rows that didn't
  // change.
  expect([record('A') === a, record('B') === b, record('B')?.note]).toEqual([true, false, 'In D'])
  // The merge applies two actions, the recordings and the song groups, but both are reduced before
  // the listeners are told, hence one redraw.
  expect(redraw).toHaveBeenCalledTimes(1)
})

test('what the user has open holds refreshes back, but not those that a view insists on', async () => {
  const { server, store, stop } = await openLibrary()
  store.dispatch({ type: 'REQUEST_TRASH', ids: ['A'] })
  await vi.advanceTimersByTimeAsync(LIBRARY_REFRESH_MS)
  expect(server.lists).toBe(1)
  // `force` passes over an open question, a title being edited and a hidden page. It doesn't pass
  // over a library that isn't loaded.
  await store.refresh({ force: true })
  expect(server.lists).toBe(2)

  store.dispatch({ type: 'CANCEL_CONFIRM' })
  Object.assign(document, { hidden: true })
  await store.refresh()
  expect(server.lists).toBe(2)
  Object.assign(document, { hidden: false })
  document.dispatchEvent(new Event('visibilitychange'))
  await settle()
  expect(server.lists).toBe(3)

  // After `stop`, neither the focus event nor the interval may ask for another list, so the count
  // stays at 3.
  stop()
  window.dispatchEvent(new Event('focus'))
  await vi.advanceTimersByTimeAsync(LIBRARY_REFRESH_MS)
  expect(server.lists).toBe(3)
})

test('refreshes run one at a time; each that was insisted on gets a list of its own', async () => {
  const { server, store } = await openLibrary()
  const answerList = server.holdNext('recordings')
  // The first call starts a list at once and the second is dropped because one is under way. The
  // two forced calls wait, and when the first ends one of them starts while the other finds it
  // running and waits again. With the list from opening that makes 1 + 1 + 2 = 4.
  const runs = [
    store.refresh(),
    store.refresh(),
    store.refresh({ force: true }),
    store.refresh({ force: true }),
  ]
  await settle()
  expect(server.lists).toBe(2)
  answerList()
  await Promise.all(runs)
  expect(server.lists).toBe(4)
})

// A server that can't be reached isn't a refusal: nothing is taken back and no full load starts.
// The edits stay in the queue, and the regular refresh that falls due meanwhile waits behind them.
test('what is changed while the server is away is saved once it is back, in order', async () => {
  const { server, store } = await openLibrary()
  server.isGone = true
  store.dispatch({ type: 'RENAME', id: 'A', title: 'Harbour' })
  store.dispatch({ type: 'SET_TRIAGE', id: 'A', triage: 'keepers' })
  await vi.advanceTimersByTimeAsync(LIBRARY_REFRESH_MS)
  const changed = { loadStatus: 'ready', recordings: [{ title: 'Harbour', tags: ['Keepers'] }, {}] }
  expect(store.value().state).toMatchObject(changed)
  expect(server.edits).toEqual([])

  server.isGone = false
  // No new change or click is needed here: the queue tries again by itself within this second.
  await vi.advanceTimersByTimeAsync(1000)
  expect(server.edits).toEqual([
    ['recordings/A/title', { title: 'Harbour' }],
    ['recordings/labels', { items: [{ id: 'A', tags: ['Keepers'], knownTags: [] }] }],
  ])
  expect(store.value().state).toMatchObject(changed)
})

test('a library that can’t be reached is told in plain words, and loads by itself once it can', async () => {
  const { server, store } = await openLibrary()
  server.isGone = true
  store.reload()
  await settle()
  const missed = { loadStatus: 'error', loadError: expect.stringMatching(/^Can't reach Pellucrane/) }
  expect(store.value().state).toMatchObject(missed)
  // Even a forced refresh does nothing now, since the status is 'error'. Only the load's own retry
  // brings the library back.
  await store.refresh({ force: true })
  // Retries fall due at 3, 6 and 9 seconds and fail. They don't go through LOAD_START, so the
  // message stays on screen between them. The next one, at 12 seconds, lies within the 3 seconds
  // that are added below.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(store.value().state).toMatchObject(missed)
  server.isGone = false
  await vi.advanceTimersByTimeAsync(3000)
  expect(store.value().state.loadStatus).toBe('ready')
})

test('a Mac that has nothing to read has an empty library, but one that is on screen stays there', async () => {
  const { server, store } = await openLibrary()
  server.replies['GET recordings'] = Response.json({ error: 'No sources' }, { status: 503 })
  await store.refresh()
  expect(store.value().state).toMatchObject({ loadStatus: 'ready', recordings: [{ id: 'A' }, { id: 'B' }] })
  // The body of a Response can be read only once, so the second request needs a new one.
  server.replies['GET recordings'] = Response.json({ error: 'No sources' }, { status: 503 })
  store.reload()
  await settle()
  // A refresh treats the 503 as a failure and keeps the rows, but a full load takes it as an empty
  // library. The status is 'ready' rather than 'error', which is why the regular refresh can later
  // fill the list.
  expect(store.value().state).toMatchObject({ loadStatus: 'ready', recordings: [] })
  delete server.replies['GET recordings']
  await vi.advanceTimersByTimeAsync(LIBRARY_REFRESH_MS)
  expect(store.value().state.recordings).toHaveLength(2)
})

test('what another device changed replaces what was edited here before, but not under the hands', async () => {
  const edited = wireWords('My words', { userEdited: true, originalSegments: [{ t: 0, text: 'Heard' }] })
  const { server, store, record } = await openLibrary([wireRecording({ transcript: edited })])
  const shown = () => [
    record('A')?.title,
    record('A')?.transcript?.[0]?.text,
    record('A')?.originalTranscript?.[0]?.text,
  ]
  store.dispatch({ type: 'RENAME', id: 'A', title: 'Harbour' })
  store.dispatch({ type: 'UPDATE_TRANSCRIPT', id: 'A', transcript: [{ t: 0, text: 'My newer words' }] })
  // Marks A's words as being edited, which holds back its transcript and the original that goes
  // with it, but not its title.
  store.setEditedWords('A')
  await settle()
  server.recordings = [
    wireRecording({
      suggestedTitle: 'From the phone',
      transcript: wireWords('Typed on the phone', { userEdited: true }),
    }),
  ]
  await store.refresh({ force: true })
  expect(shown()).toEqual(['From the phone', 'My newer words', 'Heard'])

  store.setEditedWords(null)
  await store.refresh({ force: true })
  // Words and original are replaced together once the editing has ended, so that the original
  // never belongs to other words than those shown.
  expect(shown()).toEqual(['From the phone', 'Typed on the phone', 'Typed on the phone'])
})

test('a Keep with its reviewed mark is undone as one, and the server hears of it', async () => {
  const { server, store, record } = await openLibrary([wireRecording({ tags: ['demo'] })])
  expect([store.undo(), store.value().undoLabel, store.value().lastUndone]).toEqual([null, 'Undo', null])
  store.dispatch({ type: 'SET_TRIAGE', id: 'A', triage: 'keepers' })
  store.dispatch({ type: 'MARK_REVIEWED', id: 'A', reviewed: true })
  // The elements are evaluated from left to right: the label is read before the undo and `canUndo`
  // after it. That it is false by then proves that the two changes made a single step.
  expect([store.value().undoLabel, store.undo(), store.value().canUndo]).toEqual(['Undo Keep', 'Keep', false])
  expect(store.value().lastUndone).toEqual({ label: 'Keep', seq: 1 })
  expect(record('A')).toMatchObject({ tags: ['demo'], reviewed: false })
  await settle()
  expect(server.recordings).toMatchObject([{ tags: ['demo'], reviewed: false }])
})

test('an undone rename leaves a title as it was: the user’s own, or none of theirs', async () => {
  const { server, store, record } = await openLibrary([wireRecording()])
  const [before] = store.value().state.recordings
  for (const title of ['Harbour', 'Quay']) store.dispatch({ type: 'RENAME', id: 'A', title })
  store.undo()
  expect(record('A')).toMatchObject({ title: 'Harbour', titleUserEdited: true })
  store.undo()
  expect(record('A')).toMatchObject({ title: before?.title, suggestedTitle: null, titleUserEdited: false })
  await settle()
  // The first two edits are the renames themselves. Undoing Quay sends a rename that names the
  // title it takes back, while undoing Harbour sends a reset, because before it there was no title
  // of the user's to return to.
  expect(server.edits.slice(2)).toEqual([
    ['recordings/A/title', { title: 'Harbour', takesBack: 'Quay' }],
    ['recordings/A/title/reset', { title: 'Harbour' }],
  ])
})

test('a take that is renamed right after its song gets back the name that it had by then', async () => {
  const takeOf = {
    ...{ familyId: 'A', familyTitle: 'Quay', takeNumber: 2 },
    ...{ familyPresent: true, familyNamed: true },
  }
  const takeCalled = (suggestedTitle: string) => {
    const titleSuggestion = { userEdited: true } as ApiRecording['titleSuggestion']
    return wireRecording({ id: 'take:2', takeOf, suggestedTitle, titleSuggestion })
  }
  const { server, store, record } = await openLibrary([wireRecording(), takeCalled('Quay — Take 2')])
  const answerRename = server.holdNext('recordings/A/title')
  store.dispatch({ type: 'RENAME', id: 'A', title: 'Harbour' })
  await settle()
  // Renaming the takes along with their song is the server's work, so the test puts the new name
  // in place while the rename is held. The store asks for a list right after such a rename, and
  // that list waits for the rename's answer.
  server.recordings = [wireRecording(), takeCalled('Harbour — Take 2')]
  answerRename()
  await settle()
  store.dispatch({ type: 'RENAME', id: 'take:2', title: 'The slow one' })
  store.undo()
  // Without that extra refresh the undo would bring back “Quay — Take 2”, a name that the take no
  // longer had.
  expect(record('take:2')?.title).toBe('Harbour — Take 2')
})

test('the user’s names that one Re-process replaced come back as one step, after what was done meanwhile', async () => {
  const ids = Array.from({ length: 25 }, (_, n) => `song${n}`)
  const titleSuggestion = { userEdited: true } as ApiRecording['titleSuggestion']
  const { server, store } = await openLibrary([
    ...ids.map((id) => wireRecording({ id, suggestedTitle: `My ${id}`, titleSuggestion })),
    wireRecording({ id: 'A' }),
  ])
  const titles = () => store.value().state.recordings.map(({ title }) => title)
  const mine = titles()
  const analysis = { contentStyle: 'Sung', components: [], status: 'ready' }
  const result = { type: 'result', analysis, suggestedTitle: 'Harbour', titleOk: true }
  for (const id of [...ids, 'A']) {
    server.replies[`POST recordings/${id}/process`] = new Response(`${JSON.stringify(result)}\n`)
  }

  // Holding the last song keeps the run going while A is marked as a keeper, so that the two steps
  // overlap.
  const answerLast = server.holdNext('recordings/song24/process')
  const processed = reprocess([...ids, 'A'], store)
  await settle()
  store.dispatch({ type: 'SET_TRIAGE', id: 'A', triage: 'keepers' })
  server.recordings = server.recordings.map(({ id }) => wireRecording({ id, suggestedTitle: 'Harbour' }))
  answerLast()
  await processed
  expect(new Set(titles())).toEqual(new Set(['Harbour']))
  // The 25 names come back with one undo, and Keep comes off first although the run ended after
  // it.
  expect([store.undo(), store.undo(), store.value().canUndo]).toEqual(['Keep', 'Re-process', false])
  // A had no name of the user's, so there is none to put back and its new title stays.
  expect(titles()).toEqual(mine.with(-1, 'Harbour'))
})

test('a name that another window gives while a recording is processed anew isn’t taken back by an undo here', async () => {
  const titleSuggestion = { userEdited: true } as ApiRecording['titleSuggestion']
  const called = (suggestedTitle: string) => [wireRecording({ suggestedTitle, titleSuggestion })]
  const { server, store, record } = await openLibrary(called('Harbour'))
  const analysis = { contentStyle: 'Sung', components: [], status: 'ready' }
  // `titleUserEdited` says that Quay is a title some user typed, not a suggestion that replaced
  // Harbour. The run therefore leaves nothing on the undo stack.
  const result = { type: 'result', analysis, suggestedTitle: 'Quay', titleUserEdited: true, titleOk: true }
  server.replies['POST recordings/A/process'] = new Response(`${JSON.stringify(result)}\n`)
  server.recordings = called('Quay')
  await reprocess(['A'], store)
  expect(record('A')).toMatchObject({ title: 'Quay', titleUserEdited: true })
  expect(store.undo()).toBeNull()
})

test('an undo that the server refuses isn’t said to be done', async () => {
  const { server, store } = await openLibrary()
  store.dispatch({ type: 'RENAME', id: 'A', title: 'Harbour' })
  await settle()
  server.refuseNext('recordings/A/title/reset')
  store.undo()
  await settle()
  const { lastUndone, unsaved } = store.value()
  // The undo is announced at once and withdrawn when the server refuses it, so `lastUndone` goes
  // back to null.
  expect([lastUndone, unsaved]).toEqual([null, expect.stringMatching(/^Rename wasn’t undone: ./)])
})

test('an undo leaves the tags that others gave since', async () => {
  const { server, store, record } = await openLibrary([wireRecording({ tags: ['demo'] })])
  store.dispatch({ type: 'SET_TRIAGE', id: 'A', triage: 'keepers' })
  await settle()
  server.recordings = [wireRecording({ tags: ['Keepers', 'From the phone'] })]
  await store.refresh()
  store.undo()
  // The undo takes Keepers off the tags as they are now and doesn't put the old list back:
  // ['Keepers', 'From the phone'] becomes ['From the phone'], and demo, which was removed
  // elsewhere, stays away.
  expect(record('A')?.tags).toEqual(['From the phone'])
})

test('what was done to a words-only track is undone on the recording that has taken its place', async () => {
  const { server, store, record } = await openLibrary(recordingsOf('note:1', 'B'))
  store.dispatch({ type: 'SET_TRIAGE', id: 'note:1', triage: 'keepers' })
  store.dispatch({ type: 'RENAME', id: 'note:1', title: 'Harbour' })
  await settle()
  const [note] = server.recordings
  // The recording carries over the note's edited fields under another id, and `madeOn` is what
  // links it to the steps on the undo stack, which still name note:1.
  server.recordings = [wireRecording({ ...note, id: 'rec:1', madeOn: 'note:1' })]
  await store.refresh({ force: true })
  expect([store.undo(), store.undo()]).toEqual(['Rename', 'Keep'])
  await settle()
  expect(record('rec:1')).toMatchObject({ title: 'Night drive', tags: [] })
  expect(server.recordings).toMatchObject([{ id: 'rec:1', tags: [] }])
})

test('an undo that works on the server is followed by a refresh, or by a full load where it fails', async () => {
  const { server, store } = await openLibrary()
  // An entry with `run` is undone by the server. What `run` answers is added to the label, hence
  // “Import but for one” below.
  const importOf = (run: () => Promise<string>) => store.pushUndoEntry({ label: 'Import', inverse: [], run })
  importOf(async () => {
    server.recordings = recordingsOf('A')
    return ' but for one'
  })
  store.dispatch({ type: 'TOGGLE_CHECKBOX', id: 'A' })
  store.undo()
  await settle()
  // The tick on A is still there, because success is followed by a refresh. The failure further
  // down leads to a full load, which clears the selection, and `lastUndone` keeps the number 1 of
  // the undo that did work.
  expect(store.value()).toMatchObject({ visible: [{ id: 'A' }], state: { selectedIds: ['A'] } })
  importOf(() => Promise.reject(new Error('gone')))
  store.undo()
  await settle()
  expect(store.value()).toMatchObject({
    state: { selectedIds: [] },
    lastUndone: { label: 'Import but for one', seq: 1 },
    unsaved: 'Import wasn’t undone: gone',
  })
})

test('archiving asks first or not, as the user prefers at that moment', async () => {
  const { server, store } = await openLibrary()
  const { dispatch } = store.value()
  dispatch({ type: 'REQUEST_TRASH', ids: ['A', 'B'] })
  // While the question is open nothing has been archived, so there is nothing to undo yet.
  expect(store.value()).toMatchObject({ canUndo: false, state: { confirmation: { kind: 'trash_many' } } })
  dispatch({ type: 'CANCEL_CONFIRM' })
  // The preference is read with each dispatch, so the same request now archives straight away.
  store.askBeforeArchiving = false
  dispatch({ type: 'REQUEST_TRASH', ids: ['A', 'B'] })
  expect(store.value()).toMatchObject({
    undoLabel: 'Undo Archive',
    visible: [],
    state: { confirmation: null },
  })
  await settle()
  // Asking and cancelling sent nothing, and both recordings go out in one request.
  expect(server.edits).toEqual([['recordings/state', { ids: ['A', 'B'], state: 'trashed' }]])
})
