import { clsx } from 'clsx'
import { type KeyboardEvent, type MouseEvent, useEffect, useLayoutEffect, useRef } from 'react'
import type { TextMark } from '#shared/transcript.ts'
import type { WordsView } from '../../../data/edition.ts'
import { getsFocusBack } from '../../../lib/getsFocusBack.ts'
import { scrollThere } from '../../../lib/scrollThere.ts'
import { isSecondPress } from '../../../lib/secondPress.ts'
import { useStableCallback } from '../../../lib/useStableCallback.ts'
import { isTypingWords } from './isTypingWords.ts'
import { writeEdits } from './keptEdits.ts'
import { NewerWords } from './NewerWords.tsx'
import { type EditCaret, type OpenEdit, typeWords } from './openEdits.ts'
import { RichTextEditor } from './RichTextEditor.tsx'
import { type MarkedLine, placeCaret, selectAllIn, selectWord } from './richTextSurface.ts'
import type { TranscriptEditor } from './useTranscriptEditor.ts'

const markedLine = (text = '', marks?: TextMark[]): MarkedLine => ({ text, ...(marks && { marks }) })

const TEXT_LABEL = 'Edit transcript'
const chordsLabel = (line: number) => `Chords for line ${line + 1}`
const wordsLabel = (line: number) => `Lyric line ${line + 1}`

/** One line under its chords. */
function LineFields({ edit, line }: { edit: OpenEdit; line: number }) {
  const { typed, closing } = edit
  return (
    <>
      <RichTextEditor
        aria-label={chordsLabel(line)}
        baseBold
        placeholder="add chords or keys here …"
        initial={[markedLine(typed.chords[line], typed.chordMarks[line])]}
        disabled={closing}
        onChange={([{ text, marks }]) =>
          typeWords(edit, {
            chords: typed.chords.with(line, text),
            chordMarks: typed.chordMarks.with(line, marks),
          })
        }
      />
      <RichTextEditor
        aria-label={wordsLabel(line)}
        initial={[markedLine(typed.lines[line], typed.lineMarks[line])]}
        disabled={closing}
        onChange={([{ text, marks }]) =>
          typeWords(edit, {
            lines: typed.lines.with(line, text),
            lineMarks: typed.lineMarks.with(line, marks),
          })
        }
      />
    </>
  )
}

/** All lines in one field, without their chords. */
function TextField({ edit }: { edit: OpenEdit }) {
  const { typed, known, closing } = edit
  return (
    <RichTextEditor
      aria-label={TEXT_LABEL}
      multiline
      placeholder={known.length ? undefined : 'Write lyrics here…'}
      initial={typed.lines.map((text, line) => markedLine(text, typed.lineMarks[line]))}
      disabled={closing}
      onChange={(lines) =>
        typeWords(edit, {
          lines: lines.map(({ text }) => text),
          lineMarks: lines.map(({ marks }) => marks),
        })
      }
    />
  )
}

/** Browsers may keep what a page stores in memory for a minute, and it goes with them if they crash or the power does. */
const SAVE_EVERY_MS = 15_000

const START: EditCaret = { field: 'lyric', line: 0, column: Number.POSITIVE_INFINITY }

/** Over every line the fields have room for chords, so lines lie lower there than in the words. Scrolls one back to its place. */
const bringTo = (top: number, line: Element | null | undefined) =>
  line?.closest('.track-panel')?.scrollBy(0, line.getBoundingClientRect().top - top)

function takeFocus(body: Element, view: WordsView, caret: EditCaret | 'start') {
  const { field, line, column, top } = caret === 'start' ? START : caret
  const isText = view === 'text'
  const label = isText ? TEXT_LABEL : field === 'chord' ? chordsLabel(line) : wordsLabel(line)
  const surface = body.querySelector<HTMLElement>(`[aria-label="${label}"]`)
  if (!surface) return
  // The field of a whole song would be brought into the middle of the panel.
  surface.focus({ preventScroll: isText || top !== undefined })
  if (!isText && top !== undefined) bringTo(top, surface)
  if (!isText && caret === 'start') selectAllIn(surface)
  else placeCaret(surface, isText ? line : 0, column)
}

