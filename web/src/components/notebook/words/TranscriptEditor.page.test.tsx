/*
 * Drives the lyrics and chords editor in a browser page, through a window opened on a test server
 * that holds recordings and a log of edits. The usual path is a click on the shown words, which
 * opens the field, then keys, then Escape or a click elsewhere, which asks for the save. After
 * that the stored segments or the log are compared. Replies are refused, replaced or held back, so
 * that typing, undo, refreshes and changes from elsewhere meet in a known order. Waiting until the
 * words have the focus again, or polling the server, has to come before its state is read.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { isRecord } from '#shared/isRecord.ts'
import { openWindow } from '../../../testing/openWindow.tsx'
import { wireRecording, wireWords } from '../../../testing/recordings.ts'

/**
 * One line with chords and one without, at different times, so that a mix-up of lines, chords or
 * times shows in the comparisons.
 */
const FERRY = { t: 3, text: 'The ferry leaves at nine', chords: 'C' }
const QUAY = { t: 7, text: 'and I am on the quay' }
const transcript = wireWords('', { segments: [FERRY, QUAY] })

const openWords = () => openWindow({}, [wireRecording({ id: 'A', transcript }), wireRecording({ id: 'B' })])
type Server = Awaited<ReturnType<typeof openWindow>>['server']
/**
 * Looked up at each call, because some tests replace the server's list. It's undefined when A
 * isn't listed.
 */
const storedWords = (server: Server) => server.recordings.find(({ id }) => id === 'A')?.transcript?.segments
/**
 * Locators search the page at each use, so they can be shared although each test opens a window of
 * its own.
 */
const words = page.getByLabelText('Lyrics, click to edit')
const field = page.getByLabelText('Edit transcript')
const row = (id: string) => document.querySelector<HTMLElement>(`[data-id="${id}"]`) as HTMLElement

test('a misheard word is put right by a double click, with its chords in sight or not', async () => {
  const { server } = await openWords()
  // The browser selects the word under the pointer, and x counts from the left edge of the line's
  // element. It has to land on the last word, or another one would be replaced.
  await userEvent.dblClick(words.getByText('quay'), { position: { x: 130, y: 10 } })
  await userEvent.keyboard('shore{Escape}')
  await expect.element(words).toHaveFocus()
  // The time comes along from QUAY: an edit of the text must not touch it.
  const shore = { ...QUAY, text: 'and I am on the shore' }
  expect(storedWords(server)).toEqual([FERRY, shore])

  await userEvent.click(page.getByRole('button', { name: 'Edit with chords' }))
  await userEvent.dblClick(words.getByText('ferry'), { position: { x: 40, y: 10 } })
  // Tab leads from the first line's lyrics to the chords of the second, which had none. So FERRY
  // keeps its C, and both spaces in the new chords are stored.
  await userEvent.keyboard('train{Tab}Am  F{Escape}')
  await expect.element(words).toHaveFocus()
  expect(storedWords(server)).toEqual([
    { ...FERRY, text: 'The train leaves at nine' },
    { ...shore, chords: 'Am  F' },
  ])
  // The mode is kept in localStorage, so the tests that follow would otherwise start with chords.
  await userEvent.click(page.getByRole('button', { name: 'Edit as text' }))
})

