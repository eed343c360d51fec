/*
 * Draws one tab for each take of a song, with a bar between neighbours, and marks the one whose
 * words are shown. It keeps no choice of its own: a click hands the take's id to the parent, which
 * passes it back as shownId.
 */
import { Fragment } from 'react'
import { helpIdFor, takeNames } from '../../data/edition.ts'
import type { FamilyTranscriptTab } from '../../data/takeFamilies.ts'
import { useEdition } from '../../state/edition.tsx'
import { NotebookButton } from '../controls/NotebookButton.tsx'
import { Bar } from './Bar.tsx'

interface TakeTabsProps {
  tabs: readonly FamilyTranscriptTab[]
  shownId: string
  onChoose: (id: string) => void
}

/** Whose words are shown, where a song has several takes. */
export function TakeTabs({ tabs, shownId, onChoose }: TakeTabsProps) {
  const edition = useEdition()
  // A single take leaves nothing to choose between, so the whole tab list is left out.
  if (tabs.length < 2) return null
  return (
    <div
      role="tablist"
      aria-label={takeNames(edition).takesTitle}
      data-help={helpIdFor('notebook-track/take-tabs', edition)}
      className="take-tabs"
    >
      {tabs.map(({ id, label }, at) => (
        <Fragment key={id}>
          {at > 0 && <Bar />}
          <NotebookButton
            role="tab"
            size="sm"
            data-take-id={id}
            aria-selected={id === shownId}
            onClick={() => onChoose(id)}
          >
            {label}
          </NotebookButton>
        </Fragment>
      ))}
    </div>
  )
}