/** The line that was edited, or else the first in sight, stays in its place when the fields give way to the words. */
function keepPlace(body: Element) {
  const words = body.closest('.track-words')
  const edge = body.closest('.track-panel')?.getBoundingClientRect().top ?? 0
  const fields = [...body.querySelectorAll('.words-field')]
  const isInSight = (field: Element) => field.getBoundingClientRect().bottom > edge
  const field = fields.find((field) => field === document.activeElement) ?? fields.find(isInSight)
  if (!field) return
  const { top } = field.getBoundingClientRect()
  // Each line has two, the first for its chords.
  const at = fields.indexOf(field)
  const part = `[data-line="${Math.floor(at / 2)}"]:${at % 2 ? 'last' : 'first'}-child`
  queueMicrotask(() => bringTo(top, words?.querySelector(part)))
}

/** Whoever ended an edit by keys goes on from the words. */
const focusWords = () => document.querySelector<HTMLElement>('.lyric-lines')?.focus({ preventScroll: true })

/** The fields of an open edit. It's saved as soon as the user turns to anything else. */
export function TranscriptEditorBody({ editor }: { editor: TranscriptEditor }) {
  const body = useRef<HTMLDivElement>(null)
  const isFresh = useRef(true)
  const { edit } = editor
  const commit = useStableCallback(() => void editor.commit())
  const saveMeanwhile = useStableCallback(editor.saveMeanwhile)

  // biome-ignore lint/correctness/useExhaustiveDependencies: the caret is the user's from then on
  useLayoutEffect(() => {
    const fields = body.current
    if (fields && edit?.caret) takeFocus(fields, edit.view, edit.caret)
    return () => {
      if (fields) keepPlace(fields)
      if (isTypingWords()) queueMicrotask(focusWords)
    }
  }, [])

  useEffect(() => {
    const timer = setInterval(saveMeanwhile, SAVE_EVERY_MS)
    return () => clearInterval(timer)
  }, [saveMeanwhile])

  useEffect(() => {
    window.addEventListener('pagehide', writeEdits)
    return () => {
      window.removeEventListener('pagehide', writeEdits)
      writeEdits()
    }
  }, [])

  useEffect(() => {
    const press = ({ target }: PointerEvent) => {
      if (target instanceof Node && !body.current?.contains(target)) commit()
    }
    window.addEventListener('pointerdown', press, true)
    return () => window.removeEventListener('pointerdown', press, true)
  }, [commit])
  if (!edit) return null

  const endByKey = async () => {
    if (await editor.commit()) return
    // Below the last line of a long song nobody would see why it stays open.
    const words = body.current?.closest('.track-words')
    scrollThere(words?.querySelector<HTMLElement>('.newer-words, .words-note') ?? null)
  }
  const press = (event: KeyboardEvent) => {
    // Nobody types during a save, but the keys aren't the library's either: one of them archives.
    if (edit.closing) event.stopPropagation()
    const isDone = event.key === 'Escape' || (event.key === 'Enter' && (event.metaKey || event.ctrlKey))
    // An input method takes these keys for what is being composed.
    if (!isDone || event.nativeEvent.isComposing) return
    event.preventDefault()
    void endByKey()
  }
  /** A double click on a word opens the words and chooses that one, wherever it has moved as they opened. */
  const pointDown = (event: MouseEvent) => {
    if (isFresh.current && isSecondPress(event)) {
      event.preventDefault()
      selectWord()
    }
    isFresh.current = false
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it hears what its fields have no use for
    <div
      ref={body}
      className={clsx('words-editor', edit.view === 'chords' && 'chord-sheet')}
      // A press between the fields doesn't leave them.
      tabIndex={-1}
      onKeyDown={press}
      onMouseDown={pointDown}
      onBlur={({ currentTarget, relatedTarget }) => {
        if (currentTarget.contains(relatedTarget)) return
        // Whoever looks something up in another app types on where they were: their field is still the active one.
        if (isTypingWords() || getsFocusBack(relatedTarget)) saveMeanwhile()
        else commit()
      }}
    >
      {edit.view === 'text' ? (
        <TextField edit={edit} />
      ) : (
        edit.typed.lines.map((_text, line) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a line is known by its place
          <LineFields key={line} edit={edit} line={line} />
        ))
      )}
      {edit.newer && <NewerWords edit={edit} newer={edit.newer} />}
    </div>
  )
}
