import { useEffect, useRef, useState } from 'react'
import { errorMessage } from '#shared/errorMessage.ts'
import type { ApiModel } from '#shared/models.ts'
import { downloadModel } from '../../data/api/models.ts'
import { fetchSettings } from '../../data/api/settings.ts'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import type { StatusLine } from './useStatusLine.ts'

/** The models as far as is known once no more is heard of a download. */
const modelsNow = (known: readonly ApiModel[]) =>
  fetchSettings().then(
    ({ models }) => models,
    () => known.map((model) => ({ ...model, downloading: false })),
  )

/** Follows one download at a time: the one begun here, or one that setup or an earlier visit has begun. */
export function useModelFollower(opened: readonly ApiModel[], { setMessage, setError }: StatusLine) {
  const [models, setModels] = useState(opened)
  const [followed, setFollowed] = useState<{ id: string; percent: number } | null>(null)
  const isGone = useRef(false)
  useEffect(
    () => () => {
      isGone.current = true
    },
    [],
  )

  const follow = useStableCallback(async (id: string, why: 'user' | 'join') => {
    setFollowed({ id, percent: 0 })
    setError(null)
    try {
      const end = await downloadModel(id, why, (percent) => {
        // Each that is still followed holds one of the few connections that the window has.
        if (isGone.current) throw new Error('Settings is closed')
        setFollowed({ id, percent })
      })
      if (end === 'done') setMessage('Model downloaded.')
    } catch (error) {
      setError(errorMessage(error))
    }
    const now = await modelsNow(models)
    setFollowed(null)
    setModels(now)
  })

  const downloading = models.find((model) => model.downloading)?.id
  useEffect(() => {
    if (downloading) void follow(downloading, 'join')
  }, [downloading, follow])

  return { models, followed, download: (id: string) => void follow(id, 'user') }
}

export type ModelFollower = ReturnType<typeof useModelFollower>
