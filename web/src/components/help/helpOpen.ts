import { useSyncExternalStore } from 'react'
import { watched } from '../../lib/watched.ts'

const isOpen = watched(false)
const always = () => true
let mayClose = always

/** Asks each time before help closes, whoever closes it, until the answered function is called. */
export function beforeHelpCloses(ask: () => boolean) {
  mayClose = ask
  return () => {
    mayClose = always
  }
}

export const isHelpOpen = isOpen.get
export function showHelp(shows: boolean) {
  if (shows || mayClose()) isOpen.set(shows)
}
export const toggleHelp = () => showHelp(!isOpen.get())
export const useHelpOpen = () => useSyncExternalStore(isOpen.subscribe, isOpen.get)
