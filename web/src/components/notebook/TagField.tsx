/*
 * A combobox for adding one tag to a track. Typing, a click or an arrow key opens the list, whose
 * offers and refusal are worked out anew from the text on each render. The focus stays in the
 * input, and the marked offer is known only by its place in the list. Choosing one goes through
 * add, which hands the tag to the parent and then empties and closes the field.
 */
import { type KeyboardEvent, type Ref, useId, useMemo, useState } from 'react'
import { getLibraryTags, MAX_TAGS_PER_SONG } from '../../data/userTags.ts'
import { getsFocusBack } from '../../lib/getsFocusBack.ts'
import { useLibrary } from '../../state/library.tsx'
import { useTriageLabels } from '../../state/settings.tsx'
import { offeredTags, tagRefusal } from './tagOffers.ts'

interface TagFieldProps {
  own: readonly string[]
  onAdd: (tag: string) => void
  ref: Ref<HTMLInputElement>
}

/** Adds a tag: one of the library's, by arrows or pointer, or a new one. */
export function TagField({ own, onAdd, ref }: TagFieldProps) {
  const id = useId()
  const { recordings } = useLibrary().state
  const { labels } = useTriageLabels()
  const [typed, setTyped] = useState('')
  const [isOpen, setOpen] = useState(false)
  // The place of the marked offer; -1 stands for the typed text.
  const [marked, setMarked] = useState(-1)

  // The library is gone through only while the list is open.
  const libraryTags = useMemo(() => (isOpen ? getLibraryTags(recordings) : []), [isOpen, recordings])
  const offers = isOpen ? offeredTags(libraryTags, own, typed) : []
  const refusal = isOpen ? tagRefusal(typed, libraryTags, labels) : null
  const isFull = own.length >= MAX_TAGS_PER_SONG

  // New text changes the offers, so an old place could point at another tag.
  const type = (text: string) => {
    setTyped(text)
    setMarked(-1)
    setOpen(true)
  }
  // The order matters: type opens the list, and the later setOpen(false) wins.
  const close = () => {
    type('')
    setOpen(false)
  }
  const add = (tag: string) => {
    onAdd(tag)
    close()
  }
  const open = () => setOpen(!isFull)
  // An offer that isn't drawn yet has no element, and then nothing scrolls.
  const mark = (place: number) => {
    setMarked(place)
    document.getElementById(`${id}${place}`)?.scrollIntoView({ block: 'nearest' })
  }

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return
    // Any other key gives undefined and falls through to the branches below.
    const steps = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (steps) {
      event.preventDefault()
      open()
      // From the text itself, which is place -1, round and round.
      const places = offers.length + 1
      // With 3 offers there are 4 places: ArrowUp from -1 gives (-1 + 1 - 1 + 4) % 4 - 1 = 2, the
      // last, and ArrowDown from 2 gives -1 again. While the list is closed there are no offers,
      // so the result is -1 and the first press only opens it.
      mark(((marked + 1 + steps + places) % places) - 1)
    } else if (event.key === 'Enter') {
      event.preventDefault()
      const tag = offers[marked] ?? typed.trim()
      // A refusal is about the typed text, so it doesn't hold back a marked offer.
      if (tag && (offers[marked] || !refusal)) add(tag)
    } else if (event.key === 'Escape') {
      event.preventDefault()
      close()
    }
  }

  return (
    <>
      <input
        ref={ref}
        type="text"
        role="combobox"
        aria-label="Add tag"
        aria-autocomplete="list"
        aria-expanded={isOpen}
        aria-controls={`${id}offers`}
        aria-activedescendant={marked >= 0 ? `${id}${marked}` : undefined}
        aria-describedby={refusal ? `${id}refusal` : undefined}
        placeholder={isFull ? `${MAX_TAGS_PER_SONG} tags at most` : 'Add tag'}
        // Not disabled, which would drop the focus.
        readOnly={isFull}
        autoComplete="off"
        spellCheck={false}
        className="tag-field"
        value={typed}
        onChange={(event) => type(event.target.value)}
        onClick={open}
        onFocus={() => setOpen(typed !== '')}
        onBlur={({ currentTarget, relatedTarget }) => {
          // While another app is in front it's still the active one.
          const isComingBack = currentTarget === document.activeElement || getsFocusBack(relatedTarget)
          // Only the list closes here; the text and the mark wait for the focus to return.
          if (isComingBack) setOpen(false)
          else close()
        }}
        onKeyDown={onKeyDown}
      />
      {isOpen && (offers.length > 0 || refusal) && (
        <div className="menu tag-offers">
          {refusal && (
            <p id={`${id}refusal`} role="status" className="menu-label">
              {refusal}
            </p>
          )}
          <div id={`${id}offers`} role="listbox" aria-label="Tags">
            {offers.map((tag, index) => (
              // biome-ignore lint/a11y/useFocusableInteractive: the focus stays in the field, which names the marked one
              <div
                key={tag}
                id={`${id}${index}`}
                role="option"
                aria-selected={index === marked}
                data-highlighted={index === marked || undefined}
                className="menu-item"
                // Before the field loses the focus and the list closes.
                onPointerDown={(event) => {
                  event.preventDefault()
                  add(tag)
                }}
                onPointerMove={() => setMarked(index)}
              >
                {tag}
              </div>
            ))}
          </div>
        </div>
      )}
    </>
  )
}
