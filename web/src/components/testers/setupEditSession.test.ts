/*
 * Runs the editing session and the draft store together against a stubbed `fetch`, so what counts
 * is what reached the pretend Mac and what the editor shows. Every test starts with `aMac`, which
 * holds the Mac's state, and then opens sessions on the same text. Sessions with no relaunch
 * between them share the drafts held in module memory; after a relaunch, what the Mac kept is all
 * there is. Timers are faked, so the tests step through the 500 ms typing pause themselves, and a
 * step of 0 ms lets pending promises run.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { SetupDraft } from '#shared/setupEditing.ts'
import type { SetupEditView } from './setupEditSession.ts'

const NOTHING: SetupDraft = { draft: null, setAside: null }

/** A Mac on which one text of setup says "Saved", and the window that edits it. */
function aMac(kept: Partial<SetupDraft> = {}) {
  const mac = {
    text: 'Saved',
    kept: { ...NOTHING, ...kept },
    /** Everything that arrived. */
    heard: [] as unknown[],
    /** By what is asked: why it isn't done. */
    refusals: {} as Record<string, string>,
    /** By what is asked: what its answer waits for. */
    waits: {} as Record<string, Promise<void>>,
  }
  vi.stubGlobal('fetch', async (url: string, { method, body }: RequestInit) => {
    // Cuts the request down to a short name such as "GET draft" or "POST text", without its query.
    // `refusals` and `waits` use these names as keys.
    const asked = `${method} ${url.replace('/api/dev/setup-', '').replace(/\?.*/, '')}`
    // The wait comes before everything else, so a held request is refused, answered or stored by
    // the state at its release, not at its start.
    await mac.waits[asked]
    const error = mac.refusals[asked]
    if (error) return Response.json({ error }, { status: 400 })
    if (asked === 'GET draft') return Response.json(mac.kept)
    const { draft, setAside, text } = JSON.parse(String(body))
    // Saved texts and drafts land in the same list, in order of arrival. A draft write that holds
    // no draft shows up as null.
    mac.heard.push(text ?? draft)
    if (asked === 'POST text') mac.text = text
    else mac.kept = { draft, setAside }
    return Response.json({ ok: true })
  })
  vi.useFakeTimers()
  // Drafts live in a map inside the module, under the same section and key in every test. Without
  // a reset, one test's drafts would turn up in the next.
  vi.resetModules()
  onTestFinished(() => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })

  /** As if the text's page came on screen and its editor opened. */
  async function openEditor() {
    // Imported here and not at the top, so that it comes from the module registry as it is since
    // the last reset. Two openings without a reset get the same draft store, as two pages of one
    // window do.
    const { SetupEditSession } = await import('./setupEditSession.ts')
    const { saveDevSetupText } = await import('../../data/api/testers.ts')
    const closed: ('saved' | 'cancelled')[] = []
    const save = (text: string) => saveDevSetupText('welcome', 'page', text)
    // The handle is built anew on each call, so `raw` follows what the Mac has saved by then.
    const session = new SetupEditSession(() => ({ section: 'welcome', key: 'page', raw: mac.text, save }), {
      onView: () => {},
      onFinish: (cancelled) => closed.push(cancelled ? 'cancelled' : 'saved'),
    })
    // Not awaited, so a test can type or save while the Mac's draft is still being read.
    const started = session.start()
    const shows = (view: Partial<SetupEditView>) => expect(session.view).toMatchObject(view)
    return { session, started, closed, shows }
  }
  const openAndWait = async () => {
    const editor = await openEditor()
    await editor.started
    return editor
  }
  // Forgets all that the window held in memory while `mac` stays as it is, like a window that was
  // killed and started again.
  return { mac, openEditor, openAndWait, relaunch: () => vi.resetModules() }
}

/** An answer that comes when the test says so. */
function later() {
  let answer = () => {}
  // The executor runs at once, so `answer` is already the promise's own `resolve` when this
  // function returns.
  const wait = new Promise<void>((resolve) => {
    answer = resolve
  })
  return { wait, answer: () => answer() }
}

test('what was typed survives a kill from the first pause on, one write for each', async () => {
  const { mac, openAndWait, relaunch } = aMac()
  const { session } = await openAndWait()
  session.type('S')
  await vi.advanceTimersByTimeAsync(499)
  // The second key comes 499 ms after the first and starts the pause over. At 998 ms nothing has
  // been sent yet; one more millisecond completes 500 ms since "So", and "S" is never written.
  session.type('So')
  await vi.advanceTimersByTimeAsync(499)
  expect(mac.heard).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect(mac.heard).toEqual(['So'])

  relaunch()
  const { shows } = await openAndWait()
  shows({ text: 'So', restored: true })
})

test('a page that goes away sends the draft at once, and has it when it comes back', async () => {
  const { mac, openAndWait, openEditor } = aMac()
  const { session } = await openAndWait()
  session.type('Half a')
  session.leave()
  await vi.advanceTimersByTimeAsync(0)
  expect(mac.kept.draft).toBe('Half a')
  // This opening isn't waited for: the constructor already finds the draft in the window's memory,
  // before the Mac answers.
  const { shows } = await openEditor()
  shows({ text: 'Half a', restored: true })
})