test('a song that somebody wrote stands as they wrote it, and stays so around a letter that is typed', async () => {
  const lines = [
    'C(add9)      G',
    'Mr. Jones and me, tell each other',
    '',
    '  (let it go)',
    '',
    'A fairy tale',
  ]
  // The lines look like chords, an indented aside and blank lines. Being marked as the user's own,
  // they have to stay plain text.
  const segments = lines.map((text) => ({ t: 0, text }))
  const { server } = await openWindow({}, [
    wireRecording({ id: 'A', transcript: wireWords('', { segments, userEdited: true }) }),
  ])
  const shown = [...document.querySelectorAll('.lyric-line')]
  expect(shown.map(({ textContent }) => textContent)).toEqual(lines)
  const heights = shown.map((line) => line.getBoundingClientRect().height)
  // A set with a single 26 means that all six lines are equally high, the two empty ones included.
  // Those would collapse without the line break that LineText gives them.
  expect(new Set(heights)).toEqual(new Set([26]))
  getSelection()?.selectAllChildren(words.element())
  // Six lines give five single breaks when copied, with the empty ones neither lost nor doubled.
  expect(`${getSelection()}`).toBe(lines.join('\n'))
  getSelection()?.empty()

  // Index 2 is the first empty line, so the caret has to get into a line without any text.
  await userEvent.click(shown[2] as Element)
  await userEvent.keyboard('x{Escape}')
  await expect.element(words).toHaveFocus()
  // The other five lines must come back from the editor unchanged, down to the leading spaces.
  expect(storedWords(server)).toEqual(segments.with(2, { t: 0, text: 'x' }))
})

test('a chord stands over its syllable, to read and to edit', async () => {
  const line = 'In case you lost your way cold'
  // The line has 30 characters, so G7 gets 28 spaces before it and ends in the same column as the
  // last word.
  const segments = [{ t: 0, text: line, chords: 'G7'.padStart(line.length) }]
  await openWindow({}, [wireRecording({ id: 'A', transcript: wireWords('', { segments }) })])
  // Registered before the mode is switched, so that it's also cleared when a check fails.
  onTestFinished(() => localStorage.removeItem('kpl.transcriptViewMode'))
  await userEvent.click(page.getByRole('button', { name: 'Edit with chords' }))
  // A block can be wider than its text, so its own right edge says little. This goes down to the
  // last text node and measures that.
  const endOf = (element: Element | null) => {
    let last = element as Node
    while (last.lastChild) last = last.lastChild
    const text = document.createRange()
    text.selectNodeContents(last)
    return text.getBoundingClientRect().right
  }
  const over = endOf(document.querySelector('[data-caret="chord"]'))
  expect(endOf(document.querySelector('[data-caret="lyric"]'))).toBeCloseTo(over)
  await userEvent.click(words)
  expect(endOf(page.getByLabelText('Chords for line 1').element())).toBeCloseTo(over)
  expect(endOf(page.getByLabelText('Lyric line 1').element())).toBeCloseTo(over)
})

test('in a long song the line that is edited stays in place, with room for chords over every line or not', async () => {
  const segments = Array.from({ length: 300 }, (_, t) => ({ t, text: t % 5 ? `Line ${t}` : '' }))
  await openWindow({}, [
    wireRecording({ id: 'A', transcript: wireWords('', { segments, userEdited: true }) }),
  ])
  onTestFinished(() => localStorage.removeItem('kpl.transcriptViewMode'))
  await userEvent.click(page.getByRole('button', { name: 'Edit with chords' }))
  const line = page.getByText('Line 66', { exact: true })
  // Many lines lie above this one. If their heights changed when the editor opens, the differences
  // would add up and move it.
  line.element().scrollIntoView({ block: 'end' })
  const top = () => line.element().getBoundingClientRect().top
  const before = top()
  await userEvent.click(line)
  // With 0 digits the two may differ by less than half a pixel.
  expect(top()).toBeCloseTo(before, 0)
  await userEvent.keyboard('{Escape}')
  await expect.element(words).toHaveFocus()
  expect(top()).toBeCloseTo(before, 0)
})

test('nothing is sent without a change, and one request serves all who ask for it', async () => {
  const { server } = await openWords()
  await userEvent.click(words)
  await userEvent.keyboard('{Escape}')
  await userEvent.click(words)
  await userEvent.keyboard('{Control>}a{/Control}{Backspace}{Escape}')
  await expect.element(words).toBeInTheDocument()
  // The first visit changed nothing and must not be in the log. The second removed everything,
  // which is saved as an empty list, and once.
  expect(server.edits).toEqual([['recordings/A/transcript', expect.objectContaining({ segments: [] })]])
  await userEvent.click(words)
  await userEvent.click(row('B'))
  await expect.element(words).toBeInTheDocument()
  expect(server.edits).toHaveLength(1)
})

