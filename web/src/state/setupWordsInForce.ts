import { createContext, useContext } from 'react'
import {
  SETUP_WORDS,
  type SetupKey,
  type SetupSection,
  type SetupVars,
  setupText,
} from '../data/setupWords.ts'

/** The words that setup shows: the built-in ones, unless an edited copy is given here. */
export const SetupWordsInForce = createContext(SETUP_WORDS)

export const useSetupWords = () => useContext(SetupWordsInForce)

export function useSetupText() {
  const words = useSetupWords()
  return <Section extends SetupSection>(section: Section, key: SetupKey<Section>, vars?: SetupVars) =>
    setupText(words, section, key, vars)
}
