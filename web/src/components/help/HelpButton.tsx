import { CircleHelp } from 'lucide-react'
import type { ComponentProps } from 'react'
import { NotebookButton } from '../controls/NotebookButton.tsx'
import { toggleHelp, useHelpOpen } from './helpOpen.ts'

/** Opens and closes help, from the top bar. The tour finds it by its mark. */
export function HelpButton(props: Pick<ComponentProps<typeof NotebookButton>, 'tip'>) {
  const isOpen = useHelpOpen()
  return (
    <NotebookButton
      {...props}
      size="icon"
      data-tour="help"
      aria-label={isOpen ? 'Close help' : 'Help'}
      aria-pressed={isOpen}
      title={isOpen ? 'Close help' : 'Help for this page'}
      onClick={toggleHelp}
    >
      <CircleHelp aria-hidden size={16} />
    </NotebookButton>
  )
}
