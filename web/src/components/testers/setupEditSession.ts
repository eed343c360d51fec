import { errorMessage } from '#shared/errorMessage.ts'
import {
  clearSetupDraft,
  dropSetupDraft,
  flushSetupDraft,
  keepSetupDraft,
  loadSetupDraft,
  markSetupEdit,
  peekSetupDraft,
  restoreSetAsideDraft,
  setAsideSetupDraft,
} from './setupDrafts.ts'

/** One text that can be edited where it shows. */
export interface SetupEditHandle {
  section: string
  key: string
  /** As it was last saved. */
  raw: string
  /** Fails with the reason why it can't be. */
  save: (text: string) => Promise<void>
}

export interface SetupEditView {
  text: string
  /** It's a draft that was brought back, not what is saved. */
  restored: boolean
  /** There's something else that can be brought back. */
  setAside: boolean
  saving: boolean
  /** Why it couldn't be saved. */
  refused: string | null
}

interface SetupEditListeners {
  onView: (view: SetupEditView) => void
  onFinish: (cancelled: boolean) => void
}

/** One opening of a text's editor. What is typed in it wins over whatever arrives later. */
export class SetupEditSession {
  view: SetupEditView
  readonly #edit: () => SetupEditHandle
  readonly #listeners: SetupEditListeners
  /** Its names, for the drafts. */
  readonly #text: readonly [section: string, key: string]
  #isLive = true
  #hasTyped = false
  #saving: Promise<void> | null = null

  /** Given a way to the text as it's saved by then. */
  constructor(edit: () => SetupEditHandle, listeners: SetupEditListeners) {
    this.#edit = edit
    this.#listeners = listeners
    const { section, key, raw } = edit()
    this.#text = [section, key]
    const { draft, setAside, refused } = peekSetupDraft(section, key)
    const restored = draft !== null && draft !== raw
    this.view = {
      text: restored ? draft : raw,
      restored,
      setAside: setAside !== null,
      saving: false,
      refused,
    }
  }

  #show(change: Partial<SetupEditView>) {
    this.view = { ...this.view, ...change }
    if (this.#isLive) this.#listeners.onView(this.view)
  }

  async start() {
    this.#isLive = true
    markSetupEdit(...this.#text, { open: true })
    const { draft, setAside } = await loadSetupDraft(...this.#text)
    // The Mac takes no drafts while editing is off.
    void flushSetupDraft(...this.#text)
    if (!this.#isLive) return
    this.#show({ setAside: setAside !== null })
    const isNews = draft !== null && draft !== this.#edit().raw && draft !== this.view.text
    if (isNews && !this.#hasTyped) this.#show({ text: draft, restored: true })
  }

  type(text: string) {
    this.#hasTyped = true
    this.#show({ text })
    keepSetupDraft(...this.#text, text)
  }

  /** The page goes away. It opens the editor again when it comes back. */
  leave() {
    this.#isLive = false
    void flushSetupDraft(...this.#text)
  }

  #finish(cancelled: boolean) {
    markSetupEdit(...this.#text, { open: false, refused: null })
    this.#listeners.onFinish(cancelled)
  }

  /** Whoever looks something up in another app isn't done yet. */
  blur(toOwnButton: boolean, windowFocused: boolean) {
    if (!toOwnButton && windowFocused) void this.save()
  }

  /** A click away is a press and then a blur: both get the one save that's under way. */
  save() {
    this.#saving ??= this.#save().finally(() => {
      this.#saving = null
    })
    return this.#saving
  }

  async #save() {
    const sent = this.view.text
    const { raw, save } = this.#edit()
    if (sent === raw) {
      // A draft that arrives only now waits for the next opening.
      this.#hasTyped = true
      await dropSetupDraft(...this.#text)
      if (this.view.text === sent) this.#finish(false)
      return
    }
    this.#show({ saving: true, refused: null })
    markSetupEdit(...this.#text, { refused: null })
    // On the Mac before it's sent, or a crash in between would lose it.
    keepSetupDraft(...this.#text, sent)
    await flushSetupDraft(...this.#text)
    try {
      await save(sent)
    } catch (error) {
      const refused = errorMessage(error)
      markSetupEdit(...this.#text, { refused })
      this.#show({ saving: false, refused })
      return
    }
    this.#show({ saving: false })
    await this.#saved(sent)
  }

  async #saved(sent: string) {
    const { text } = this.view
    if (text !== sent) {
      if (this.#isLive) keepSetupDraft(...this.#text, text)
      return
    }
    // The page may have come back meanwhile, and more been typed there.
    const { draft } = peekSetupDraft(...this.#text)
    if (draft !== null && draft !== sent) return
    // Or it was put aside there again, which isn't saved either.
    if (draft !== null) await clearSetupDraft(...this.#text)
    this.#finish(false)
  }

  cancel() {
    const { text } = this.view
    const isChanged = text !== this.#edit().raw
    if (isChanged) keepSetupDraft(...this.#text, text)
    const written = isChanged ? setAsideSetupDraft(...this.#text) : dropSetupDraft(...this.#text)
    this.#finish(true)
    return written
  }

  discardDraft() {
    void setAsideSetupDraft(...this.#text)
    this.#hasTyped = true
    this.#show({ text: this.#edit().raw, restored: false, setAside: true })
  }

  /** Gives back what was set aside, in exchange for what was typed since. */
  restoreSetAside() {
    void restoreSetAsideDraft(...this.#text)
    const { draft, setAside } = peekSetupDraft(...this.#text)
    this.#hasTyped = true
    this.#show({ text: draft ?? this.view.text, restored: setAside === null, setAside: setAside !== null })
  }
}