const UNSAVED = 'The words you typed aren’t saved yet. To see why, open “Night drive”.'

/** Refuses all words until the answered function is called. */
function refuseWords({ replies }: Server) {
  const path = 'PUT recordings/A/transcript'
  replies[path] = Response.json({ error: 'No' }, { status: 400 })
  return () => void delete replies[path]
}

test('Command-Z takes back words that are still on their way, not what was done before', async () => {
  const { server } = await openWords()
  server.replies['POST recordings/A/transcript/reset'] = { transcript }
  await userEvent.click(row('B'))
  // A step before the typing that could be undone as well. Command-Z below must not reach back to
  // it.
  await userEvent.click(page.getByRole('button', { name: 'Keep this recording' }))
  await userEvent.click(words)
  await userEvent.keyboard('One ')
  // Set up before the click that causes the save, so that the request is still unanswered when
  // Command-Z is pressed.
  const answer = server.holdNext('recordings/A/transcript')
  await userEvent.click(page.getByText(/^Recorded /))
  await userEvent.keyboard('{Control>}z{/Control}')
  await expect.element(page.getByText('Undoing Edit words…')).toBeVisible()
  answer()
  await expect.element(page.getByText('Undid Edit words')).toBeVisible()
  await expect.element(words).toHaveTextContent(/^The ferry/)
  // The save carried an id for its edit, and the undo has to name that same id.
  const { edit } = server.edits.flat().find((body) => isRecord(body) && body.edit) as { edit: string }
  expect(server.edits.at(-1)).toEqual(['recordings/A/transcript/reset', { edit, keepReplaced: false }])
})

test('words that are typed while an undo is under way aren’t taken for ones that somebody else has changed', async () => {
  const { server } = await openWords()
  server.replies['POST recordings/A/transcript/reset'] = { transcript }
  await userEvent.click(words)
  await userEvent.keyboard('One {Escape}')
  await expect.element(words).toHaveFocus()
  const answer = server.holdNext('recordings/A/transcript/reset')
  await userEvent.keyboard('{Control>}z{/Control}')
  await userEvent.click(words)
  await userEvent.keyboard('Two {Escape}')
  answer()
  await expect.element(words).toHaveFocus()
  // The second save has to start from the words that the undo brought back, not from those with
  // "One " in front, which the server no longer has.
  const sent = expect.objectContaining({ knownSegments: [FERRY, QUAY] })
  expect(server.edits.at(-1)).toEqual(['recordings/A/transcript', sent])
  expect(JSON.stringify(server.edits.at(-1))).toContain('Two')
})

test('a save that failed leaves the words open, also for who comes back later', async () => {
  const { server, says } = await openWords()
  const accept = refuseWords(server)
  await userEvent.click(words)
  // The click may put the caret anywhere in the text. Control and Home take it to the very
  // beginning.
  await userEvent.keyboard('{Control>}{Home}{/Control}Oh, {Escape}')
  await says('Not saved yet: No')
  // Typed without another click: after a failed save the field must still have the focus.
  await userEvent.keyboard('oh, ')
  await userEvent.click(row('B'))
  await says(UNSAVED)
  await userEvent.click(row('A'))
  await expect.element(field).toHaveTextContent('Oh, oh, The ferry')
  accept()
  await userEvent.click(row('B'))
  await expect.poll(() => storedWords(server)?.[0]?.text).toBe('Oh, oh, The ferry leaves at nine')
})

