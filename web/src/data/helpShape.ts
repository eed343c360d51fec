/*
 * Fixes which help pages and sections there are, their order, and which entries show under a
 * condition only. A section hangs on a tab or step through its own field, and an entry's condition
 * is looked up in `ITEM_FLAGS` by an id made of section and key, as in 'notebook-top-bar/tuner'.
 */
import type { BETA_SCOPE } from './betaScope.ts'
import { workHelpTwins } from './edition.ts'

/** What there is help about, and in which order. The words say everything else. */

type Feature = keyof typeof BETA_SCOPE

interface SectionShape {
  id: string
  /** The tab of Settings that it's about. */
  tab?: string
  /** The step of setup that it's about. */
  step?: string
  /** It shows only while this is on. */
  feature?: Feature
}

interface PageShape {
  id: 'notebook' | 'settings' | 'setup'
  sections: readonly SectionShape[]
}

/**
 * A section's id can't be worked out from its step: 'setup-processing' belongs to the step 'show',
 * and 'setup-voice-memos' to 'voiceMemos'. Both must be written out.
 */
export const SHAPES: readonly PageShape[] = [
  {
    id: 'notebook',
    sections: [
      { id: 'notebook-top-bar' },
      { id: 'notebook-ribbon' },
      { id: 'notebook-filters' },
      { id: 'notebook-list' },
      { id: 'notebook-track' },
      { id: 'notebook-quiet' },
      { id: 'notebook-keys' },
    ],
  },
  {
    id: 'settings',
    sections: [
      { id: 'settings-top-bar' },
      { id: 'settings-general', tab: 'general' },
      { id: 'settings-sync', tab: 'sync' },
      { id: 'settings-archive', tab: 'archive' },
      { id: 'settings-backups', tab: 'backups' },
      { id: 'settings-privacy', tab: 'privacy' },
      { id: 'settings-advanced', tab: 'advanced', feature: 'advancedTab' },
      { id: 'settings-about', tab: 'about' },
    ],
  },
  {
    id: 'setup',
    sections: [
      { id: 'setup-welcome', step: 'welcome' },
      { id: 'setup-models', step: 'models' },
      { id: 'setup-voice-memos', step: 'voiceMemos' },
      { id: 'setup-notes', step: 'notes' },
      { id: 'setup-name', step: 'name' },
      { id: 'setup-processing', step: 'show' },
    ],
  },
]

/** When an entry shows that doesn't always. */
export interface HelpItemFlags {
  /**
   * A flag is true or absent, so an entry without one has no such condition.
   */
  musicOnly?: true
  workOnly?: true
  feature?: Feature
}

/** By the entry's id. */
export const ITEM_FLAGS = new Map<string, HelpItemFlags>([
  ...workHelpTwins().flatMap(([music, work]): [string, HelpItemFlags][] => [
    [music, { musicOnly: true }],
    [work, { workOnly: true }],
  ]),
  ['notebook-top-bar/tuner', { musicOnly: true }],
  ['notebook-track/text-and-chords-icons', { musicOnly: true }],
  ['notebook-track/edit-with-chords', { musicOnly: true }],
  ['notebook-track/share-to-reddit', { musicOnly: true }],
  ['settings-sync/sync-with-iphone', { feature: 'phoneSync' }],
  ['settings-sync/import-folder', { feature: 'importFolder' }],
  ['settings-advanced/transcribe-backend', { feature: 'transcribeBackend' }],
  ['settings-advanced/titles-on-phone-experimental', { feature: 'phoneTitles' }],
])

/**
 * The pairs of twins come first, music before work, then the single entries. An id occurs once,
 * since a later entry in the map replaces an earlier one of the same id.
 */
export const flaggedHelpItemIds = () => [...ITEM_FLAGS.keys()]

/**
 * Takes any string: an id that no page has gives an empty list and throws nothing.
 */
export const helpPageSectionIds = (pageId: string) =>
  SHAPES.find(({ id }) => id === pageId)?.sections.map(({ id }) => id) ?? []
