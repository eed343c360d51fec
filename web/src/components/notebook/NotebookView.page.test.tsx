import { expect, onTestFinished, test } from 'vitest'
import { cdp, page, userEvent } from 'vitest/browser'
import { SETTINGS_EVENT, sayOnWindow, TOGGLE_HELP_EVENT } from '../../data/windowEvents.ts'
import { openWindow } from '../../testing/openWindow.tsx'
import { wireRecording, wireWords } from '../../testing/recordings.ts'

const shownIds = (rows = '[data-id]') =>
  Array.from(document.querySelectorAll<HTMLElement>(rows), ({ dataset }) => dataset.id)

test('a new year takes away neither the list, nor the open track, nor a year that was picked', async () => {
  const memo = (id: string, year: number, tags: string[] = []) =>
    wireRecording({ id, tags, originalTitle: `Song ${id}`, recordedAt: `${year}-01-05T12:00:00.000Z` })
  const year = (name: string) => page.getByRole('button', { name, exact: true })
  const { server } = await openWindow({}, [memo('A', 2017), memo('B', 2017)])
  const receive = (...recordings: ReturnType<typeof memo>[]) => {
    server.recordings = recordings
    window.dispatchEvent(new Event('focus'))
  }
  const open = page.getByRole('heading', { name: 'Song A' })
  await expect.element(open).toBeInTheDocument()
  receive(...server.recordings, memo('C', 2018))
  await expect.poll(shownIds).toEqual(['C', 'A', 'B'])
  await expect.element(open).toBeInTheDocument()

  await userEvent.click(year('2017'))
  receive(...server.recordings, memo('D', 2019))
  await expect.element(year('2019')).toBeInTheDocument()
  expect(shownIds()).toEqual(['A', 'B'])

  // The year shown is gone, and the newest has nothing in the backlog.
  receive(memo('C', 2018), memo('E', 2020, ['Keepers']))
  await expect.poll(shownIds).toEqual(['C'])
  await userEvent.click(year('2020'))
  await expect.poll(shownIds).toEqual([])
})

test('a recording from a year to come keeps no other from being seen at first', async () => {
  const recordedAt = `${new Date().getFullYear() + 4}-05-05T12:00:00.000Z`
  await openWindow({}, [wireRecording({ id: 'Ahead', recordedAt }), wireRecording({ id: 'A' })])
  expect(shownIds()).toEqual(['A'])
  await expect
    .element(page.getByRole('button', { name: 'Show 1 recording from other dates' }))
    .toBeInTheDocument()
})

test('the list ends with how many are too old for it, but where all there are is listed', async () => {
  const { server } = await openWindow({}, [
    wireRecording({ id: 'A' }),
    wireRecording({ id: 'B', tags: ['Hold'] }),
  ])
  const list = page.getByRole('region', { name: 'Recording library' })
  const search = page.getByLabelText('Search recordings')
  await expect.element(list).not.toHaveTextContent('older memo')
  for (const [count, text] of [
    [1234, '1,234 older memos aren’t shown.'],
    [1, '1 older memo isn’t shown.'],
  ] as const) {
    server.notListed = count
    window.dispatchEvent(new Event('focus'))
    await expect.element(list).toHaveTextContent(text)
  }

  await userEvent.click(page.getByRole('button', { name: /^Held/ }))
  await expect.poll(shownIds).toEqual(['B'])
  await expect.element(list).not.toHaveTextContent('older memo')
  await userEvent.fill(search, 'harbour')
  await expect.element(list).toHaveTextContent('1 older memo isn’t shown.')
  await userEvent.clear(search)
  await userEvent.click(page.getByRole('button', { name: /^Backlog/ }))
})

test('what ends the list comes after its last row, not after those that are drawn so far', async () => {
  const count = 100
  const { server } = await openWindow(
    {},
    Array.from({ length: count }, (_, at) => wireRecording({ id: `${at}` })),
  )
  server.notListed = 5
  window.dispatchEvent(new Event('focus'))
  let rowsAbove: number | undefined
  await expect
    .poll(() => {
      if (document.body.textContent.includes('5 older memos')) rowsAbove ??= shownIds().length
      document.querySelector('li:last-child [data-id]')?.scrollIntoView()
      return rowsAbove
    })
    .toBe(count)
})

test('the days in the list are those of the time zone that the Mac is in now', async () => {
  const { send } = cdp() as { send: (command: string, given: object) => Promise<void> }
  const moveTo = (timezoneId: string) => send('Emulation.setTimezoneOverride', { timezoneId })
  onTestFinished(() => moveTo(''))
  await moveTo('America/New_York')
  await openWindow({}, [wireRecording({ id: 'A', recordedAt: '2026-03-06T01:30:00.000Z' })])
  const row = page.getByRole('list', { name: 'Voice memos' })
  await expect.element(row).toHaveTextContent('Mar 5')
  await moveTo('Europe/Lisbon')
  window.dispatchEvent(new Event('focus'))
  await expect.element(row).toHaveTextContent('Mar 6')
})

