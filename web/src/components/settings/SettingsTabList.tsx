/*
 * Draws the row of tabs and lets the user move along it by click or arrow key. Both ways go
 * through one function that stores the tab and then tells the parent, which holds the selection.
 * Only the selected tab is in the Tab order, so the arrow keys are the way to the others.
 */
import type { KeyboardEvent } from 'react'
import { mergeClassNames } from '../../lib/classNames.ts'
import {
  adjacentSettingsTab,
  SETTINGS_TABS,
  type SettingsTab,
  storeSettingsTab,
} from '../../state/settingsTabs.ts'

const STEPS = new Map([
  ['ArrowLeft', -1],
  ['ArrowRight', 1],
] as const)

/**
 * The panels build their ids with these two as well; aria-controls and aria-labelledby only meet
 * if both sides use them.
 */
export const tabId = (id: SettingsTab) => `settings-tab-${id}`
export const panelId = (id: SettingsTab) => `settings-panel-${id}`

interface SettingsTabListProps {
  selected: SettingsTab
  onSelect: (id: SettingsTab) => void
}

export function SettingsTabList({ selected, onSelect }: SettingsTabListProps) {
  /** What the user goes to themselves is where Settings opens next. */
  const choose = (id: SettingsTab) => {
    storeSettingsTab(id)
    onSelect(id)
  }
  const hearKey = (event: KeyboardEvent) => {
    // The cast only satisfies the map's type: other keys find nothing and keep their usual effect.
    const step = STEPS.get(event.key as 'ArrowLeft' | 'ArrowRight')
    if (!step) return
    event.preventDefault()
    const next = adjacentSettingsTab(selected, step)
    choose(next)
    // Focus follows the selection. It needn't wait for the next render, as a button with tabIndex
    // -1 can still be focused by script.
    document.getElementById(tabId(next))?.focus()
  }

  return (
    <div role="tablist" aria-label="Settings" className="flex gap-1 border-b border-line" onKeyDown={hearKey}>
      {SETTINGS_TABS.map(({ id, label }) => (
        <button
          key={id}
          type="button"
          role="tab"
          id={tabId(id)}
          aria-selected={id === selected}
          aria-controls={panelId(id)}
          tabIndex={id === selected ? 0 : -1}
          className={mergeClassNames(
            '-mb-px h-9 -outline-offset-2 border-b-2 border-transparent px-3 text-soft hover:text-text',
            id === selected && 'border-accent font-medium text-text',
          )}
          onClick={() => choose(id)}
        >
          {label}
        </button>
      ))}
    </div>
  )
}
