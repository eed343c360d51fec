import { useEffect, useState } from 'react'
import type { ContainerStatus } from '#shared/containerSync.ts'
import { errorMessage } from '#shared/errorMessage.ts'
import { fetchSyncContainer, scanSyncContainer } from '../../data/api/containerSync.ts'
import { chooseFolder, saveSettings } from '../../data/api/settings.ts'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { useLibrary } from '../../state/library.tsx'
import type { SyncProgressView } from '../../state/syncProgress.ts'
import { clearedMessage, scanMessage } from './syncStatusWords.ts'

const SYNC_FOLDER_PROMPT = 'Choose the folder your phone syncs into'

type Outcomes = Pick<SyncProgressView, 'lastPass' | 'lastError'>

/** Changes with every pass that ends, also with one too short to be seen running. */
const lastEnd = ({ lastPass, lastError }: Outcomes) => `${lastPass?.at} ${lastError?.at}`

/** The folder shared with the phone: what is known of it, and all that can be done about it. */
export function useSyncFolder(progress: Outcomes) {
  const { sendEdit, editsSaved } = useLibrary()
  const [status, setStatus] = useState<ContainerStatus | null>(null)
  const [isLoading, setLoading] = useState(true)
  const [isSaving, setSaving] = useState(false)
  const [isReading, setReading] = useState(false)
  const [message, setMessage] = useState<string | null>(null)
  const [error, setError] = useState<string | null>(null)
  /** In the path's field, until it's the folder's; null while nobody is at it. */
  const [typed, setTyped] = useState<string | null>(null)

  const read = useStableCallback(async () => {
    // What was changed here just before may still be on its way.
    await editsSaved()
    setStatus(await fetchSyncContainer())
  })
  useEffect(() => {
    read()
      .catch((reason) => setError(errorMessage(reason)))
      .finally(() => setLoading(false))
  }, [read])

  const end = lastEnd(progress)
  const readAfterPass = useStableCallback(() => {
    if (status && end !== lastEnd(status)) read().catch(() => {})
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever a pass has ended
  useEffect(readAfterPass, [end])

  /** Says how it went, for which the action has the words. */
  const run = async (setBusy: (isBusy: boolean) => void, action: () => Promise<string | null>) => {
    setBusy(true)
    setMessage(null)
    setError(null)
    try {
      setMessage(await action())
    } catch (reason) {
      setError(errorMessage(reason))
    }
    setBusy(false)
  }

  const save = async (patch: Parameters<typeof saveSettings>[0]) => {
    await sendEdit(() => saveSettings(patch))
    await read()
  }
  const keep = async (path: string | null) => {
    await save({ syncContainerPath: path })
    setTyped((now) => (now === typed ? null : now))
    return path === null ? clearedMessage(status?.defaultPath) : 'Folder set. Reading it now.'
  }

  const configured = status?.configuredPath ?? ''
  return {
    status,
    isLoading,
    isSaving,
    isReading,
    message,
    error,
    path: typed ?? configured,
    typePath: setTyped,
    /** Typing alone changes nothing. */
    keepTyped: () => {
      const path = (typed ?? configured).trim()
      if (path === configured) setTyped(null)
      else void run(setSaving, () => keep(path || null))
    },
    clear: () => run(setSaving, () => keep(null)),
    choose: () =>
      run(setSaving, async () => {
        const chosen = await chooseFolder(SYNC_FOLDER_PROMPT, configured || (status?.defaultPath ?? ''))
        return chosen === null ? null : keep(chosen)
      }),
    enable: (syncContainerEnabled: boolean) =>
      run(setSaving, async () => {
        await save({ syncContainerEnabled })
        return null
      }),
    scan: () =>
      run(setReading, async () => {
        try {
          const news = await scanSyncContainer()
          setStatus(news)
          return scanMessage(news.lastPass)
        } catch (reason) {
          await read().catch(() => {})
          throw reason
        }
      }),
  }
}
