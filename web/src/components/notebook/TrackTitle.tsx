import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useLibrary } from '../../state/library.tsx'

interface TitleFieldProps {
  title: string
  /** With nothing typed the title stays. */
  onEnd: (typed?: string) => void
}

function TitleField({ title, onEnd }: TitleFieldProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  const focusedBefore = useRef<Element | null>(null)
  const isLeftForOther = useRef(false)
  const ended = useRef(false)
  // The track may get another title meanwhile. Whoever typed nothing doesn't want the old one back.
  const [first] = useState(title)
  const end = (typed?: string) => {
    if (ended.current) return
    ended.current = true
    onEnd(typed === first ? undefined : typed)
  }
  const endNow = useRef(end)
  endNow.current = end
  useLayoutEffect(() => {
    const text = field.current
    focusedBefore.current = document.activeElement
    text?.select()
    // A field that is taken away, because another track opened, isn't left first: what was typed must not go with it.
    return () => endNow.current(text?.value)
  }, [])
  // Whoever renames by keys goes on from where they were.
  useEffect(
    () => () => {
      // On its way to what was clicked, the focus is nowhere.
      if (isLeftForOther.current || document.activeElement !== document.body) return
      const before = focusedBefore.current
      const next =
        before?.isConnected && before !== document.body ? before : document.getElementById(TITLE_ID)
      if (next instanceof HTMLElement) next.focus({ preventScroll: true })
    },
    [],
  )

  const onKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return
    event.preventDefault()
    end(event.key === 'Enter' ? event.currentTarget.value : undefined)
  }

  return (
    <textarea
      ref={field}
      aria-label="Edit title"
      rows={1}
      spellCheck={false}
      className="track-title editing"
      defaultValue={first}
      onKeyDown={onKeyDown}
      onBlur={({ currentTarget, relatedTarget }) => {
        isLeftForOther.current = relatedTarget !== null
        end(currentTarget.value)
      }}
    />
  )
}

const TITLE_ID = 'open-track-title'

/** The name of the open track. A click or Return edits it in its place. */
export function TrackTitle({ id, title }: { id: string; title: string }) {
  const { state, dispatch } = useLibrary()

  const end = (typed = title) => {
    // A pasted title may bring line breaks.
    const renamed = typed.replace(/[\r\n]+/g, ' ').trim()
    if (renamed && renamed !== title.trim()) dispatch({ type: 'RENAME', id, title: renamed })
    dispatch({ type: 'END_TITLE_EDIT' })
  }

  return (
    <h2 data-help="notebook-track/title">
      {state.titleEditingId === id ? (
        <TitleField title={title} onEnd={end} />
      ) : (
        <button
          id={TITLE_ID}
          type="button"
          title={title}
          className="track-title"
          onClick={() => dispatch({ type: 'START_TITLE_EDIT', id })}
        >
          {title}
        </button>
      )}
    </h2>
  )
}