test('the keys belong to the list for whoever comes back while the words are being saved', async () => {
  const { server } = await openWords()
  await userEvent.click(words)
  await userEvent.keyboard('One ')
  const answer = server.holdNext('recordings/A/transcript')
  await userEvent.click(row('B'))
  await userEvent.click(row('A'))
  await expect.element(field).toBeInTheDocument()
  // The field is open again, yet the focus stays on the row, so that keys don't end up in the
  // words.
  await expect.element(row('A')).toHaveFocus()
  answer()
  await expect.element(words).toBeInTheDocument()
  // The shown words take the place of the field here, and must not draw the focus to them.
  await expect.element(row('A')).toHaveFocus()
})

test('Escape in a long song shows why it can’t be saved', async () => {
  // Enough lines to be taller than the window. The first one is edited, so a reason shown under
  // the words would be out of sight without scrolling.
  const segments = Array.from({ length: 100 }, () => QUAY)
  const { server } = await openWindow({}, [
    wireRecording({ id: 'A', transcript: wireWords('', { segments }) }),
  ])
  const accept = refuseWords(server)
  await userEvent.click(document.querySelector('.lyric-line') as Element)
  await userEvent.keyboard('Oh, {Escape}')
  const reason = page.getByText('Not saved yet: No')
  const bottom = () => reason.element().getBoundingClientRect().bottom
  await expect.poll(bottom).toBeLessThanOrEqual(window.innerHeight)
  accept()
  // No further letter is typed: Escape alone has to try the save again.
  await userEvent.keyboard('{Escape}')
  await expect.element(words).toHaveFocus()
})

test('whoever takes the words that were typed elsewhere gets the latest of them', async () => {
  const { server, says } = await openWords()
  // Changes the server's list directly, as another device would, so nothing of it appears in the
  // log of edits.
  const phoneWrites = (text: string) => {
    const newer = wireWords(text, { userEdited: true })
    server.recordings = [wireRecording({ id: 'A', transcript: newer })]
    return newer
  }
  // The refusal carries the words as they are now. They change once more before the button is
  // pressed, so taking them from this reply would show the older ones.
  const reply = { error: 'Changed', transcript: phoneWrites('Low tide') }
  server.replies['PUT recordings/A/transcript'] = Response.json(reply, { status: 409 })
  await userEvent.click(words)
  await userEvent.keyboard('Oh, {Escape}')
  await says('Low tide')
  phoneWrites('Low tide at nine')
  await userEvent.click(page.getByRole('button', { name: 'Use these instead' }))
  // The next refresh would bring them, too, but not so soon.
  await expect.element(words, { timeout: 10_000 }).toHaveTextContent('Low tide at nine')
})

test('whoever comes back while refused words are sent again types on', async () => {
  const { server, says } = await openWords()
  const accept = refuseWords(server)
  await userEvent.click(words)
  await userEvent.keyboard('{Control>}{Home}{/Control}One ')
  await userEvent.click(row('B'))
  await says(UNSAVED)
  accept()
  const answer = server.holdNext('recordings/A/transcript')
  // How many refused attempts came before isn't fixed, so only the difference counts.
  const sent = server.edits.length
  // The window's focus makes the app refresh and send the unsaved words again.
  window.dispatchEvent(new Event('focus'))
  await expect.poll(() => server.edits.length).toBe(sent + 1)
  await userEvent.click(row('A'))
  await userEvent.click(field)
  await userEvent.keyboard('{Control>}{Home}{/Control}two ')
  answer()
  // The held request was sent before "two " was typed, so only "One " arrives with it.
  await expect.poll(() => storedWords(server)?.[0]?.text).toBe('One The ferry leaves at nine')
  await userEvent.keyboard('three {Escape}')
  await expect.element(words).toHaveFocus()
  // "three " follows "two " directly: the answer to the earlier save neither rewrote the field nor
  // moved the caret.
  expect(storedWords(server)?.[0]?.text).toBe('two three One The ferry leaves at nine')
})