test('on January 1st a song of another year or chip is one press away', async () => {
  const named = (title: string) => ({ id: title, title, originalTitle: title })
  await openWindow({}, [
    wireRecording({ ...named('New text'), recordedAt: new Date().toISOString() }),
    wireRecording({ ...named('Paper boats'), recordedAt: '2019-03-05T12:00:00.000Z' }),
    wireRecording({ ...named('Tin roof'), recordedAt: '2019-03-05T12:00:00.000Z', tags: ['Keepers'] }),
  ])
  const list = page.getByRole('region', { name: 'Recording library' })
  const search = page.getByLabelText('Search recordings')
  const thisYear = new Date().getFullYear()
  expect(shownIds()).toEqual(['New text'])
  await userEvent.fill(search, 'paper BOATS')
  await expect.element(list).toHaveTextContent(`Nothing matches in ${thisYear}.`)
  await userEvent.click(page.getByRole('button', { name: 'Show 1 recording from other dates' }))
  await expect.poll(shownIds).toEqual(['Paper boats'])
  await expect.element(list).toHaveTextContent('Mar 5, 2019')

  await userEvent.click(page.getByRole('button', { name: 'Clear search' }))
  await expect.element(search).toHaveFocus()
  await expect.poll(shownIds).toEqual(['New text', 'Paper boats'])
  await expect.element(list).not.toHaveTextContent(`, ${thisYear}`)
  await userEvent.fill(search, 'roof')
  await expect.element(list).toHaveTextContent('Nothing under Backlog matches.')
  await userEvent.click(page.getByRole('button', { name: 'Show 1 recording under Keepers' }))
  await expect.poll(shownIds).toEqual(['Tin roof'])

  await userEvent.click(page.getByRole('button', { name: /^Backlog/ }))
  await userEvent.click(page.getByRole('button', { name: String(thisYear), exact: true }))
  await userEvent.click(search)
  await userEvent.keyboard('{Escape}')
  await expect.poll(shownIds).toEqual(['New text'])
  await userEvent.click(page.getByRole('button', { name: 'Show 1 recording from other dates' }))
  await expect.poll(shownIds).toEqual(['New text', 'Paper boats'])
})

test('any other filter begins with the first page, also one that was there before', async () => {
  const { hasRows } = await openWindow(
    {},
    Array.from({ length: 200 }, (_, index) => wireRecording({ id: `R${index}` })),
  )
  document.querySelector('[data-id="R29"]')?.scrollIntoView()
  await hasRows(60)
  const search = page.getByLabelText('Search recordings')
  await userEvent.fill(search, 'night')
  await hasRows(30)
  await userEvent.clear(search)
  await hasRows(30)
})

test('the row of the recording that the server is at by itself has a line, until that is over', async () => {
  const { server } = await openWindow()
  const marked = () => shownIds('[data-id]:has(.row-progress)')
  server.processingId = 'B'
  // A window that nobody uses would take its time to ask.
  await userEvent.keyboard('{Shift}')
  await expect.poll(marked).toEqual(['B'])
  server.processingId = null
  await expect.poll(marked).toEqual([])
})

test('in a small window the months stay within reach beside many years', async () => {
  await page.viewport(800, 560)
  const months = Array.from({ length: 12 }, (_, month) => new Date(2026, month, 5).toISOString())
  const years = Array.from({ length: 20 }, (_, year) => new Date(2025 - year, 5, 5).toISOString())
  await openWindow(
    {},
    [...months, ...years].map((recordedAt, index) => wireRecording({ id: `R${index}`, recordedAt })),
  )
  const december = page.getByRole('button', { name: 'Dec', exact: true }).element()
  expect(december.getBoundingClientRect().right).toBeLessThan(800)
  await userEvent.click(page.getByRole('button', { name: '2006' }))
  await expect.poll(shownIds).toEqual(['R31'])
})

test('in a small window beside help the open track stays in place while recordings are sorted', async () => {
  await page.viewport(800, 560)
  await openWindow()
  sayOnWindow(TOGGLE_HELP_EVENT)
  await expect.element(page.getByRole('searchbox', { name: 'Search help' })).toHaveFocus()
  const left = () => page.getByRole('main', { name: 'Track' }).element().getBoundingClientRect().left
  const before = left()
  await userEvent.click(page.getByRole('button', { name: 'Keep this recording' }))
  await expect.poll(shownIds).toEqual(['B'])
  expect(left()).toBe(before)
})

