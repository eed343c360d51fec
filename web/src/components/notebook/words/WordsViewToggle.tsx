import { AlignLeft, Guitar } from 'lucide-react'
import { showsChords } from '../../../data/edition.ts'
import { useEdition } from '../../../state/edition.tsx'
import { NotebookButton } from '../../controls/NotebookButton.tsx'
import type { TranscriptEditor } from './useTranscriptEditor.ts'

const VIEWS = [
  { view: 'text', label: 'Edit as text', tip: 'Lyrics', Icon: AlignLeft },
  { view: 'chords', label: 'Edit with chords', tip: 'Lyrics with Chords', Icon: Guitar },
] as const

/** Whether the words show with their chords, to read and to edit. */
export function WordsViewToggle({ editor }: { editor: TranscriptEditor }) {
  if (!showsChords(useEdition())) return null
  return VIEWS.map(({ view, label, tip, Icon }) => (
    <NotebookButton
      key={view}
      size="icon"
      data-help="notebook-track/text-and-chords-icons"
      aria-label={label}
      aria-pressed={editor.viewMode === view}
      tip="brief"
      tipLabel={tip}
      tipHideMs={1000}
      // A field that's open keeps the focus, and with it what is being typed, until the words are saved.
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => editor.showIn(view)}
    >
      <Icon aria-hidden className="size-4" />
    </NotebookButton>
  ))
}
