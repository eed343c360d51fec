import './helpPageEditor.css'
import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { HelpPageWords } from '#shared/helpEditing.ts'
import type { HelpWords } from '#shared/helpWords.ts'
import { pasteText, styleByKey } from '../../lib/editableText.ts'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { caretBlock, editBlocksByKey } from './helpCaret.ts'
import { forgetHelpDraft, helpDraftPlace, keepHelpDraft, openHelpDraft } from './helpDrafts.ts'
import { beforeHelpCloses } from './helpOpen.ts'
import { type HelpPageBlock, type HelpPagePart, helpPageBlocks } from './helpPageBlocks.ts'
import { blockKind, readHelpBlocks, renderHelpBlocks } from './helpSurface.ts'
import { readHelpPage } from './readHelpPage.ts'

interface HelpPageEditorProps {
  pageId: string
  /** Without it the whole page is edited. */
  part?: HelpPagePart | undefined
  /** As they are when it opens; what becomes of them meanwhile is no matter. */
  words: HelpWords
  onSave: (page: HelpPageWords) => void
  onClose: () => void
}

const isSame = (one: readonly HelpPageBlock[], other: readonly HelpPageBlock[]) =>
  JSON.stringify(one) === JSON.stringify(other)

/** A page of help as it will read, to be written on. Turning to anything else saves it. */
export function HelpPageEditor({ pageId, part, words, onSave, onClose }: HelpPageEditorProps) {
  const editor = useRef<HTMLDivElement>(null)
  const surface = useRef<HTMLDivElement>(null)
  const opened = useRef<{ words: HelpWords; blocks: readonly HelpPageBlock[] }>({ words, blocks: [] })
  const place = helpDraftPlace(pageId, part)
  const [notice, setNotice] = useState<string | null>(null)
  const [kind, setKind] = useState<HelpPageBlock['kind'] | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: from then on the page is the user's
  useLayoutEffect(() => {
    const page = surface.current
    if (!page) return undefined
    const before = document.activeElement
    renderHelpBlocks(page, helpPageBlocks(words, pageId, part))
    opened.current.blocks = readHelpBlocks(page)
    const draft = openHelpDraft(place)
    if (draft && !isSame(draft, opened.current.blocks)) {
      renderHelpBlocks(page, draft)
      setNotice('Restored from a draft you hadn’t saved.')
    }
    document.execCommand('defaultParagraphSeparator', false, 'p')
    page.focus()
    getSelection()?.collapse(page.firstElementChild, 0)
    page.scrollTop = 0
    return () => {
      // The fields for a song's words count on it.
      document.execCommand('defaultParagraphSeparator', false, 'div')
      // Whoever ends by a key goes on from where they were, which can't have the focus until the editor is gone.
      const hadFocus = editor.current?.contains(document.activeElement)
      if (hadFocus && before instanceof HTMLElement) queueMicrotask(() => before.focus())
    }
  }, [])

  useEffect(() => {
    const follow = () => {
      const block = surface.current && caretBlock(surface.current)
      setKind(block && blockKind(block))
    }
    follow()
    document.addEventListener('selectionchange', follow)
    return () => document.removeEventListener('selectionchange', follow)
  }, [])

  const keepDraft = () => {
    setNotice(null)
    if (surface.current) keepHelpDraft(place, readHelpBlocks(surface.current))
  }
  const cancel = () => {
    const typed = openHelpDraft(place)
    if (typed) keepHelpDraft(place, typed, { closed: true })
    onClose()
  }
  /** Answers whether the page could be left. */
  const save = useStableCallback(() => {
    if (!surface.current) return true
    const blocks = readHelpBlocks(surface.current)
    if (isSame(blocks, opened.current.blocks)) {
      if (openHelpDraft(place)) forgetHelpDraft(place)
    } else {
      const read = readHelpPage(blocks, pageId, opened.current, part)
      if ('error' in read) {
        setNotice(read.error)
        // A press gives the focus to what was pressed as soon as it has been heard.
        setTimeout(() => surface.current?.focus())
        return false
      }
      keepHelpDraft(place, blocks, { closed: true })
      onSave(read.words)
    }
    onClose()
    return true
  })

  useEffect(() => {
    const press = ({ target }: PointerEvent) => {
      if (target instanceof Node && !editor.current?.contains(target)) save()
    }
    window.addEventListener('pointerdown', press, true)
    const stop = beforeHelpCloses(save)
    return () => {
      window.removeEventListener('pointerdown', press, true)
      stop()
    }
  }, [save])

  const press = (event: KeyboardEvent) => {
    // None of them is for the rest of the window.
    event.stopPropagation()
    // An input method takes them for what is being composed.
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Escape') {
      event.preventDefault()
      cancel()
    } else if (event.key.toLowerCase() === 's' && (event.metaKey || event.ctrlKey)) {
      event.preventDefault()
      save()
    } else if (event.target === surface.current) {
      if (styleByKey(event)) setNotice(null)
      else editBlocksByKey(event, surface.current)
    }
  }
  const turnTerm = () => {
    const turned = surface.current && caretBlock(surface.current)
    // Of several lines the browser would turn only the one with the caret.
    if (turned) getSelection()?.selectAllChildren(turned)
    document.execCommand('formatBlock', false, kind === 'term' ? 'p' : 'h3')
    getSelection()?.collapseToEnd()
    const block = surface.current && caretBlock(surface.current)
    // A new term gets its key from its words.
    block?.removeAttribute('data-id')
    setKind(block && blockKind(block))
    keepDraft()
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it hears what its controls have no use for
    <div ref={editor} className="help-page-editor" onKeyDown={press}>
      <div className="flex items-start gap-2 border-b border-line px-3 py-2 text-small">
        {notice ? (
          <p role="alert" className="flex-1 text-pretty font-medium select-text">
            {notice}
          </p>
        ) : (
          <p className="flex-1 text-pretty text-soft">
            ⌘B ⌘I ⌘U format. ⇧Return: new line. ⌘S or click outside saves. Esc cancels.
          </p>
        )}
        <button
          type="button"
          className="nb-btn size-sm"
          title="Make this paragraph an entry’s term, or this term a paragraph"
          aria-pressed={kind === 'term'}
          disabled={kind !== 'term' && kind !== 'paragraph'}
          // The caret stays where it is.
          onMouseDown={(event) => event.preventDefault()}
          onClick={turnTerm}
        >
          Term
        </button>
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: the elements for that know no styles */}
      <div
        ref={surface}
        role="textbox"
        tabIndex={0}
        aria-label="Help page"
        aria-multiline
        contentEditable
        suppressContentEditableWarning
        spellCheck
        className="help-page"
        onInput={keepDraft}
        onPaste={(event) => {
          event.preventDefault()
          pasteText(event.clipboardData, { multiline: kind === 'paragraph' })
        }}
        onDrop={(event) => event.preventDefault()}
      />
    </div>
  )
}
