import type { SetupDraft } from '#shared/setupEditing.ts'
import { fetchDevSetupDraft, saveDevSetupDraft } from '../../data/api/testers.ts'
import { serverContact, serverThere } from '../../data/serverContact.ts'

// What a tester types into setup's words exists nowhere else until it's saved. So it belongs to no view: this window holds
// it whatever closes, and the Mac from the first pause in typing on.

/** Without a keystroke. */
const DRAFT_DELAY_MS = 500

export interface SetupDraftEntry extends SetupDraft {
  /** The text's editor is open, or was when its page went away. */
  open: boolean
  /** Why it couldn't be saved. */
  refused: string | null
}

interface HeldText {
  readonly entry: SetupDraftEntry
  /** Whether the Mac's draft was taken in. Null before that was tried, and again once it failed. */
  reading: Promise<boolean> | null
  timer: ReturnType<typeof setTimeout> | undefined
  /** One write waits for the one before it. */
  lastWrite: Promise<void>
  hasFailed: boolean
}

const texts = new Map<string, HeldText>()

function heldText(section: string, key: string) {
  const id = `${section}/${key}`
  const known = texts.get(id)
  if (known) return known
  const text: HeldText = {
    entry: { draft: null, setAside: null, open: false, refused: null },
    reading: null,
    timer: undefined,
    lastWrite: Promise.resolve(),
    hasFailed: false,
  }
  texts.set(id, text)
  return text
}

async function readFromMac(section: string, key: string) {
  const text = heldText(section, key)
  try {
    const { draft, setAside } = await fetchDevSetupDraft(section, key)
    // What was typed here meanwhile is newer.
    text.entry.draft ??= draft
    text.entry.setAside ??= setAside
    return true
  } catch {
    text.reading = null
    return false
  }
}

const takeIn = (section: string, key: string) => {
  const text = heldText(section, key)
  text.reading ??= readFromMac(section, key)
  return text.reading
}

/** What this window holds of the text, without asking the Mac. */
export const peekSetupDraft = (section: string, key: string): Readonly<SetupDraftEntry> =>
  heldText(section, key).entry

export async function loadSetupDraft(section: string, key: string) {
  const text = heldText(section, key)
  await text.lastWrite
  const { draft, setAside } = text.entry
  // Another window may have typed since.
  if (draft === null && setAside === null && !text.hasFailed) text.reading = null
  await takeIn(section, key)
  return peekSetupDraft(section, key)
}

/** Sends what is held by then. Settles also when that failed; it's tried again with the next write. */
function writeNow(section: string, key: string) {
  const text = heldText(section, key)
  clearTimeout(text.timer)
  text.timer = undefined
  text.hasFailed = false

  async function write() {
    // What the Mac holds may be all there is of an earlier run: nothing replaces it unread.
    if (!(await takeIn(section, key))) throw new Error('The Mac’s draft can’t be read')
    const { draft, setAside } = text.entry
    await saveDevSetupDraft(section, key, { draft, setAside })
  }
  text.lastWrite = text.lastWrite.then(write).catch(() => {
    text.hasFailed = true
    if (serverContact() === 'lost') void serverThere().then(() => flushSetupDraft(section, key))
  })
  return text.lastWrite
}

/** Once it settles, all that is held was sent if it could be. */
export function flushSetupDraft(section: string, key: string) {
  const { timer, hasFailed, lastWrite } = heldText(section, key)
  return timer !== undefined || hasFailed ? writeNow(section, key) : lastWrite
}

export function keepSetupDraft(section: string, key: string, typed: string) {
  const text = heldText(section, key)
  text.entry.draft = typed
  clearTimeout(text.timer)
  text.timer = setTimeout(() => void writeNow(section, key), DRAFT_DELAY_MS)
}

const change = (section: string, key: string, changes: Partial<SetupDraftEntry>) => {
  Object.assign(heldText(section, key).entry, changes)
  return writeNow(section, key)
}

/** Takes the draft out of the way, from where it can be brought back. */
export function setAsideSetupDraft(section: string, key: string) {
  const { draft, setAside } = peekSetupDraft(section, key)
  return change(section, key, { draft: null, setAside: draft ?? setAside })
}

/** What was typed since, if anything, is set aside in its place. */
export function restoreSetAsideDraft(section: string, key: string) {
  const { draft, setAside } = peekSetupDraft(section, key)
  return change(section, key, setAside === null ? {} : { draft: setAside, setAside: draft })
}

/** Where nothing was typed here, what the Mac holds is another window's. */
export const dropSetupDraft = async (section: string, key: string) => {
  if (peekSetupDraft(section, key).draft !== null) await change(section, key, { draft: null })
}

/** The text was saved: nothing is left of how it came to be. */
export const clearSetupDraft = (section: string, key: string) =>
  change(section, key, { draft: null, setAside: null, refused: null })

export function markSetupEdit(
  section: string,
  key: string,
  state: Partial<Pick<SetupDraftEntry, 'open' | 'refused'>>,
) {
  Object.assign(heldText(section, key).entry, state)
}