test('a draft that couldn’t be read is neither taken for none nor written over', async () => {
  const { mac, openAndWait } = aMac({ draft: 'An hour’s work' })
  mac.refusals['GET draft'] = 'Busy'
  const { session, closed } = await openAndWait()
  // The text is unchanged and no draft is known here, so closing has nothing to drop and sends
  // nothing. The draft on the Mac survives though the editor reports a normal finish.
  await session.save()
  expect(closed).toEqual(['saved'])
  expect(mac.heard).toEqual([])
  expect(mac.kept.draft).toBe('An hour’s work')

  mac.refusals = {}
  // Same window, no relaunch: a failed read isn't remembered as an answer, so the next opening
  // asks again.
  const again = await openAndWait()
  again.shows({ text: 'An hour’s work', restored: true })
})

test('what couldn’t be sent goes with the next write, as it is by then', async () => {
  const { mac, openAndWait } = aMac()
  mac.refusals['GET draft'] = 'Not found'
  const { session } = await openAndWait()
  session.type('One')
  await vi.advanceTimersByTimeAsync(500)
  // The first write failed because nothing may be written before the Mac's draft was read. Leaving
  // tries again even though no timer is pending, since the failure was noted, and it fails for the
  // same reason.
  session.leave()
  await vi.advanceTimersByTimeAsync(0)
  expect(mac.heard).toEqual([])
  mac.refusals = {}
  // Nothing is typed this time. The opening reads the Mac's draft, which is empty and leaves "One"
  // in place, and then flushes the failed write. `start` doesn't wait for that flush, hence the 0
  // ms step after it.
  await openAndWait()
  await vi.advanceTimersByTimeAsync(0)
  expect(mac.heard).toEqual(['One'])
})

test('the Mac’s draft that comes late replaces nothing', async () => {
  const { mac, openEditor } = aMac({ draft: 'Old' })
  const read = later()
  mac.waits['GET draft'] = read.wait
  const typing = await openEditor()
  typing.session.type('New')
  read.answer()
  await typing.started
  // Not restored, because the text on show was typed here. The late "Old" only fills a draft that
  // is still null, and by now that is "New".
  typing.shows({ text: 'New', restored: false })
  await vi.advanceTimersByTimeAsync(500)
  expect(mac.kept.draft).toBe('New')
})

test('whoever clicks away unchanged before it comes finds it at the next opening', async () => {
  const { mac, openEditor, openAndWait } = aMac({ draft: 'Old' })
  const read = later()
  mac.waits['GET draft'] = read.wait
  const { session, started, closed } = await openEditor()
  // The save finds the text as it was and closes the editor while the read is still held. It also
  // counts as typing, so "Old" doesn't replace the text when it arrives.
  const closing = session.save()
  read.answer()
  await Promise.all([started, closing])
  expect(closed).toEqual(['saved'])
  expect(mac.text).toBe('Saved')
  expect(mac.kept.draft).toBe('Old')
  const again = await openAndWait()
  again.shows({ text: 'Old', restored: true })
})

test('a save has its draft on the Mac first, and leaves none behind', async () => {
  const { mac, openAndWait } = aMac({ setAside: 'Earlier' })
  const { session, closed } = await openAndWait()
  session.type('Better')
  // A press beside the editor takes the focus away too.
  const saving = session.save()
  // The blur asks for a save while the first is under way and gets the same promise. A second save
  // would add another "Better" to the list below.
  session.blur(false, true)
  await saving
  // First the draft, then the text itself, then the clearing of the draft. That last write also
  // removes "Earlier", which had been set aside before.
  expect(mac.heard).toEqual(['Better', 'Better', null])
  expect(mac.text).toBe('Better')
  expect(mac.kept).toEqual(NOTHING)
  expect(closed).toEqual(['saved'])
})

test('what is typed during a save stays, with its editor', async () => {
  const { mac, openAndWait } = aMac()
  const { session, closed, shows } = await openAndWait()
  const answer = later()
  mac.waits['POST text'] = answer.wait
  session.type('Better')
  const saving = session.save()
  // Long enough for the draft to arrive and the save to be sent, where it is held.
  await vi.advanceTimersByTimeAsync(0)
  shows({ saving: true })
  session.type('Better still')
  answer.answer()
  await saving
  expect(mac.text).toBe('Better')
  // The saved text isn't the one on show any more, so the session stays open and keeps the newer
  // text as a draft, now measured against "Better".
  expect(closed).toEqual([])
  shows({ text: 'Better still', saving: false })
  await vi.advanceTimersByTimeAsync(500)
  expect(mac.kept.draft).toBe('Better still')
})