test('of unsaved words nothing is said once their track is gone, or others hold them', async () => {
  const { server, says, hasRows } = await openWords()
  const accept = refuseWords(server)
  await userEvent.click(words)
  await userEvent.keyboard('{Control>}{Home}{/Control}One ')
  await userEvent.click(row('B'))
  await says(UNSAVED)
  const [track, other] = server.recordings
  if (!track || !other) throw new Error('Two recordings are listed')
  server.recordings = [other]
  window.dispatchEvent(new Event('focus'))
  await hasRows(1)
  await expect.element(page.getByText(UNSAVED)).not.toBeInTheDocument()

  // The server's line holds all that was typed, and ", or ten" besides, so nothing is left to be
  // saved.
  const segments = [{ ...FERRY, text: 'One The ferry leaves at nine, or ten' }, QUAY]
  server.recordings = [{ ...track, transcript: wireWords('', { segments, userEdited: true }) }, other]
  // From here on a save would succeed. An unchanged count therefore means that none was sent, not
  // that one was refused.
  accept()
  const sent = server.edits.length
  window.dispatchEvent(new Event('focus'))
  await hasRows(2)
  await expect.element(page.getByText(UNSAVED)).not.toBeInTheDocument()
  expect([storedWords(server), server.edits.length]).toEqual([segments, sent])
})

test('each take keeps the words that were typed for it', async () => {
  // Makes B the second take of A, which gives one track with two tabs.
  const takeOf = { familyId: 'A', familyTitle: null, takeNumber: 2, familyPresent: true, familyNamed: true }
  const { server } = await openWindow({}, [wireRecording({ id: 'A' }), wireRecording({ id: 'B', takeOf })])
  const tab = (take: string) => page.getByRole('tab', { name: take })
  // While the server is gone no save gets through, so the words of both takes are unsaved at the
  // same time.
  server.isGone = true
  for (const take of ['Take 1', 'Take 2']) {
    await userEvent.click(tab(take))
    await userEvent.click(words)
    await userEvent.keyboard(`Sung in ${take}`)
  }
  await userEvent.click(tab('Take 1'))
  await expect.element(field).toHaveTextContent('Sung in Take 1')
  // Nothing is clicked after this. The waiting words have to be sent by themselves.
  server.isGone = false
  await expect.poll(() => storedWords(server)?.[0]?.text).toBe('Sung in Take 1')
})

test('words are saved while another app is in front, and typed on after that', async () => {
  const { server } = await openWords()
  await userEvent.click(words)
  await userEvent.keyboard('{Control>}{Home}{/Control}One ')
  const answer = server.holdNext('recordings/A/transcript')
  // The browser says it so, and the field stays the active one.
  document.activeElement?.dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
  // The test's own window may lose the focus at any moment, too, and saves then.
  await expect.poll(() => server.edits.length).toBeGreaterThan(0)
  await userEvent.keyboard('two ')
  answer()
  // Where the words end up depends on when the window lost its focus: the first save may hold "One
  // " alone or "One two " already.
  await expect.poll(() => storedWords(server)?.[0]?.text).toMatch(/^One .*The ferry leaves at nine$/)
  await userEvent.keyboard('three {Escape}')
  await expect.element(words).toHaveFocus()
  expect(storedWords(server)?.[0]?.text).toBe('One two three The ferry leaves at nine')
})

test('whoever writes for long has it saved under the typing hands', async () => {
  // Only intervals are faked, and before the window opens, so that the editor's own is among them.
  // Timeouts stay real, which polling relies on.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const { server } = await openWords()
  await userEvent.click(words)
  await userEvent.keyboard('{Control>}{Home}{/Control}One ')
  for (const [saved, typed] of [
    ['One ', 'two '],
    ['One two ', 'three '],
  ]) {
    // Moves the faked clock far enough for a save without Escape or a click elsewhere. The first
    // round stores "One ", the second "One two ".
    vi.advanceTimersByTime(15_000)
    await expect.poll(() => storedWords(server)?.[0]?.text).toBe(`${saved}The ferry leaves at nine`)
    await userEvent.keyboard(typed ?? '')
    await expect.element(field).toHaveTextContent(`${saved}${typed}The ferry`)
  }
})

