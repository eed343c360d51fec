import { useSyncExternalStore } from 'react'
import { watched } from '../../lib/watched.ts'

const isOpen = watched(false)

export const isHelpOpen = isOpen.get
export const showHelp = isOpen.set
export const toggleHelp = () => isOpen.set(!isOpen.get())
export const useHelpOpen = () => useSyncExternalStore(isOpen.subscribe, isOpen.get)
