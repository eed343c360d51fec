import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { errorMessage } from '#shared/errorMessage.ts'
import type { SettingsResponse } from '#shared/settings.ts'
import { fetchSettings, saveSettings } from '../../data/api/settings.ts'
import { onWindowEvent, RESTORED_EVENT } from '../../data/windowEvents.ts'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { useLibrary } from '../../state/library.tsx'
import { notifySettingsSaved } from '../../state/settings.tsx'
import {
  formAfterNews,
  formAfterSave,
  formFrom,
  isUnsaved,
  patchFrom,
  type SettingsForm,
} from './settingsForm.ts'
import type { StatusLine } from './useStatusLine.ts'

/** So long after the last change. */
const SAVE_AFTER_MS = 500

/** The settings while they are on screen. Whatever is changed is saved by itself, until it's saved. */
export function useSettingsForm(opened: SettingsResponse, { setMessage, setError }: StatusLine) {
  const { sendEdit, showUnsaved } = useLibrary()
  const [{ settings, form }, setShown] = useState(() => ({ settings: opened, form: formFrom(opened) }))
  const [isSaving, setSaving] = useState(false)
  const lastSave = useRef({ form: null as SettingsForm | null, hasFailed: false })
  const isGone = useRef(false)
  const isRestored = useRef(false)
  const mustSave = isUnsaved(form, settings)

  /** Where the user is by then. */
  const tellFailure = (error: unknown) => {
    if (isGone.current) showUnsaved(`Your last change wasn’t saved: ${errorMessage(error)}`)
    else setError(errorMessage(error))
  }

  const send = async () => {
    lastSave.current.form = form
    const reply = await sendEdit(() => saveSettings(patchFrom(form, settings)))
    notifySettingsSaved()
    return reply
  }

  const save = useStableCallback(async () => {
    if (isRestored.current) return
    setSaving(true)
    setMessage(null)
    // Tried again and again, a save that's refused would make its reason blink.
    if (!lastSave.current.hasFailed) setError(null)
    try {
      const reply = await send()
      setShown((now) => ({ settings: reply, form: formAfterSave(now.form, form, reply) }))
      if (lastSave.current.hasFailed) setError(null)
      setMessage('Saved. New transcribe runs use these settings immediately.')
      lastSave.current.hasFailed = false
    } catch (error) {
      tellFailure(error)
      lastSave.current.hasFailed = true
    }
    setSaving(false)
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: with each change the wait begins anew
  useEffect(() => {
    if (!mustSave || isSaving) return
    const timer = setTimeout(save, SAVE_AFTER_MS)
    return () => clearTimeout(timer)
  }, [form, mustSave, isSaving, save])

  /** What was changed a moment ago isn't lost with the screen. */
  const leave = useStableCallback(() => {
    if (!mustSave || isRestored.current || lastSave.current.form === form) return
    send().catch(tellFailure)
  })
  useEffect(() => {
    // Captured, so that this save counts when `LibraryStore` asks whether edits are under way.
    window.addEventListener('beforeunload', leave, { capture: true })
    return () => {
      window.removeEventListener('beforeunload', leave, { capture: true })
      isGone.current = true
      leave()
    }
  }, [leave])

  // In place once the form is seen, since the user may come back to the window at that very moment.
  useLayoutEffect(() => {
    // Since a save says them all, it must know what another window has changed. In turn with the saves, so it's the latest.
    const readAgain = () =>
      void sendEdit(fetchSettings).then(
        (news) => setShown((now) => ({ settings: news, form: formAfterNews(now.form, now.settings, news) })),
        () => {},
      )
    window.addEventListener('focus', readAgain)
    // These are the settings that the restore has replaced.
    const stopListening = onWindowEvent(RESTORED_EVENT, () => {
      isRestored.current = true
    })
    return () => {
      window.removeEventListener('focus', readAgain)
      stopListening()
    }
  }, [sendEdit])

  const change = (news: Partial<SettingsForm>) =>
    setShown((now) => ({ ...now, form: { ...now.form, ...news } }))
  return { settings, form, change, isSaving }
}
