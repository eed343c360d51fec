import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useState,
  useSyncExternalStore,
} from 'react'
import { watchClicks } from '../lib/clickedButtons.ts'
import { LibraryStore } from './libraryStore.ts'
import { isPastMenu, libraryKeyDown } from './listKeys.ts'
import { usePreferences } from './settings.tsx'
import { shownList } from './shownList.ts'

/** Holds the store itself, which is the same for the page's whole life, so a change redraws only those who read it. */
const StoreContext = createContext<LibraryStore | null>(null)

export function LibraryProvider({ children }: { children: ReactNode }) {
  const { askBeforeArchiving } = usePreferences()
  const [store] = useState(() => new LibraryStore())
  useLayoutEffect(() => {
    store.askBeforeArchiving = askBeforeArchiving
  }, [store, askBeforeArchiving])
  useEffect(() => store.start(), [store])
  return <StoreContext value={store}>{children}</StoreContext>
}

function useStore() {
  const store = useContext(StoreContext)
  if (!store) throw new Error('useLibrary must be used within LibraryProvider')
  return store
}

export function useLibrary() {
  const { subscribe, value } = useStore()
  return useSyncExternalStore(subscribe, value)
}

/** The library's keys work wherever the focus is, for as long as the calling view is on screen. */
export function useKeyboardShortcuts(keyDown = libraryKeyDown, spaceDoes: (() => void) | null = null) {
  const store = useStore()
  useEffect(() => {
    const hear = (event: KeyboardEvent) => keyDown(event, store.value(), shownList(), spaceDoes)
    const hearFirst = (event: KeyboardEvent) => {
      if (!isPastMenu(event)) return
      event.stopPropagation()
      hear(event)
    }
    const stopWatching = watchClicks()
    window.addEventListener('keydown', hearFirst, true)
    window.addEventListener('keydown', hear)
    return () => {
      stopWatching()
      window.removeEventListener('keydown', hearFirst, true)
      window.removeEventListener('keydown', hear)
    }
  }, [store, keyDown, spaceDoes])
}
