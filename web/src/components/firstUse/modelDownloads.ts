import { useEffect, useRef, useState } from 'react'
import { errorMessage } from '#shared/errorMessage.ts'
import type { ApiModel } from '#shared/models.ts'
import { type DownloadReason, downloadModel, removeModel } from '../../data/api/models.ts'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { type ForModels, setupModels } from '../../state/firstUse.ts'
import type { SetupStepData } from './setupStepData.ts'

export interface ModelDownload {
  /** Null while this window follows no download of the model. */
  percent: number | null
  /** Why the last one broke off; null when it didn't. */
  stopped: 'stopped' | 'stoppedFull' | null
  start: () => void
  /** Fails with the server's reason. */
  remove: () => Promise<void>
  removing: boolean
}

export type ModelDownloads = ForModels<ModelDownload>

/** No connection helps where there's no room. */
const DISK_FULL = /\b(?:ENOSPC|EDQUOT)\b/

export type AutoStart = 'undecided' | 'decided'

/** A model that is missing is fetched unasked, but only once: whoever removes it afterwards doesn't want it. */
export function decideAutoStart(
  state: AutoStart,
  model: Pick<ApiModel, 'downloaded'> | undefined,
  downloading: boolean,
): { state: AutoStart; start: boolean } {
  if (state === 'decided' || !model) return { state, start: false }
  return { state: 'decided', start: !model.downloaded && !downloading }
}

function useModelDownload(
  model: ApiModel | undefined,
  refresh: () => Promise<void>,
  name: string,
  isUnasked: boolean,
): ModelDownload {
  const [percent, setPercent] = useState<number | null>(null)
  const [stopped, setStopped] = useState<ModelDownload['stopped']>(null)
  const [removing, setRemoving] = useState(false)
  const attempt = useRef({
    isRunning: false,
    wasRemoved: false,
    autoStart: (isUnasked ? 'undecided' : 'decided') as AutoStart,
  })
  const isGone = useRef(false)
  useEffect(() => {
    isGone.current = false
    return () => {
      isGone.current = true
    }
  }, [])

  const follow = useStableCallback(async (why: DownloadReason) => {
    const now = attempt.current
    if (!model || now.isRunning) return
    now.isRunning = true
    now.wasRemoved = false
    setPercent(0)
    setStopped(null)
    try {
      const end = await downloadModel(model.id, why, (reached) => {
        // Each that is still followed holds one of the few connections that the window has.
        if (isGone.current) throw new Error('Nobody looks at it any more')
        setPercent(reached)
      })
      // What was to be followed had broken off by then, and why may be known already.
      if (end === 'idle') setStopped(stopped ?? 'stopped')
      // Before the percentage goes: in between, the model would seem to be neither there nor on its way.
      await refresh()
    } catch (error) {
      if (!now.wasRemoved && !isGone.current) {
        console.error(`${name} download stopped`, error)
        setStopped(DISK_FULL.test(errorMessage(error)) ? 'stoppedFull' : 'stopped')
      }
    } finally {
      now.isRunning = false
      now.wasRemoved = false
      setPercent(null)
    }
  })

  async function remove() {
    if (!model) return
    const now = attempt.current
    now.wasRemoved = now.isRunning
    setRemoving(true)
    try {
      await removeModel(model.id)
      setStopped(null)
    } catch (error) {
      now.wasRemoved = false
      throw error
    } finally {
      setRemoving(false)
      await refresh()
    }
  }

  const isKnown = model !== undefined
  const downloading = model?.downloading === true
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked once when the settings first name the model
  useEffect(() => {
    const { state, start } = decideAutoStart(attempt.current.autoStart, model, downloading)
    attempt.current.autoStart = state
    if (start) void follow('auto')
  }, [isKnown])
  useEffect(() => {
    if (downloading) void follow('join')
  }, [downloading, follow])

  return { percent, stopped, start: () => void follow('user'), remove, removing }
}

/**
 * The downloads of the whole wizard: they begin while the user still reads the welcome, and go on to the end. Unless they
 * begin unasked, only those are followed that are under way.
 */
export function useModelDownloads(
  { settings, refresh }: Pick<SetupStepData, 'settings' | 'refresh'>,
  { isUnasked = true } = {},
): ModelDownloads {
  const { whisper, title } = setupModels(settings)
  return {
    whisper: useModelDownload(whisper, refresh, 'Whisper model', isUnasked),
    title: useModelDownload(title, refresh, 'Title model', isUnasked),
  }
}
