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

/** It opened by itself. */
let isOffered = false
export const isHelpOffered = () => isOffered

export const isHelpOpen = isOpen.get
export function showHelp(shows: boolean) {
  if (!shows && !mayClose()) return
  isOffered = false
  isOpen.set(shows)
}
/** Opens help for a user who didn't ask for it, and goes on where they are. */
export function offerHelp() {
  isOffered = true
  isOpen.set(true)
}
export const toggleHelp = () => showHelp(!isOpen.get())
export const useHelpOpen = () => useSyncExternalStore(isOpen.subscribe, isOpen.get)
