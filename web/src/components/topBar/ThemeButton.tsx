/*
 * Switches between the light and dark theme. The caller's props are spread first, so the size,
 * title, label and press set here win over them.
 */
import { Moon, Sun } from 'lucide-react'
import type { ComponentProps } from 'react'
import { useTheme } from '../../state/theme.ts'
import { NotebookButton } from '../controls/NotebookButton.tsx'

export function ThemeButton(props: ComponentProps<typeof NotebookButton>) {
  const { theme, toggleTheme } = useTheme()
  // What a press leads to: 'dark' gives the sun and "Light mode".
  const [other, Icon] = theme === 'dark' ? ['light', Sun] : ['dark', Moon]
  return (
    <NotebookButton
      {...props}
      size="icon"
      title={other === 'light' ? 'Light mode' : 'Dark mode'}
      aria-label={`Switch to ${other} mode`}
      onClick={toggleTheme}
    >
      <Icon size={16} />
    </NotebookButton>
  )
}