test.each([
  ['typed', false, { draft: 'Better still' }, { text: 'Better still', restored: true }],
  ['put aside', true, { setAside: 'Better still' }, { text: 'Better', setAside: true }],
])('a late save doesn’t take what was %s since the page came back', async (_what, cancels, kept, view) => {
  const { mac, openAndWait } = aMac()
  const first = await openAndWait()
  const answer = later()
  mac.waits['POST text'] = answer.wait
  first.session.type('Better')
  const saving = first.session.save()
  // The save is still held when its page goes away. The first session finishes it later, while the
  // second is working with the same draft entry.
  first.session.leave()
  await vi.advanceTimersByTimeAsync(0)

  const second = await openAndWait()
  second.session.type('Better still')
  if (cancels) await second.session.cancel()
  answer.answer()
  await saving
  await vi.advanceTimersByTimeAsync(500)
  // When the late save comes through, the shared draft is "Better still" or, after Cancel, null.
  // Neither is the "Better" that was sent, so the first session clears nothing.
  expect(mac.kept).toEqual({ ...NOTHING, ...kept })
  second.session.leave()
  const third = await openAndWait()
  third.shows(view)
})

test('a refused text stays where it was typed, with the reason, until it’s saved', async () => {
  const { mac, openAndWait } = aMac()
  const first = await openAndWait()
  mac.refusals['POST text'] = 'It’s too long'
  first.session.type('Longer')
  await first.session.save()
  first.shows({ text: 'Longer', refused: 'It’s too long', saving: false })
  first.session.leave()
  // No timer step is needed: a save puts its draft on the Mac before it sends the text, so the
  // refusal came after that.
  expect(mac.kept.draft).toBe('Longer')

  const second = await openAndWait()
  // The reason comes from the window's memory, where it is kept beside the draft; the Mac is sent
  // only the draft and what was set aside.
  second.shows({ text: 'Longer', refused: 'It’s too long' })
  mac.refusals = {}
  await second.session.save()
  expect(second.closed).toEqual(['saved'])
  expect(mac.kept).toEqual(NOTHING)
  const third = await openAndWait()
  third.shows({ text: 'Longer', restored: false, refused: null })
})

test('Cancel puts aside what was typed, also beyond a kill', async () => {
  const { mac, openAndWait, relaunch } = aMac()
  const first = await openAndWait()
  first.session.type('Slip')
  await first.session.cancel()
  expect(first.closed).toEqual(['cancelled'])
  expect(mac).toMatchObject({ text: 'Saved', kept: { draft: null, setAside: 'Slip' } })

  relaunch()
  const second = await openAndWait()
  second.shows({ text: 'Saved', restored: false, setAside: true })
  second.session.restoreSetAside()
  second.shows({ text: 'Slip', restored: true, setAside: false })
  second.session.discardDraft()
  second.shows({ text: 'Saved', restored: false, setAside: true })
  // Restoring and discarding changed the view at once but left their writes running. They are
  // chained, so the Mac ends with the later state.
  await vi.advanceTimersByTimeAsync(0)
  expect(mac.kept).toEqual({ draft: null, setAside: 'Slip' })
  // Without a change of its own it leaves that as it is.
  await second.session.cancel()
  expect(mac.kept).toEqual({ draft: null, setAside: 'Slip' })
})

test('what another window typed and left is neither taken away nor overlooked', async () => {
  const { mac, openAndWait, relaunch } = aMac()
  // Taken before the relaunch, so that this is the store the first session uses. Imported later it
  // would be the other window's.
  const here = await import('./setupDrafts.ts')
  const { session } = await openAndWait()
  relaunch()
  const there = await openAndWait()
  there.session.type('An hour’s work')
  await vi.advanceTimersByTimeAsync(500)

  // This window typed nothing and holds no draft, so it sends no write that would empty the one on
  // the Mac.
  await session.save()
  expect(mac.kept.draft).toBe('An hour’s work')
  // An entry with nothing in it is read again at each load, which is how the other window's draft
  // gets noticed here.
  expect(await here.loadSetupDraft('welcome', 'page')).toMatchObject({ draft: 'An hour’s work' })
})

test('what was set aside never costs what was typed since', async () => {
  const { openAndWait } = aMac({ setAside: 'Before' })
  const { session, shows } = await openAndWait()
  session.type('Since')
  // Draft and set-aside text change places: "Before" is shown and "Since" waits. A second call
  // swaps them back, so neither is lost.
  session.restoreSetAside()
  shows({ text: 'Before', setAside: true })
  session.restoreSetAside()
  shows({ text: 'Since', setAside: true })
})

test('a look at another app saves nothing, and neither does the editor’s own button', async () => {
  const { mac, openAndWait } = aMac()
  const { session, closed } = await openAndWait()
  session.type('Half a')
  // The first blur has the whole window out of focus, the second goes to the editor's own button.
  // Each alone is enough to hold back the save.
  session.blur(false, false)
  session.blur(true, true)
  await vi.advanceTimersByTimeAsync(500)
  expect(mac.text).toBe('Saved')
  expect(closed).toEqual([])
})
