/*
 * Shows help beside the window, choosing between three views: the entry for what was clicked last,
 * the results of a search, or the page for what is on screen. A search comes before a clicked
 * entry but doesn't forget it, and an entry lasts only while the window stays at the same place.
 * Clicks are heard on the whole window in the capture phase, while keys are handled on the panel
 * itself. Where editing is allowed, an editor opens within the panel and makes everything behind
 * it inert until it closes.
 */
import { type ComponentProps, type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { findHelpEntry, HELP_WORDS } from '../../data/help.ts'
import { helpSearchWords, searchHelp } from '../../data/helpSearch.ts'
import { CONTACT_SUPPORT_EVENT, sayOnWindow } from '../../data/windowEvents.ts'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { Button } from '../controls/Button.tsx'
import { CloseButton } from '../controls/CloseButton.tsx'
import { SearchBox } from '../controls/SearchBox.tsx'
import { HelpDraftOffer } from './HelpDraftOffer.tsx'
import { HelpEntryView } from './HelpEntryView.tsx'
import { HelpPageEditor } from './HelpPageEditor.tsx'
import { HelpPageView } from './HelpPageView.tsx'
import { HelpPublish } from './HelpPublish.tsx'
import { HELP_TEXT } from './HelpSectionView.tsx'
import { helpDraftPlace } from './helpDrafts.ts'
import { requestHelpEdit } from './helpEditMode.ts'
import { isHelpOffered } from './helpOpen.ts'
import { useHelpEditing } from './useHelpEditing.ts'
import { useHelpPages } from './useHelpPages.ts'

const SAVED_WORDS = { saving: 'Saving…', saved: 'Saved', failed: 'Not saved' }

/** Says what the window shows, and what each part of it is that the user clicks meanwhile. */
export function HelpPanel({ onClose }: { onClose: () => void }) {
  const panel = useRef<HTMLElement>(null)
  const searchBox = useRef<HTMLInputElement>(null)
  const { words, isEditable, mode, saved, saves, savePage } = useHelpEditing()
  // The place tells whether the window has moved on. It ends a clicked entry and restarts the
  // scrolling below.
  const { pages, pageId, page, isNarrowed, hasIntro, place, part } = useHelpPages(words)
  /** Whatever the window shows meanwhile, it stays with the page it was opened on. */
  const [editing, setEditing] = useState<Pick<
    ComponentProps<typeof HelpPageEditor>,
    'pageId' | 'part'
  > | null>(null)
  // Set while rendering, so that React starts over before anything is painted. The condition is
  // false the next time, which keeps it from looping.
  if (editing && !isEditable) setEditing(null)
  const editPage = () => setEditing({ pageId, part })
  const [query, setQuery] = useState('')
  // Remembers where the click was made, so that it can be told when it no longer applies.
  const [clicked, setClicked] = useState<{ id: string; place: string } | null>(null)
  // Going from one tab of Settings to another changes the place. Dropping the entry during
  // rendering means it isn't seen on the new tab even for a moment.
  if (clicked && clicked.place !== place) setClicked(null)
  const searchWords = helpSearchWords(query)
  const isSearching = searchWords.length > 0
  // The click itself is kept during a search, so emptying the query brings its entry back. An id
  // without an entry falls through to the page.
  const entry = clicked && !isSearching ? findHelpEntry(pages, clicked.id) : null

  // Whoever closes help goes on from where they were, in the middle of a line of words, too.
  useLayoutEffect(() => {
    // Focus and caret have to be read before the search box takes the focus below, or there would
    // be nothing to go back to.
    const before = document.activeElement
    const selection = getSelection()
    const caret = selection?.rangeCount ? selection.getRangeAt(0) : null
    const column = panel.current
    // If help opened by itself, the user is busy elsewhere and keeps the focus.
    if (!isHelpOffered()) searchBox.current?.focus()
    return () => {
      // Only a focus still inside the panel is given back: whoever has clicked elsewhere meanwhile
      // stays there. This needs a layout effect, whose cleanup runs while the panel is still in
      // the document.
      if (!column?.contains(document.activeElement) || !(before instanceof HTMLElement)) return
      before.focus()
      // The caret is put back only if the field still holds the node it was in. Text that was
      // rendered anew meanwhile would leave it pointing outside.
      if (!caret || !before.isContentEditable || !before.contains(caret.startContainer)) return
      selection?.removeAllRanges()
      selection?.addRange(caret)
    }
  }, [])

  const showHelpAbout = useStableCallback((target: EventTarget | null) => {
    if (!(target instanceof Element) || panel.current?.contains(target)) return
    // The nearest ancestor with an id wins, so a click on an icon finds the help of the button
    // around it.
    const id = target.closest<HTMLElement>('[data-help]')?.dataset.help
    // A click on something without help brings back the page.
    setClicked(id ? { id, place } : null)
    // A search would hide the new entry, so it ends here. A click on something without help leaves
    // the query alone.
    if (id) setQuery('')
  })
  // Before the control hears it, which may keep the click to itself.
  useEffect(() => {
    // What the mouse was pressed on is what the user means: a menu that opens at once lies over it when the click comes.
    let pressed: EventTarget | null = null
    const hearPress = ({ target }: Event) => {
      pressed = target
    }
    // A click made by a key or by script has a detail of 0 and no press before it. What was
    // pressed last would then be an older element, so the click's own target counts.
    const hearClick = ({ target, detail }: MouseEvent) => showHelpAbout(detail > 0 ? pressed : target)
    window.addEventListener('pointerdown', hearPress, true)
    window.addEventListener('click', hearClick, true)
    return () => {
      window.removeEventListener('pointerdown', hearPress, true)
      window.removeEventListener('click', hearClick, true)
    }
  }, [showHelpAbout])

  // Keys pressed in the page editor don't get here, as it stops them itself.
  const press = (event: KeyboardEvent) => {
    // Here the arrows scroll, Delete deletes letters and Command-A selects them: none is for the list of recordings.
    const isForWindow = (event.metaKey || event.ctrlKey) && /^[^a]$/i.test(event.key)
    // Command-H goes on to the window, being one character other than A. Command-A,
    // Command-Backspace and a plain H all stop here, the second because its key name is longer
    // than one character.
    if (!isForWindow) event.stopPropagation()
    // While an input method is composing, Escape belongs to it and must neither empty the query
    // nor close help.
    if (event.key !== 'Escape' || event.nativeEvent.isComposing) return
    event.preventDefault()
    if (query) setQuery('')
    else onClose()
  }
  // The button that calls this disappears with the entry. Without a new place for the focus, the
  // next keys would miss the panel.
  const showPage = () => {
    setClicked(null)
    searchBox.current?.focus()
  }

  // Worked out on each render, but shown only while there are words to search for.
  const found = searchHelp(pages, query, pageId)
  return (
    <section
      ref={panel}
      aria-label="Help"
      // A click on its plain text would give the focus to the page, and the keys with it.
      tabIndex={-1}
      data-returns-focus
      className="relative flex w-85 shrink-0 flex-col border-l border-line bg-surface outline-none"
      onKeyDown={press}
    >
      <div className="contents" inert={editing !== null}>
        <header className="grid gap-2 border-b border-line p-3">
          <div className="flex items-center gap-1">
            <h2 className="font-semibold">Help</h2>
            <p
              role="status"
              className={`flex-1 px-1 text-small ${saved === 'failed' ? 'font-medium' : 'text-soft'}`}
            >
              {saved && SAVED_WORDS[saved]}
            </p>
            {isEditable && (
              <button
                type="button"
                className="nb-btn size-sm -my-1"
                aria-pressed={editing !== null}
                onClick={editPage}
              >
                Edit
              </button>
            )}
            <CloseButton label="Close help" className="-my-1 -mr-1" onClick={onClose} />
          </div>
          <SearchBox
            ref={searchBox}
            type="search"
            aria-label="Search help"
            placeholder="Search help"
            value={query}
            onChange={(event) => setQuery(event.target.value)}
          />
        </header>
        {isEditable && saved !== 'saving' && (
          <HelpDraftOffer
            place={helpDraftPlace(pageId, part)}
            takeFocus={() => panel.current?.focus()}
            onRestore={editPage}
          />
        )}
        <div
          // Each begins at its top.
          key={entry ? clicked?.id : `${place} ${query}`}
          // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrows scroll it, also after a click on its text
          tabIndex={0}
          className="min-h-0 flex-1 overflow-y-auto p-4 wrap-anywhere select-text"
        >
          {entry && <HelpEntryView entry={entry} onBack={showPage} />}
          {!entry && isSearching && found.length === 0 && (
            <p className={HELP_TEXT}>
              Nothing in help matches “{query.trim()}”. Try a different word, or ask us through Contact
              Support below.
            </p>
          )}
          {!entry &&
            isSearching &&
            found.map((each) => (
              <HelpPageView
                key={each.id}
                page={each}
                searchWords={searchWords}
                isOther={each.id !== pageId}
              />
            ))}
          {!entry && !isSearching && page && (
            <HelpPageView page={page} hasIntro={hasIntro} untitled={isNarrowed} />
          )}
        </div>
        {isEditable && <HelpPublish saves={saves} />}
        <footer className="flex items-center justify-between gap-2 border-t border-line p-3">
          <Button onClick={() => sayOnWindow(CONTACT_SUPPORT_EVENT)}>Contact Support…</Button>
          {mode.offered && (
            <label className="flex min-h-7 items-center gap-2">
              <input
                type="checkbox"
                className="size-3.5 accent-accent"
                checked={mode.on}
                onChange={() => requestHelpEdit('toggle')}
              />
              Show edit mode
            </label>
          )}
        </footer>
      </div>
      {editing && (
        <HelpPageEditor
          {...editing}
          words={words ?? HELP_WORDS}
          onSave={(page) => void savePage(editing.pageId, page, editing.part)}
          onClose={() => setEditing(null)}
        />
      )}
    </section>
  )
}
