import { useRef, useState } from 'react'
import type { SyncProgress } from '#shared/containerSync.ts'
import { fetchSyncProgress } from '../data/api/containerSync.ts'
import { syncProgressWords } from '../data/syncProgressWords.ts'
import { usePoll } from '../lib/usePoll.ts'

const SYNC_POLL_ACTIVE_MS = 1000
const SYNC_POLL_IDLE_MS = 4000

/** Follows the passes over the folder shared with the phone, whoever starts them. */
export function useSyncProgress() {
  const [told, setTold] = useState<SyncProgress>({ progress: null, lastPass: null, lastError: null })
  const isActive = useRef(false)
  usePoll(
    async () => {
      const news = await fetchSyncProgress()
      isActive.current = news.progress !== null
      setTold(news)
    },
    () => (isActive.current ? SYNC_POLL_ACTIVE_MS : SYNC_POLL_IDLE_MS),
  )

  const { progress } = told
  const startedAtMs = Date.parse(progress?.startedAt ?? '')
  return {
    ...told,
    ...syncProgressWords(progress),
    active: progress !== null,
    startedAtMs: Number.isNaN(startedAtMs) ? null : startedAtMs,
  }
}

export type SyncProgressView = ReturnType<typeof useSyncProgress>
