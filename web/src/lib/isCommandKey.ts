type PressedKey = Pick<KeyboardEvent, 'key' | 'metaKey' | 'shiftKey' | 'altKey' | 'ctrlKey'>

/** Command and this letter, with nothing else held. */
export const isCommandKey = ({ key, metaKey, shiftKey, altKey, ctrlKey }: PressedKey, letter: string) =>
  key.toLowerCase() === letter && metaKey && !shiftKey && !altKey && !ctrlKey
