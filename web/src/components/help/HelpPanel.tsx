import { ArrowLeft, Search, X } from 'lucide-react'
import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { findHelpEntry, type HelpEntry, type HelpPage } from '../../data/help.ts'
import { helpSearchWords, searchHelp } from '../../data/helpSearch.ts'
import { helpPlainText } from '../../data/inlineMarks.ts'
import { CONTACT_SUPPORT_EVENT, sayOnWindow } from '../../data/windowEvents.ts'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { Button } from '../controls/Button.tsx'
import { HelpHighlight } from './HelpHighlight.tsx'
import { HELP_TEXT, HelpSectionView } from './HelpSectionView.tsx'
import { useHelpPages } from './useHelpPages.ts'

/** Says what the window shows, and what each part of it is that the user clicks meanwhile. */
export function HelpPanel({ onClose }: { onClose: () => void }) {
  const panel = useRef<HTMLElement>(null)
  const searchBox = useRef<HTMLInputElement>(null)
  const { pages, pageId, page, isNarrowed, hasIntro, place } = useHelpPages()
  const [query, setQuery] = useState('')
  const [clicked, setClicked] = useState<{ id: string; place: string } | null>(null)
  if (clicked && clicked.place !== place) setClicked(null)
  const searchWords = helpSearchWords(query)
  const isSearching = searchWords.length > 0
  const entry = clicked && !isSearching ? findHelpEntry(pages, clicked.id) : null

  // Whoever closes help goes on from where they were.
  useLayoutEffect(() => {
    const before = document.activeElement
    const column = panel.current
    searchBox.current?.focus()
    return () => {
      if (column?.contains(document.activeElement) && before instanceof HTMLElement) before.focus()
    }
  }, [])

  const showHelpAbout = useStableCallback((target: EventTarget | null) => {
    if (!(target instanceof Element) || panel.current?.contains(target)) return
    const id = target.closest<HTMLElement>('[data-help]')?.dataset.help
    setClicked(id ? { id, place } : null)
    if (id) setQuery('')
  })
  // Before the control hears it, which may keep the click to itself.
  useEffect(() => {
    // What the mouse was pressed on is what the user means: a menu that opens at once lies over it when the click comes.
    let pressed: EventTarget | null = null
    const hearPress = ({ target }: Event) => {
      pressed = target
    }
    const hearClick = ({ target, detail }: MouseEvent) => showHelpAbout(detail > 0 ? pressed : target)
    window.addEventListener('pointerdown', hearPress, true)
    window.addEventListener('click', hearClick, true)
    return () => {
      window.removeEventListener('pointerdown', hearPress, true)
      window.removeEventListener('click', hearClick, true)
    }
  }, [showHelpAbout])

  const press = (event: KeyboardEvent) => {
    // Here the arrows scroll and Delete deletes letters: neither is for the list of recordings.
    if (!event.metaKey && !event.ctrlKey) event.stopPropagation()
    if (event.key !== 'Escape' || event.nativeEvent.isComposing) return
    event.preventDefault()
    if (query) setQuery('')
    else onClose()
  }
  const showPage = () => {
    setClicked(null)
    searchBox.current?.focus()
  }

  const found = searchHelp(pages, query, pageId)
  return (
    <section
      ref={panel}
      aria-label="Help"
      className="flex w-85 shrink-0 flex-col border-l border-line bg-surface"
      onKeyDown={press}
    >
      <header className="grid gap-2 border-b border-line p-3">
        <div className="flex items-center justify-between">
          <h2 className="font-semibold">Help</h2>
          <button
            type="button"
            className="nb-btn size-icon -my-1 -mr-1"
            aria-label="Close help"
            title="Close help"
            onClick={onClose}
          >
            <X aria-hidden className="size-4" />
          </button>
        </div>
        <div className="relative">
          <Search aria-hidden className="pointer-events-none absolute top-2.25 left-2 size-3.5 text-faint" />
          <input
            ref={searchBox}
            type="search"
            aria-label="Search help"
            placeholder="Search help"
            autoComplete="off"
            spellCheck={false}
            className="field h-8 w-full pr-2 pl-7 [&::-webkit-search-cancel-button]:hidden"
            value={query}
            onChange={(event) => setQuery(event.target.value)}
          />
        </div>
      </header>
      <div
        // Each begins at its top.
        key={entry ? clicked?.id : `${place} ${query}`}
        className="min-h-0 flex-1 overflow-y-auto p-4 select-text"
      >
        {entry && <Entry entry={entry} onBack={showPage} />}
        {!entry && isSearching && found.length === 0 && (
          <p className={HELP_TEXT}>
            Nothing in help matches “{query.trim()}”. Try a different word, or ask us through Contact Support
            below.
          </p>
        )}
        {!entry &&
          isSearching &&
          found.map((each) => (
            <Page key={each.id} page={each} searchWords={searchWords} isOther={each.id !== pageId} />
          ))}
        {!entry && !isSearching && page && <Page page={page} hasIntro={hasIntro} untitled={isNarrowed} />}
      </div>
      <footer className="border-t border-line p-3">
        <Button onClick={() => sayOnWindow(CONTACT_SUPPORT_EVENT)}>Contact Support…</Button>
      </footer>
    </section>
  )
}

interface PageProps {
  page: HelpPage
  searchWords?: readonly string[]
  /** It isn't about what is on screen. */
  isOther?: boolean
  hasIntro?: boolean
  /** Its title names its one section already. */
  untitled?: boolean
}

const Page = ({ page, searchWords = [], isOther = false, hasIntro = false, untitled = false }: PageProps) => (
  <article className="grid gap-5 border-line not-first:mt-5 not-first:border-t not-first:pt-5">
    <header className="grid gap-2">
      <h3 className="flex items-baseline justify-between gap-2 text-words font-semibold">
        <span>
          <HelpHighlight text={page.title} />
        </span>
        {isOther && <span className="shrink-0 text-small font-normal text-faint">another page</span>}
      </h3>
      {hasIntro && (
        <p className={HELP_TEXT}>
          <HelpHighlight text={page.intro} />
        </p>
      )}
    </header>
    {page.sections.map((section) => (
      <HelpSectionView key={section.id} section={section} searchWords={searchWords} untitled={untitled} />
    ))}
  </article>
)

/** What the user clicked, and nothing else. */
const Entry = ({ entry: { page, section, item }, onBack }: { entry: HelpEntry; onBack: () => void }) => (
  <article className="grid gap-2">
    <button
      type="button"
      className="nb-btn size-sm -mt-1 -ml-2 justify-self-start"
      aria-label={`All help for ${helpPlainText(page.title)}`}
      onClick={onBack}
    >
      <ArrowLeft aria-hidden className="size-3.5" />
      <HelpHighlight text={page.title} />
    </button>
    <h3 className="text-words font-semibold">
      <HelpHighlight text={item?.term ?? section.heading} />
    </h3>
    {item ? (
      [item.text, ...(item.more ?? [])].map((paragraph) => (
        <p key={paragraph} className={HELP_TEXT}>
          <HelpHighlight text={paragraph} />
        </p>
      ))
    ) : (
      <HelpSectionView section={section} untitled />
    )}
  </article>
)