test('what is typed is written down within a second, not with each letter, and at once when the page goes', async () => {
  await openWords()
  await userEvent.click(words)
  const kept = () => Object.entries(localStorage).filter(([place]) => place.startsWith('kpl.unsavedWords.'))
  // Exactly one entry is expected. Its key isn't fixed here, only the text within its value.
  const holding = (text: string) => [[expect.anything(), expect.stringContaining(text)]]
  // All at once, so that no second can pass.
  const type = (text: string) => document.execCommand('insertText', false, text)
  type(' now')
  // Nothing is awaited since the letters went in, so no timer can have run: an entry here would
  // mean a write with each letter.
  expect(kept()).toEqual([])
  await expect.poll(kept).toEqual(holding(' now'))
  type(' and then')
  window.dispatchEvent(new Event('pagehide'))
  // Read right after the event, because a page that goes away gives no later chance to write.
  expect(kept()).toEqual(holding(' now and then'))
  await userEvent.keyboard('{Escape}')
  // Once the server has the words, the copy in localStorage has to go.
  await expect.poll(kept).toEqual([])
})

test('what is pasted comes in its lines, and is taken back without what was typed', async () => {
  const { server } = await openWindow()
  await userEvent.click(words)
  await userEvent.keyboard('Typed ')
  const clipboardData = new DataTransfer()
  // A Windows line break and a Unicode line separator both have to split the text, which makes
  // three lines.
  clipboardData.setData('text/plain', 'one\r\ntwo\u2028three')
  // Offered as well, to show that the heading's markup doesn't get in.
  clipboardData.setData('text/html', '<h1>one</h1>')
  const paste = () =>
    document.activeElement?.dispatchEvent(
      new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
    )
  // The browser inserts nothing for an event made by a script, so what appears comes from the
  // editor's own paste handler.
  paste()
  // A single undo has to take back all three lines, and leave what was typed before.
  await userEvent.keyboard('{Control>}z{/Control}')
  await expect.element(field).toHaveTextContent(/^Typed$/)
  paste()
  await userEvent.keyboard('{Escape}')
  await expect.element(words).toHaveFocus()
  // The first pasted line goes on where the caret stood, and the others become lines of their own.
  expect(storedWords(server)?.map(({ text }) => text)).toEqual(['Typed one', 'two', 'three'])
})

test('neither a new recording nor a full load takes the words from under the hands', async () => {
  const { server, hasRows, says } = await openWords()
  await userEvent.click(words)
  await userEvent.keyboard('{Control>}{Home}{/Control}One')
  server.recordings = [
    wireRecording({ id: 'C', recordedAt: '2026-04-01T12:00:00.000Z' }),
    ...server.recordings,
  ]
  window.dispatchEvent(new Event('focus'))
  await hasRows(3)
  // Typed without a click after the list has grown to three, so the field must have kept its focus
  // and caret.
  await userEvent.keyboard(' two{Escape}')
  await expect.element(words).toHaveFocus()

  // The failed tag makes the app load the whole list again. That answer is held until there are
  // new words in the open field.
  server.refuseNext('recordings/labels')
  const answerList = server.holdNext('recordings')
  await userEvent.type(page.getByLabelText('Add tag'), 'Rain{Enter}')
  await says('Your last change wasn’t saved')
  await userEvent.click(words)
  await userEvent.keyboard('{Control>}{Home}{/Control}Now')
  answerList()
  // The tag disappears when the full load has arrived, so the keys that follow are typed after it.
  await expect.element(page.getByRole('button', { name: 'Remove tag Rain' })).not.toBeInTheDocument()
  await userEvent.keyboard(': {Escape}')
  // "Now" and ": " were typed on either side of the load and still stand together. No space was
  // typed after "two", hence "twoThe".
  await expect.poll(() => storedWords(server)?.[0]?.text).toBe('Now: One twoThe ferry leaves at nine')
})
