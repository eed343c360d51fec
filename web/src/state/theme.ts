import { useEffect, useState } from 'react'
import { readStored, writeStored } from '../lib/storage.ts'

export type Theme = 'light' | 'dark'

const THEME_KEY = 'pellucrane.theme'

/** The window is dark unless the user chose light, whatever the Mac's own look. */
export const themeFor = (stored: Theme | null): Theme => stored ?? 'dark'

export function readStoredTheme(): Theme | null {
  const stored = readStored(THEME_KEY)
  return stored === 'light' || stored === 'dark' ? stored : null
}

export function applyTheme(theme: Theme) {
  const page = document.documentElement
  page.classList.toggle('dark', theme === 'dark')
  page.style.colorScheme = theme
}

export function saveTheme(theme: Theme) {
  writeStored(THEME_KEY, theme)
  applyTheme(theme)
}

export function toggleStoredTheme(): Theme {
  const theme = themeFor(readStoredTheme()) === 'dark' ? 'light' : 'dark'
  saveTheme(theme)
  return theme
}

export function useTheme() {
  const [stored, setStored] = useState(readStoredTheme)
  const theme = themeFor(stored)
  useEffect(() => applyTheme(theme), [theme])
  return {
    theme,
    stored,
    setTheme: (chosen: Theme) => {
      saveTheme(chosen)
      setStored(chosen)
    },
    toggleTheme: () => {
      const chosen = toggleStoredTheme()
      setStored(chosen)
      return chosen
    },
  }
}
