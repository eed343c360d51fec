/*
 * Drives the whole window in a browser to check how notes are sent, linked, imported, undone,
 * synced and exported. A test sets the server's replies by method and path, presses what a user
 * would press, and compares the text on the page and the requests in server.edits, where reads
 * don't appear. holdNext keeps an answer back until the function it returns is called, so that
 * something can happen during the wait; refuseNext makes a request fail with the message "No".
 * Replies have to be set before the press that asks for them.
 */
import { afterEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { ApiAppleNote } from '#shared/appleNote.ts'
import type { StoredSettings } from '#shared/settings.ts'
import { SETTINGS_EVENT, sayOnWindow } from '../../data/windowEvents.ts'
import { openWindow } from '../../testing/openWindow.tsx'
import { wireRecording, wireWords } from '../../testing/recordings.ts'
import { dismissNotesNews } from './sendToNotesCommand.ts'

// The news about sent notes and the chosen Settings tab outlast a window, so without this one test
// could meet what another left behind.
afterEach(() => {
  dismissNotesNews()
  localStorage.removeItem('pellucrane.settingsTab')
})

const button = (name: string | RegExp) => page.getByRole('button', { name })
const item = (name: string | RegExp) => page.getByRole('menuitem', { name })
/**
 * A locator looks the element up anew at each use, so this one serves for alerts that come and go.
 */
const alert = page.getByRole('alert')

/**
 * Three tracks with words, so that each of them has something to send.
 */
const SUNG = ['A', 'B', 'C'].map((id) =>
  wireRecording({ id, title: `Song ${id}`, suggestedTitle: `Song ${id}`, transcript: wireWords('Home') }),
)

const BESIDE = 'You had changed this note in Notes, so a new one was made beside it.'

test('the open track is sent once, and what went wrong stands beside it', async () => {
  const { server } = await openWindow({}, SUNG)
  // An edit is an array of path and body; as a string its parts are joined by commas, so the path
  // can be searched for.
  const sent = () => server.edits.filter((edit) => String(edit).includes('export-note'))
  const silent = { audio: 'failed', audioError: 'too large' }
  server.replies['POST recordings/A/export-note'] = { ok: true, ...silent, besideChanged: true }
  // Held back so that the menu can be opened a second time while the note is still on its way.
  const answer = server.holdNext('recordings/A/export-note')
  await userEvent.click(button('Memo actions'))
  await userEvent.click(item('Send to Notes'))
  await userEvent.click(button('Memo actions'))
  // The disabled item is what keeps the same track from being sent twice; the single request
  // counted below bears that out.
  await expect.element(item('Sending to Notes…')).toHaveAttribute('data-disabled')
  answer()
  await expect.element(item('Added to Notes')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(alert).toHaveTextContent(`Audio couldn't be attached; the text is in Notes. ${BESIDE}`)
  expect(sent()).toEqual([['recordings/A/export-note', null]])

  server.refuseNext('recordings/A/export-note')
  await userEvent.click(button('Memo actions'))
  // The pattern fits the item whether it says "Send to Notes" or "Added to Notes", but not
  // "Sending to Notes…", which ends in an ellipsis.
  await userEvent.click(item(/Notes$/))
  await expect.element(alert).toHaveTextContent('No')
})

test('words that couldn’t be saved aren’t said to be in Notes', async () => {
  const { server } = await openWindow({}, SUNG)
  await userEvent.click(page.getByLabelText('Lyrics, click to edit'))
  await userEvent.keyboard('Oh, ')
  // With the save refused, sending must stop before it asks for the note, or Notes would get the
  // words from before the typing.
  server.replies['PUT recordings/A/transcript'] = new Response(null, { status: 500 })
  await userEvent.click(button('Memo actions'))
  await userEvent.click(item('Send to Notes'))
  await expect.element(page.getByText('What you typed isn’t saved yet.')).toBeVisible()
  expect(String(server.edits)).not.toContain('export-note')
})

test('of several tracks the list says which one failed, until that has been read', async () => {
  const { server } = await openWindow({}, SUNG)
  server.replies['POST recordings/A/export-note'] = { ok: true, besideChanged: true }
  server.replies['POST recordings/C/export-note'] = { ok: true }
  server.refuseNext('recordings/B/export-note')
  // Selects all three tracks. The right click then lands on a selected row, so the menu acts on
  // the whole selection and not on B alone.
  await userEvent.keyboard('{Meta>}a{/Meta}')
  const row = document.querySelector('[data-id="B"]')
  await userEvent.click(row as Element, { button: 'right' })
  await userEvent.click(item('Send to Notes'))
  // A and C went through, which makes 2, and B is named with its reason. The remark at the end
  // comes from A's answer alone.
  const news = page.getByText(`2 added to Notes. Could not send “Song B”: No. ${BESIDE}`)
  await expect.element(news).toBeVisible()
  await userEvent.click(button('Dismiss'))
  await expect.element(news).not.toBeInTheDocument()
})

/**
 * Holds only the fields that these tests need, hence the cast. There is no snippet, so the preview
 * falls back to the body text. The link points to recording A, where the origin "auto" makes it a
 * suggestion.
 */
const note = (id: string, origin: 'auto' | 'user') =>
  ({
    id,
    title: `Note ${id}`,
    bodyText: 'low tide',
    links: [{ targetKind: 'recording', targetId: 'A', origin, score: null }],
  }) as ApiAppleNote

test('a suggested note is confirmed in its place, and the last one unlinked takes the section away', async () => {
  const { server } = await openWindow({}, SUNG)
  server.replies['GET recordings/B/apple-notes'] = { notes: [] }
  server.replies['GET recordings/A/apple-notes'] = { notes: [note('1', 'auto'), note('2', 'user')] }
  server.replies['POST apple-notes/1/links'] = { note: note('1', 'user') }
  for (const id of ['1', '2']) server.replies[`DELETE apple-notes/${id}/links`] = { note: note(id, 'user') }
  const linked = page.getByRole('region', { name: 'Linked Apple Notes' })
  const titles = () => linked.getByRole('listitem').elements()
  // A was already open before the replies above were set. Going to B and back makes the panel
  // fetch A's notes again, and B shows on the way that no notes means no section.
  await userEvent.click(document.querySelector('[data-id="B"]') as Element)
  await expect.element(linked).not.toBeInTheDocument()
  await userEvent.click(document.querySelector('[data-id="A"]') as Element)
  await expect.element(linked.getByText('Suggested')).toBeVisible()

  // The failure leaves an alert in the panel, so that the confirmation after it can show that a
  // new action clears the old error.
  server.refuseNext('apple-notes/1/show')
  await userEvent.click(linked.getByText('Note 1'))
  await expect.element(alert).toHaveTextContent('No')
  await userEvent.click(button('Confirm link'))
  await expect.element(linked.getByText('Suggested')).not.toBeInTheDocument()
  await expect.element(alert).not.toBeInTheDocument()
  // The confirmed note is still first, and its text is title and preview with no "Suggested"
  // between them.
  expect(titles().map(({ textContent }) => textContent)).toEqual(['Note 1low tide', 'Note 2low tide'])
  // Once note 1 is gone, note 2 stands under the pointer. If the second press of the double click
  // counted, it would unlink that one too and leave none.
  await userEvent.dblClick(button('Unlink note').first())
  await expect.poll(titles).toHaveLength(1)
  await userEvent.click(button('Unlink note'))
  await expect.element(linked).not.toBeInTheDocument()
})

test('a track is found by the lyrics that stand in a note about it', async () => {
  const { server, hasRows } = await openWindow({}, SUNG)
  server.replies['GET apple-notes/linked-text'] = { texts: { B: 'The Quay\nCafé by the low tide' } }
  const search = page.getByLabelText('Search recordings')
  // Neither text matches alone: "Song" is in the title of B and "Café" in its linked note. The
  // search has to join the two and look past accents and capitals.
  await userEvent.fill(search, 'cafe song')
  await hasRows(1)
  expect(document.querySelector('[data-id]')).toHaveAttribute('data-id', 'B')
  await userEvent.clear(search)
})

/**
 * With steps of 50, 120 notes need three requests, of 50, 50 and 20, so a test can break in
 * between them. All start out ticked.
 */
const CANDIDATES = Array.from({ length: 120 }, (_, at) => ({
  noteId: `n${at}`,
  title: `Note ${at}`,
  firstLine: `Line ${at}`,
  secondLine: '',
  folder: 'iCloud / Notes',
  modifiedAt: null,
  score: 1,
  verdict: 'lyrics',
  ticked: true,
  removedBefore: false,
}))

/**
 * Opens Settings on the Sync tab. The replies are set between opening the window and opening
 * Settings, so they are there when the tab first asks.
 */
async function openNotesSettings(settings: StoredSettings = {}, recordings?: typeof SUNG) {
  const { server } = await openWindow(settings, recordings)
  server.replies['GET notes-import/candidates'] = { candidates: CANDIDATES, syncOn: true, step: 50 }
  server.replies['POST notes-import/import'] = { batchId: 'batch', imported: [], skipped: [] }
  sayOnWindow(SETTINGS_EVENT)
  await userEvent.click(page.getByRole('tab', { name: 'Sync' }))
  // Gives one pair for each import request, its number of notes and its batch, in the order they
  // were sent. Other edits yield an empty array, which flatMap drops.
  const steps = () =>
    server.edits.flatMap((edit) => {
      const [path, body] = edit as [string, { noteIds: string[]; batchId?: string }]
      return path === 'notes-import/import' ? [[body.noteIds.length, body.batchId]] : []
    })
  return { server, steps }
}

test('an import goes in steps of one batch, which one Undo takes back', async () => {
  const { server, steps } = await openNotesSettings()
  await userEvent.click(button('Find lyrics in Notes'))
  await userEvent.click(button('Import 120 (in steps of 50)'))
  // The reply's imported list is empty, so the 120 can't be counted from it; nothing is reported
  // as skipped either.
  await expect
    .element(page.getByText('Imported 120 notes as text-only tracks. Undo import removes them.'))
    .toBeVisible()
  // The first step has no batch yet: its id comes with the answer, and the later steps pass it on.
  // That puts all 120 notes in one batch, which a single undo can take back.
  expect(steps()).toEqual([
    [50, undefined],
    [50, 'batch'],
    [20, 'batch'],
  ])
  await userEvent.click(button('Back to Pellucrane').first())
  await userEvent.click(button('Pellucrane menu'))
  server.replies['POST notes-import/batches/batch/undo'] = { removed: ['note:1'], kept: ['note:2'] }
  server.replies['GET notes-import/batches/batch/changes'] = { unchanged: ['note:1'], changed: [{}] }
  // Holds the check for changes, which comes before the undo itself, so that the window can be
  // used in the meantime.
  const answer = server.holdNext('notes-import/batches/batch/changes')
  await userEvent.click(item('Undo Import'))
  await expect.element(page.getByText('Undoing Import…')).toBeVisible()
  // Notes may take seconds, and whoever has an idea meanwhile mustn't wait for that.
  await userEvent.click(button('Keep this recording'))
  await expect.poll(() => server.edits.at(-1)).toMatchObject(['recordings/labels', {}])
  answer()
  await expect.element(page.getByText('Undid Import but for 1 track changed since')).toBeVisible()
  // From the menu there is no question: the undo leaves changed tracks alone, and the message
  // counts the one that was kept.
  expect(server.edits.at(-1)).toEqual(['notes-import/batches/batch/undo', { removeChanged: false }])
})

test('an import of which all has changed is neither undone nor called so', async () => {
  const { server } = await openNotesSettings()
  await userEvent.click(button('Find lyrics in Notes'))
  await userEvent.click(button(/^Import 120/))
  await expect.element(page.getByText(/^Imported 120/)).toBeVisible()
  await userEvent.click(button('Back to Pellucrane').first())
  // With nothing unchanged, an undo that spares changed tracks would remove nothing. No undo
  // request may go out then, which the search through all edits confirms.
  server.replies['GET notes-import/batches/batch/changes'] = { unchanged: [], changed: [{}] }
  await userEvent.click(button('Pellucrane menu'))
  await userEvent.click(item('Undo Import'))
  await expect.element(page.getByText(/^Import wasn’t undone: .* stays/)).toBeVisible()
  expect(String(server.edits)).not.toContain('undo')
})

test('an import isn’t undone while words that were typed into it aren’t saved', async () => {
  const { server } = await openNotesSettings({}, SUNG)
  await userEvent.click(button('Find lyrics in Notes'))
  await userEvent.click(button(/^Import 120/))
  await expect.element(page.getByText(/^Imported 120/)).toBeVisible()
  await userEvent.click(button('Back to Pellucrane').first())
  server.replies['GET notes-import/batches/batch/changes'] = { unchanged: ['A'], changed: [] }
  // The server still counts A as unchanged, because the words typed into it can't be saved. An
  // undo on that ground would take the track and the new words with it, so the failed save has to
  // stop it.
  server.replies['PUT recordings/A/transcript'] = new Response(null, { status: 500 })
  await userEvent.click(page.getByLabelText('Lyrics, click to edit'))
  await userEvent.keyboard('Oh, ')
  await userEvent.click(button('Pellucrane menu'))
  await userEvent.click(item('Undo Import'))
  await expect.element(page.getByText(/^Import wasn’t undone: What you typed/)).toBeVisible()
  expect(String(server.edits)).not.toContain('undo')
})

test('notes that all become no tracks, as those imported in another window, are told of and still listed', async () => {
  const { server } = await openNotesSettings()
  // Both notes are skipped, each for its own reason, so there is no new track to report.
  server.replies['POST notes-import/import'] = {
    batchId: 'batch',
    imported: [],
    skipped: [
      { noteId: 'n0', reason: 'already_imported' },
      { noteId: 'n1', reason: 'no_words' },
    ],
  }
  server.replies['GET notes-import/candidates'] = {
    candidates: CANDIDATES.slice(0, 2),
    syncOn: true,
    step: 50,
  }
  await userEvent.click(button('Find lyrics in Notes'))
  await userEvent.click(button('Import 2'))
  const line = 'Left out: 1 imported already, 1 without words below the title.'
  // The exact match makes sure that no "Imported 0" stands before the reasons.
  await expect.element(page.getByText(line, { exact: true })).toBeVisible()
  await expect.element(button('Import 2')).toBeVisible()
})

test.each(['stopped', 'failed'])('what a %s import hasn’t reached stays to be chosen', async (how) => {
  const { server, steps } = await openNotesSettings()
  await userEvent.click(button('Find lyrics in Notes'))
  const answer = server.holdNext('notes-import/import')
  await userEvent.click(button(/^Import 120/))
  await expect.element(page.getByText('Importing… 0 of 120')).toBeVisible()
  // The first request is already held at this point, so it still succeeds. Stop keeps the second
  // from being sent, while the refusal lets it go out and fail. Either way 50 notes are in and 120
  // − 50 = 70 are left.
  if (how === 'stopped') await userEvent.click(button('Stop'))
  else server.refuseNext('notes-import/import')
  answer()
  const failure = how === 'failed' ? 'No. ' : ''
  await expect
    .element(page.getByText(`${failure}Imported 50 of 120; the rest are still in the list.`, { exact: true }))
    .toBeVisible()
  await expect.element(button('Import 70 (in steps of 50)')).toBeVisible()
  // A refused request is listed among the edits too, which makes two for the failed import and one
  // for the stopped one.
  expect(steps()).toHaveLength(how === 'failed' ? 2 : 1)
})

test('an import goes on while Settings is left, and says there how it went', async () => {
  const { server } = await openNotesSettings()
  // Gives the import a row among the recent ones, with live tracks, so that only the running
  // import can be why its undo is missing below.
  server.replies['GET notes-import/batches'] = {
    batches: [
      { batchId: 'batch', createdAt: '2026-03-05T12:00:00.000Z', count: 50, undoneAt: null, live: 50 },
    ],
  }
  const leave = () => userEvent.click(button('Back to Pellucrane').first())
  // The event opens Settings directly, without a way through the menu.
  const comeBack = () => sayOnWindow(SETTINGS_EVENT)
  await userEvent.click(button('Find lyrics in Notes'))
  const answer = server.holdNext('notes-import/import')
  await userEvent.click(button(/^Import 120/))
  await leave()
  comeBack()
  await expect.element(page.getByText('Importing… 0 of 120')).toBeVisible()
  await expect.element(button('Find lyrics in Notes')).toBeDisabled()
  await expect.element(page.getByText(/^Imported 50 on/)).toBeVisible()
  // query looks once and doesn't wait, so the row has to be on the page first; the line above sees
  // to that.
  expect(button('Undo import').query()).toBeNull()
  await leave()
  // Meant for the second step: the first is already held and goes through when it is answered
  // next.
  server.refuseNext('notes-import/import')
  answer()
  await userEvent.click(button('Pellucrane menu'))
  // The menu offers the undo once the import has ended. Waiting for it here means that Settings is
  // opened again only after the failure, with nobody there to see it happen.
  await expect.element(item('Undo Import')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  comeBack()
  await expect
    .element(page.getByText('No. Imported 50 of 120; the rest are still in the list.'))
    .toBeVisible()
  await expect.element(button('Import 70 (in steps of 50)')).toBeVisible()
  await expect.element(button('Undo import')).toBeVisible()
  await leave()
  comeBack()
  await expect.element(button('Undo import')).toBeVisible()
  // The outcome was shown on the visit before and isn't repeated, while the undo stays on offer.
  expect(page.getByText('still in the list').query()).toBeNull()
})

test('an import is taken back with the user’s changes only when that was asked twice', async () => {
  const { server } = await openWindow()
  const track = (noteId: string, change: string) => ({
    sourceId: `note:${noteId}`,
    noteId,
    title: `Song ${noteId}`,
    changes: [change],
  })
  server.replies['GET notes-import/batches'] = {
    batches: [{ batchId: 'b', createdAt: '2026-03-05T12:00:00.000Z', count: 3, undoneAt: null, live: 3 }],
  }
  server.replies['GET notes-import/batches/b/changes'] = {
    unchanged: ['note:1'],
    changed: [track('2', 'text edited'), track('3', 'recorded on')],
  }
  server.replies['POST notes-import/batches/b/undo'] = { removed: ['note:1', 'note:2'], kept: ['note:3'] }
  sayOnWindow(SETTINGS_EVENT)
  await userEvent.click(page.getByRole('tab', { name: 'Sync' }))
  const answer = server.holdNext('notes-import/batches/b/changes')
  await userEvent.dblClick(button('Undo import'))
  await expect.element(page.getByText('Checking the import…')).toBeVisible()
  answer()
  // An Enter pressed at once would keep both changed tracks, as this button has the focus.
  await expect.element(button('Keep these 2')).toHaveFocus()
  await expect.element(page.getByText('Song 2: text edited')).toBeVisible()
  // To the button before, where a finger rests on the key.
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}{Enter>9/}')
  // Enter is held for nine keydowns, of which only the first counts: it leads to the second
  // question, and the repeats are dropped. The question speaks of 1 track though two were changed;
  // the reply set above keeps note:3, the one recorded on.
  await expect.element(page.getByText('Remove 1 tracks with your changes?')).toBeVisible()
  expect(server.edits).toEqual([])
  // The key was released in between, so this is a new press and not a repeat, and it answers the
  // second question.
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('Removed 2 imported tracks; kept 1.')).toBeVisible()
  expect(server.edits).toEqual([['notes-import/batches/b/undo', { removeChanged: true }]])
})

test('only a tick of the user’s own tells the app what is lyrics', async () => {
  const { server } = await openNotesSettings()
  await userEvent.click(button('Find lyrics in Notes'))
  await userEvent.click(button('Select none'))
  await expect.element(button('Import 0')).toBeDisabled()
  // Neither "Select none" nor "Select all" may send anything, though they change 120 ticks; the
  // single edit expected at the end is the one made by hand.
  await userEvent.click(button('Select all'))
  await userEvent.click(page.getByRole('checkbox', { name: /^Line 3 / }))
  await expect.element(button(/^Import 119/)).toBeEnabled()
  await expect.poll(() => server.edits).toEqual([['apple-notes/n3/lyrics', { override: 'not' }]])
})

test('a tick that is on its way is still there once all notes are shown', async () => {
  const { server } = await openNotesSettings()
  await userEvent.click(button('Find lyrics in Notes'))
  // Keeps the untick unsaved while all notes are asked for, which is when a fresh list could bring
  // the old tick back.
  const answer = server.holdNext('apple-notes/n3/lyrics')
  await userEvent.click(page.getByRole('checkbox', { name: /^Line 3 / }))
  await userEvent.click(button('Show all notes'))
  // This is the list as the server would give it once the untick is saved: n3 is off, so 120 − 1 =
  // 119 can be imported.
  server.replies['GET notes-import/candidates'] = {
    candidates: CANDIDATES.map((known) => ({ ...known, ticked: known.noteId !== 'n3' })),
    syncOn: true,
    step: 50,
  }
  answer()
  await expect.element(button('Show all notes')).not.toBeInTheDocument()
  await expect.element(button(/^Import 119/)).toBeVisible()
})

test('showing all notes leaves alone what was chosen', async () => {
  const { server } = await openNotesSettings()
  // Sets how many candidates the next search finds, counted from the first.
  const offer = (count: number) => {
    const candidates = CANDIDATES.slice(0, count)
    server.replies['GET notes-import/candidates'] = { candidates, syncOn: true, step: 50 }
  }
  offer(3)
  await userEvent.click(button('Find lyrics in Notes'))
  await userEvent.click(button('Select none'))
  offer(4)
  await userEvent.click(button('Show all notes'))
  // The first three stay unticked as the user left them. The fourth is new in the longer list and
  // comes with its own tick, which makes 1.
  await expect.element(button('Import 1')).toBeVisible()
})

test('a sync that fails while Settings is left says so there', async () => {
  const { server } = await openNotesSettings()
  server.replies['POST apple-notes/sync'] = Response.json({ error: 'Notes is closed.' }, { status: 500 })
  const answer = server.holdNext('apple-notes/sync')
  await userEvent.click(button('Sync now'))
  await userEvent.click(button('Back to Pellucrane').first())
  sayOnWindow(SETTINGS_EVENT)
  // The tab was closed and opened again while the answer was held, so the running sync must be
  // known outside the tab.
  await expect.element(button('Syncing…')).toBeDisabled()
  await userEvent.click(button('Back to Pellucrane').first())
  // The failure arrives while Settings is closed and has to be kept until the tab is opened again.
  answer()
  sayOnWindow(SETTINGS_EVENT)
  await expect.element(alert).toHaveTextContent('Notes is closed.')
  await expect.element(button('Sync now')).toBeEnabled()
})

test('an export that failed while Settings was left says so there, once', async () => {
  const { server } = await openNotesSettings()
  server.replies['POST notes/export-lyrics'] = { state: 'running', total: 0 }
  // The start answers with a total of 0, so "7 of 800" can only come from asking for the status
  // afterwards.
  server.replies['GET notes/export-lyrics'] = { state: 'running', total: 800, done: 7 }
  await userEvent.click(button('Export all lyrics to Apple Notes'))
  await expect.element(page.getByText('Exporting 7 of 800…')).toBeVisible()
  const leaveAndComeBack = async () => {
    await userEvent.click(button('Back to Pellucrane').first())
    // Set only after Settings is left, so that the open panel doesn't poll the failure and show it
    // too early.
    server.replies['GET notes/export-lyrics'] = { state: 'failed', error: 'Notes is closed.' }
    sayOnWindow(SETTINGS_EVENT)
    await expect.element(button('Export all lyrics to Apple Notes')).toBeEnabled()
  }
  // The export was last seen running, so isAwaited is still true and the fetched failure is shown.
  // Showing it sets isAwaited to false, and on the second return the same failure is passed over.
  await leaveAndComeBack()
  await expect.element(page.getByText('Notes is closed.')).toBeVisible()
  await leaveAndComeBack()
  await expect.element(button('Find lyrics in Notes')).toBeEnabled()
  // A look without waiting, which is why the page is first awaited until its buttons can be used.
  expect(page.getByText('Notes is closed.').query()).toBeNull()
})

test('opening Settings doesn’t ask Notes for its folders until the user wants it read', async () => {
  const { server } = await openNotesSettings({ appleNotesFolder: 'iCloud / Songs' })
  const folder = page.getByLabelText('Apple Notes folder')
  server.replies['GET apple-notes/folders'] = { folders: ['iCloud / Notes'] }
  // The text of a select is that of its options run together. "iCloud / Notes" is missing although
  // the reply for it is ready, so the folders haven't been asked for; the saved folder is listed
  // all the same.
  await expect.element(folder).toHaveTextContent('All foldersiCloud / Songs')
  await expect.element(folder).toHaveValue('iCloud / Songs')
  // Refuses the request that follows the tick, which brings up the button for access. Pressing
  // that asks again and gets the list.
  server.refuseNext('apple-notes/folders')
  await userEvent.click(page.getByRole('checkbox', { name: 'Enable Apple Notes sync' }))
  await userEvent.click(button('Grant Notes access'))
  // The saved folder isn't in the server's list, yet it stays as an option and remains chosen.
  await expect.element(folder).toHaveTextContent('All foldersiCloud / NotesiCloud / Songs')
  await expect.element(folder).toHaveValue('iCloud / Songs')
})

test('a sync goes by what was chosen just before, and leads to the new lyrics it found', async () => {
  const { server } = await openNotesSettings()
  // Notes 1 and 2 are the candidates known before the sync.
  server.replies['GET notes-import/candidates'] = {
    candidates: CANDIDATES.slice(1, 3),
    syncOn: true,
    step: 50,
  }
  server.replies['POST apple-notes/sync'] = { ok: true, notesUpserted: 7, attachmentsSaved: 1 }
  const answer = server.holdNext('apple-notes/sync')
  await userEvent.click(page.getByRole('checkbox', { name: 'Enable Apple Notes sync' }))
  await userEvent.click(button('Sync now'))
  await expect.poll(() => server.edits).toContainEqual(['apple-notes/sync', null])
  // The sync was pressed right after the tick, so the setting must have been saved before the sync
  // request was sent.
  expect(server.settings.appleNotesSyncEnabled).toBe(true)
  // After the sync the candidates are notes 0 to 3. Two of them, 0 and 3, weren't there before,
  // hence "2 new", while the review lists all 4.
  server.replies['GET notes-import/candidates'] = {
    candidates: CANDIDATES.slice(0, 4),
    syncOn: true,
    step: 50,
  }
  answer()
  await expect.element(page.getByText('Synced 7 note(s), saved 1 attachment(s).')).toBeVisible()
  await expect.element(page.getByText('Found 2 new notes that look like lyrics.')).toBeVisible()
  await userEvent.click(button('Review…'))
  await expect.element(page.getByText('Found 4 notes that look like lyrics.')).toBeVisible()
  // Opening the review uses up the hint, so its button goes.
  await expect.element(button('Review…')).not.toBeInTheDocument()
})
