import type { HelpSection } from './helpWords.ts'

/** One page as it's saved: of its sections those that are listed, each whole. */
export interface HelpPageWords {
  title: string
  intro: string
  sections: { id: string; words: HelpSection }[]
}

/** Whether a tester edits help. A developer always does, and is offered no switch. */
export type HelpEditMode = { offered: false } | { offered: true; on: boolean; editsPath: string }

/** What is published for one version of the app. */
export interface LiveHelp {
  /** The number of the publish in force; null for the help that was shipped. */
  current: number | null
  history: { n: number; publishedAt: string }[]
}

export interface HelpPublishState {
  version: string
  keySet: boolean
  /** How many entries differ from the shipped help. */
  changed: number
  live: LiveHelp | null
  liveError: string | null
}
