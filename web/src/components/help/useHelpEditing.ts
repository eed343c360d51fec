import { useEffect, useRef, useState } from 'react'
import type { HelpPageWords } from '#shared/helpEditing.ts'
import type { HelpWords } from '#shared/helpWords.ts'
import { fetchPublishedHelpWords } from '../../data/api/help.ts'
import { fetchDevHelpText, saveDevHelpPage, saveHelpEditMode } from '../../data/api/helpEditing.ts'
import { fetchHelpEditMode } from '../../data/api/testers.ts'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { draftBeingSaved, helpDraftPlace, restoreHelpDraft } from './helpDrafts.ts'
import {
  announceHelpEditMode,
  editModeAfter,
  onHelpEditRequest,
  takeHelpEditRequest,
} from './helpEditMode.ts'
import type { HelpPagePart } from './helpPageBlocks.ts'
import { withHelpPage } from './readHelpPage.ts'

const SAVED_MS = 2500

/** The words that help shows now, and the editing of them by those who may. */
export function useHelpEditing() {
  const [mode, setMode] = useState({ offered: false, on: false })
  /** Kept under the edited ones, for when those are put away. */
  const [published, setPublished] = useState<HelpWords | null>(null)
  const [edited, setEdited] = useState<HelpWords | null>(null)
  const [saved, setSaved] = useState<'saving' | 'saved' | 'failed' | null>(null)
  const [saves, setSaves] = useState(0)
  const isSwitching = useRef(false)

  /** The latest question for the edited words. Whatever changes them here makes the answer to an earlier one old. */
  const question = useRef(0)
  const askForEdited = async () => {
    question.current += 1
    const asked = question.current
    const words = await fetchDevHelpText()
    if (words && asked === question.current) setEdited(words)
    return words
  }

  const askForPublished = async () => setPublished(await fetchPublishedHelpWords())

  const switchMode = async (wanted: boolean) => {
    isSwitching.current = true
    const on = await saveHelpEditMode(wanted).catch(() => mode.on)
    isSwitching.current = false
    announceHelpEditMode(on)
    setMode({ offered: true, on })
    if (on) return void askForEdited()
    question.current += 1
    setEdited(null)
    // This Mac may have published others meanwhile.
    void askForPublished()
  }
  const hearRequest = useStableCallback(() => {
    if (!mode.offered || isSwitching.current) return
    const request = takeHelpEditRequest()
    if (request && editModeAfter(request, mode.on) !== mode.on) void switchMode(!mode.on)
  })
  useEffect(() => onHelpEditRequest(hearRequest), [hearRequest])
  // One may have come before the mode was known, or while it changed.
  // biome-ignore lint/correctness/useExhaustiveDependencies: it's tried again with each mode
  useEffect(hearRequest, [mode])

  const open = useStableCallback(() => {
    void askForEdited().then((words) => {
      if (!words) void askForPublished()
    })
  })
  useEffect(() => {
    open()
    let isOpen = true
    void fetchHelpEditMode().then((found) => {
      if (!isOpen) return
      const on = found.offered && found.on
      announceHelpEditMode(on)
      setMode({ offered: found.offered, on })
    })
    return () => {
      isOpen = false
    }
  }, [open])

  useEffect(() => {
    if (saved !== 'saved') return undefined
    const passing = setTimeout(() => setSaved(null), SAVED_MS)
    return () => clearTimeout(passing)
  }, [saved])

  const savePage = async (pageId: string, page: HelpPageWords, part?: HelpPagePart) => {
    const place = helpDraftPlace(pageId, part)
    const forgetDraft = draftBeingSaved(place)
    question.current += 1
    setEdited((words) => words && withHelpPage(words, pageId, page))
    setSaved('saving')
    try {
      await saveDevHelpPage(pageId, page)
      forgetDraft()
      setSaved('saved')
      setSaves((count) => count + 1)
    } catch {
      restoreHelpDraft(place)
      setSaved('failed')
      // So that help shows what is really there.
      void askForEdited()
    }
  }

  return {
    words: edited ?? published,
    /** The words can be edited, and these are the edited ones. */
    isEditable: edited !== null,
    mode,
    savePage,
    saved,
    /** How often a page was saved since help was opened. */
    saves,
  }
}