test('whoever comes back from Settings reads on where they were', async () => {
  const segments = Array.from({ length: 100 }, (_, t) => ({ t, text: 'Low tide' }))
  await openWindow({}, [wireRecording({ transcript: wireWords('', { segments }) })])
  const panel = () => page.getByRole('main', { name: 'Track' }).element()
  panel().scrollTo({ top: 900 })
  sayOnWindow(SETTINGS_EVENT)
  await userEvent.click(page.getByRole('button', { name: 'Back to Pellucrane' }).first())
  await expect.poll(() => panel().scrollTop).toBe(900)
})

test('a track stays open when an edit takes away what it was found by', async () => {
  const named = (title: string) => ({ id: title, title, originalTitle: '', suggestedTitle: title })
  await openWindow({}, [wireRecording(named('Paper boats')), wireRecording(named('Paper moon'))])
  await userEvent.fill(page.getByLabelText('Search recordings'), 'paper')
  await userEvent.click(page.getByRole('heading', { name: 'Paper boats' }).getByRole('button'))
  await userEvent.fill(page.getByLabelText('Edit title'), 'Low tide')
  await userEvent.keyboard('{Enter}')
  await expect.poll(shownIds).toEqual(['Paper moon'])
  await expect.element(page.getByRole('heading', { name: 'Low tide' })).toBeInTheDocument()
  await userEvent.click(page.getByRole('button', { name: 'Clear search' }))
  await expect.poll(shownIds).toEqual(['Paper boats', 'Paper moon'])
})

test('the title of a recording without words stands in the middle of its row', async () => {
  await openWindow()
  const middle = (element: Element | null) => {
    const { top = 0, bottom = 0 } = element?.getBoundingClientRect() ?? {}
    return (top + bottom) / 2
  }
  const row = document.querySelector('[data-id]')
  expect(Math.abs(middle(row?.querySelector('.row-title') ?? null) - middle(row))).toBeLessThan(1.5)
})

test('a long line of chords pushes no words out of sight', async () => {
  await page.viewport(800, 560)
  const segments = [{ t: 0, text: 'Home', chords: 'Am       F        '.repeat(20) }]
  await openWindow({}, [wireRecording({ transcript: wireWords('', { segments }) })])
  const panel = page.getByRole('main', { name: 'Track' }).element()
  expect(panel.scrollWidth).toBe(panel.clientWidth)
})

test('what is written from right to left ends at its left, in the list, over the player and in its words', async () => {
  const words = 'يا ليل، يا ليل!'
  await openWindow({}, [wireRecording({ id: 'A', suggestedTitle: words, transcript: wireWords(words) })])
  for (const place of ['.row-title', '.row-words', '.track-title', '[data-caret="lyric"]']) {
    await expect.poll(() => document.querySelector(place)?.textContent).toBe(words)
    const edgeOf = (at: number) => {
      const letter = new Range()
      const text = document.createTreeWalker(document.querySelector(place) as Element, NodeFilter.SHOW_TEXT)
      letter.setStart(text.nextNode() as Text, at)
      letter.setEnd(text.currentNode, at + 1)
      return letter.getBoundingClientRect().left
    }
    expect(edgeOf(words.length - 1), place).toBeLessThan(edgeOf(0))
  }
})

test('a clip is marked on its track once the length of that is known', async () => {
  const snippets = [{ id: 'B', startSeconds: 12, endSeconds: 13 }]
  await openWindow({}, [
    wireRecording({ id: 'A', snippets }),
    wireRecording({ id: 'C', suggestedTitle: 'Streamed', durationSeconds: 0, snippets }),
  ])
  const mark = page.getByRole('button', { name: 'Open the clip cut from here' })
  await expect.element(mark).toBeInTheDocument()
  const { width, height } = mark.element().getBoundingClientRect()
  // However short the clip is.
  expect(Math.min(width, height)).toBeGreaterThanOrEqual(24)
  await userEvent.click(page.getByRole('button', { name: /^Streamed/ }))
  await expect.element(page.getByRole('heading', { name: 'Streamed' })).toBeInTheDocument()
  await expect.element(mark).not.toBeInTheDocument()
})

test('a clip that is made doesn’t open over words that are begun meanwhile', async () => {
  const { server, hasRows } = await openWindow()
  const cut = server.holdNext('recordings/A/snippet')
  server.replies['POST recordings/A/snippet'] = { id: 'clip' }
  await userEvent.click(page.getByRole('button', { name: 'Select a snippet' }))
  await userEvent.click(page.getByRole('button', { name: 'Create track from clip' }))
  await userEvent.click(page.getByLabelText('Lyrics, click to edit'))
  await userEvent.keyboard('Low ')
  const words = document.activeElement
  server.recordings = [...server.recordings, wireRecording({ id: 'clip' })]
  cut()
  await hasRows(3)
  // A clip that opens does so half a second later at most.
  await new Promise((resolve) => setTimeout(resolve, 500))
  await userEvent.keyboard('tide')
  expect(document.activeElement).toBe(words)
  expect(words?.textContent).toBe('Low tide')
})
