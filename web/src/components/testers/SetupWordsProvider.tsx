import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react'
import type { EditableSetupWords } from '#shared/setupEditing.ts'
import { fetchDevSetupWords, fetchHelpEditMode, saveDevSetupText } from '../../data/api/testers.ts'
import { SETUP_WORDS, withAppNameInSetup, withSetupText } from '../../data/setupWords.ts'
import { useAppName } from '../../state/edition.tsx'
import { SetupWordsInForce } from '../../state/setupWordsInForce.ts'
import { onHelpEditModeChange } from '../help/helpEditMode.ts'
import type { SetupEditHandle } from './setupEditSession.ts'

interface SetupEditing extends EditableSetupWords {
  /** Fails with the reason why a text can't be saved. */
  save: (section: string, key: string, text: string) => Promise<void>
}

/** Null while nothing can be edited. */
const SetupEditingContext = createContext<SetupEditing | null>(null)

/**
 * Whether help's edit mode is on, which setup's words follow. A developer build has no such mode: whoever goes through setup
 * there would edit the sources with each click on a text.
 */
function useHelpEditMode() {
  const [isOn, setOn] = useState(false)
  useEffect(() => {
    let isDecided = false
    const decide = (on: boolean) => {
      isDecided = true
      setOn(on)
    }
    const stop = onHelpEditModeChange(decide)
    void fetchHelpEditMode().then((mode) => {
      // What was announced since is newer.
      if (!isDecided) decide(mode.offered && mode.on)
    })
    return () => {
      isDecided = true
      stop()
    }
  }, [])
  return isOn
}

/** Gives the screen inside it setup's words: the built-in ones, or this Mac's own while a tester edits them. */
export function SetupWordsProvider({ children }: { children: ReactNode }) {
  const isOn = useHelpEditMode()
  const [copy, setCopy] = useState<EditableSetupWords | null>(null)
  useEffect(() => {
    if (!isOn) return
    let isOver = false
    void fetchDevSetupWords().then((answer) => {
      if (!isOver) setCopy(answer)
    })
    return () => {
      isOver = true
      setCopy(null)
    }
  }, [isOn])

  const editing = useMemo(
    (): SetupEditing | null =>
      copy && {
        ...copy,
        save: async (section, key, text) => {
          await saveDevSetupText(section, key, text)
          setCopy((now) => now && { ...now, words: withSetupText(now.words, section, key, text) })
        },
      },
    [copy],
  )
  const appName = useAppName()
  const shown = useMemo(() => withAppNameInSetup(copy?.words ?? SETUP_WORDS, appName), [copy, appName])
  return (
    <SetupEditingContext value={editing}>
      <SetupWordsInForce value={shown}>{children}</SetupWordsInForce>
    </SetupEditingContext>
  )
}

/** Null where the text can't be edited. */
export function useSetupEdit(section: string, key: string): SetupEditHandle | null {
  const editing = useContext(SetupEditingContext)
  const raw = editing?.editable.includes(section) ? editing.words.sections[section]?.[key] : undefined
  if (!editing || raw === undefined) return null
  return { section, key, raw, save: (text) => editing.save(section, key, text) }
}
