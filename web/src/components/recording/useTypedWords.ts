import { type RefObject, useEffect } from 'react'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { isTypingTarget } from '../../state/listKeys.ts'

/** A tuning that was chosen keeps the focus, but no letter means anything to it. */
const takesLetters = (target: EventTarget | null) =>
  target instanceof Element &&
  ((isTypingTarget(target) && !target.matches('[type="radio"]')) ||
    // An open menu goes to the item that begins with the letter.
    target.closest('[role="menu"]') !== null)

/**
 * Whoever simply types while the blank track is open means its words, though another control has the focus, or none after a
 * click beside them. A key that moves the focus is typed where it went.
 */
export function useTypedWords(field: RefObject<HTMLTextAreaElement | null>, text: string) {
  const hear = useStableCallback((event: KeyboardEvent) => {
    const { key, metaKey, ctrlKey, target } = event
    if (metaKey || ctrlKey || field.current?.disabled || takesLetters(target)) return
    const isBetweenWords = (key === ' ' || key === 'Enter') && text !== '' && target === document.body
    if (!isBetweenWords && !/^\S$/u.test(key)) return
    // The library's keys are heard on the window, where a space plays.
    event.stopPropagation()
    field.current?.focus()
  })
  useEffect(() => {
    // Words that were left unsaved go on at their end.
    const end = field.current?.textLength ?? 0
    field.current?.setSelectionRange(end, end)
    document.addEventListener('keydown', hear)
    return () => document.removeEventListener('keydown', hear)
  }, [field, hear])
}
