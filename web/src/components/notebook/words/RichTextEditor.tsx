import { clsx } from 'clsx'
import { type ClipboardEvent, memo, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { pasteText, styleByKey } from '../../../lib/editableText.ts'
import { type MarkedLine, readMarkedLines, writeSurface } from './richTextSurface.ts'

interface RichTextEditorProps {
  /** Only how it begins: writing the text again would take the caret and the undo history away. */
  initial: readonly MarkedLine[]
  multiline?: boolean
  /** For chords, which are bold unless marked. */
  baseBold?: boolean
  /** Gets at least one line, and just one without `multiline`. */
  onChange: (lines: [MarkedLine, ...MarkedLine[]]) => void
  disabled?: boolean
  placeholder?: string | undefined
  className?: string
  'aria-label': string
}

const EMPTY: MarkedLine = { text: '' }

const joined = (lines: readonly MarkedLine[]) =>
  lines.reduce(({ text, marks = [] }, next) => {
    const moved = (next.marks ?? []).map(({ start, end, style }) => ({
      start: start + text.length,
      end: end + text.length,
      style,
    }))
    const all = [...marks, ...moved]
    return { text: text + next.text, ...(all.length && { marks: all }) }
  }, EMPTY)

/** A field for words with bold, italic and underlined parts. */
export const RichTextEditor = memo(function RichTextEditor({
  initial,
  multiline = false,
  baseBold = false,
  onChange,
  disabled = false,
  placeholder,
  className,
  'aria-label': label,
}: RichTextEditorProps) {
  const surface = useRef<HTMLDivElement>(null)
  const [first] = useState(initial.length ? initial : [EMPTY])
  const [isEmpty, setEmpty] = useState(first.every(({ text }) => !text))
  useLayoutEffect(() => {
    if (surface.current) writeSurface(surface.current, first, baseBold)
  }, [first, baseBold])

  // So that the first letter doesn't wait for a whole song to be read either.
  useEffect(() => {
    if (multiline && surface.current) readMarkedLines(surface.current, baseBold)
  }, [multiline, baseBold])

  // React knows no such event.
  useEffect(() => {
    const field = surface.current
    const breakLine = (event: InputEvent) => {
      const isBreak = event.inputType === 'insertLineBreak'
      if (!isBreak && event.inputType !== 'insertParagraph') return
      if (multiline && !isBreak) return
      event.preventDefault()
      // One kind of line is enough, whatever keys were pressed for it.
      if (multiline) document.execCommand('insertParagraph')
    }
    field?.addEventListener('beforeinput', breakLine)
    return () => field?.removeEventListener('beforeinput', breakLine)
  }, [multiline])

  const isPasting = useRef(false)
  const report = () => {
    // The browser tells of each line. Reading the whole song for every one would take seconds.
    if (isPasting.current) return
    const read = surface.current ? readMarkedLines(surface.current, baseBold) : []
    const [line = EMPTY, ...others] = multiline ? read : [joined(read)]
    setEmpty(!line.text && others.every(({ text }) => !text))
    onChange([line, ...others])
  }

  const paste = (event: ClipboardEvent) => {
    event.preventDefault()
    isPasting.current = true
    pasteText(event.clipboardData, { multiline })
    isPasting.current = false
    report()
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: the elements for that know no styles
    <div
      ref={surface}
      role="textbox"
      tabIndex={0}
      aria-label={label}
      aria-multiline={multiline}
      aria-disabled={disabled}
      aria-placeholder={placeholder}
      data-placeholder={isEmpty ? placeholder : undefined}
      contentEditable={!disabled}
      spellCheck
      className={clsx('words-field', baseBold && 'chords', className)}
      onInput={report}
      onKeyDown={styleByKey}
      onPaste={paste}
      onDrop={(event) => event.preventDefault()}
      // A word that's dragged to the search, say, would be gone from here.
      onDragStart={({ dataTransfer }) => {
        dataTransfer.effectAllowed = 'copy'
      }}
    />
  )
})
