import { useSyncExternalStore } from 'react'
import { readStored, writeStored } from '../../lib/storage.ts'
import { watched } from '../../lib/watched.ts'
import type { HelpPageBlock, HelpPagePart } from './helpPageBlocks.ts'

// What a tester types into a page of help exists nowhere else until it's saved. So the window remembers it, whatever closes.

interface HelpDraft {
  blocks: readonly HelpPageBlock[]
  /** It was cancelled or is being saved: it's offered, but isn't what the page opens with. */
  closed: boolean
}

const changes = watched(0)

/** A part of a page has a draft of its own. */
export const helpDraftPlace = (pageId: string, part?: HelpPagePart) =>
  ['pellucrane.helpDraft', pageId, ...(part?.sections ?? [])].join('/')

function write(place: string, text: string | null) {
  writeStored(place, text)
  changes.set(changes.get() + 1)
}

function readDraft(place: string): HelpDraft | null {
  const kept = readStored(place)
  return kept === null ? null : JSON.parse(kept)
}

export const keepHelpDraft = (place: string, blocks: HelpDraft['blocks'], { closed = false } = {}) =>
  write(place, JSON.stringify({ blocks, closed } satisfies HelpDraft))

/** What the page opens with in place of its saved words, if anything. */
export function openHelpDraft(place: string) {
  const draft = readDraft(place)
  return draft && !draft.closed ? draft.blocks : null
}

/** The page will open with it again. */
export function restoreHelpDraft(place: string) {
  const draft = readDraft(place)
  if (draft) keepHelpDraft(place, draft.blocks)
}

export const forgetHelpDraft = (place: string) => write(place, null)

/** Answers how to forget the draft as it is now; what is typed until then stays. */
export function draftBeingSaved(place: string) {
  const sent = readStored(place)
  return () => {
    if (readStored(place) === sent) forgetHelpDraft(place)
  }
}

export const useHasHelpDraft = (place: string) =>
  useSyncExternalStore(changes.subscribe, () => readStored(place) !== null)
