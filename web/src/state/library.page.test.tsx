/*
 * Runs the library and settings providers in a browser page against a made-up server. It checks
 * what shows only when the parts work together: which rows are drawn again, what the Delete key
 * does, and whether edits outlast a closing window. Each test mounts a small view with show, acts
 * through window events or a field, and then reads the page's text or the edits that reached the
 * server.
 */
import { memo, type ReactNode, StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import { askServer } from '../data/serverContact.ts'
import type { UiRecording } from '../data/types.ts'
import { madeUpServer } from '../testing/madeUpServer.ts'
import { wireRecording } from '../testing/recordings.ts'
import { LibraryProvider, useKeyboardShortcuts, useLibrary } from './library.tsx'
import { notifySettingsSaved, SettingsProvider, usePreferences } from './settings.tsx'
import { publishShownList } from './shownList.ts'

function show(view: ReactNode) {
  const place = document.body.appendChild(document.createElement('div'))
  const root = createRoot(place)
  root.render(
    <StrictMode>
      <SettingsProvider>
        <LibraryProvider>{view}</LibraryProvider>
      </SettingsProvider>
    </StrictMode>,
  )
  // The published list lies outside the React tree, so unmounting doesn't clear it, and a later
  // test would start with it.
  onTestFinished(() => {
    root.unmount()
    place.remove()
    publishShownList(null)
  })
  return place
}

/**
 * Collects the id of every row drawn. memo skips a row whose recording is still the same object,
 * so a new entry means that the record was replaced.
 */
const drawn: string[] = []
const Row = memo(({ recording: { id, note } }: { recording: UiRecording }) => {
  drawn.push(id)
  return <li>{`${id}${note}`}</li>
})
const List = () => useLibrary().visible.map((recording) => <Row key={recording.id} recording={recording} />)

test('rows that a refresh leaves as they are, are not drawn again', async () => {
  const server = madeUpServer([wireRecording({ id: 'A' }), wireRecording({ id: 'B' })])
  const place = show(<List />)
  await expect.poll(() => place.textContent).toBe('AB')

  drawn.length = 0
  // The deep copy gives each recording a new identity, as a fresh answer would, but only B differs
  // in content. A stays undrawn only if the answers are compared by value.
  server.recordings = structuredClone(server.recordings).map((sent) =>
    sent.id === 'B' ? { ...sent, note: '!' } : sent,
  )
  window.dispatchEvent(new Event('focus'))
  await expect.poll(() => place.textContent).toBe('AB!')
  // Compared as sets, because StrictMode may draw a row twice.
  expect(new Set(drawn)).toEqual(new Set(['B']))
})

function Question() {
  useKeyboardShortcuts()
  const { askBeforeArchiving } = usePreferences()
  const { state, visible } = useLibrary()
  // join turns undefined into nothing, so the text ends in a space while no question is open.
  return [state.loadStatus, visible.length, askBeforeArchiving, state.confirmation?.kind].join(' ')
}

test('Delete asks or archives as the settings say by then, and does nothing without a list', async () => {
  const server = madeUpServer([wireRecording({ id: 'A' })])
  const place = show(<Question />)
  const shows = (text: string) => expect.poll(() => place.textContent).toBe(text)
  // dispatchEvent returns false once a handler has prevented the default, which tells whether the
  // shortcut took the key.
  const press = (key: string) => window.dispatchEvent(new KeyboardEvent('keydown', { key, cancelable: true }))
  await shows('ready 1 true ')

  expect(press('Delete')).toBe(true)
  publishShownList({ ids: ['A'], openId: 'A', isBlank: false, trash: false })
  expect(press('Delete')).toBe(false)
  await shows('ready 1 true trash_one')
  press('Escape')

  server.settings = { askBeforeArchiving: false }
  notifySettingsSaved()
  await shows('ready 1 false ')
  press('Delete')
  await shows('ready 0 false ')
  // The single edit also shows that the question left with Escape archived nothing.
  expect(server.edits).toEqual([['recordings/state', { ids: ['A'], state: 'trashed' }]])
})

function Title() {
  const { state, dispatch } = useLibrary()
  const rename = (title: string) => dispatch({ type: 'RENAME', id: 'A', title })
  // The title is sent only on blur, so text still being typed isn't in the library state yet.
  return state.loadStatus === 'ready' && <input onBlur={(event) => rename(event.target.value)} />
}

test('a window that closes saves what stands in a field, whatever is still on its way', async () => {
  const server = madeUpServer([wireRecording({ id: 'A' })])
  show(<Title />)
  const field = (await page.getByRole('textbox').findElement()) as HTMLInputElement
  const type = (typed: string) => {
    field.focus()
    field.value = typed
  }
  // Holds back the answer to the first save, so that the second title is typed while that one is
  // under way.
  server.holdNext('recordings/A/title')
  type('Harbour')
  field.blur()
  // No blur follows this time; pagehide itself has to bring the text out of the field.
  type('Harbour Lights')
  window.dispatchEvent(new Event('pagehide'))
  await expect
    .poll(() => server.edits)
    .toEqual([
      ['recordings/A/title', { title: 'Harbour' }],
      ['recordings/A/title', { title: 'Harbour Lights' }],
    ])
})

test('a window isn’t closed unasked while what was changed in it waits for the server', async () => {
  const server = madeUpServer([wireRecording({ id: 'A' })])
  show(<Title />)
  const field = (await page.getByRole('textbox').findElement()) as HTMLInputElement
  const closes = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  server.isGone = true
  await askServer()
  // A server out of reach is no reason to hold the window as long as nothing was changed.
  expect(closes()).toBe(true)

  field.focus()
  field.value = 'Harbour'
  // The field hasn't been left yet, but its text already counts as unsaved.
  expect(closes()).toBe(false)
  // From here the user does nothing more: the edit has to go out by itself, and only then may the
  // window close unasked.
  server.isGone = false
  await expect.poll(() => server.edits).toEqual([['recordings/A/title', { title: 'Harbour' }]])
  await expect.poll(closes).toBe(true)
})
