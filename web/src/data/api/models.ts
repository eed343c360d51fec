import type { ModelDownloadEvent } from '#shared/models.ts'
import { eventsOf } from './events.ts'
import { accept, readIfJson, request } from './requests.ts'

const modelPath = (id: string) => `models/${encodeURIComponent(id)}`

/** Who asked for a download: the user, the app by itself, or nobody who would have one begun. */
export type DownloadReason = 'user' | 'auto' | 'join'

/**
 * Has a model fetched, and follows it until it's there. The server goes on without this window, and with what an earlier
 * download left. To join only follows one that already runs; where there is none, the answer is `idle`.
 */
export async function downloadModel(id: string, why: DownloadReason, onPercent: (percent: number) => void) {
  const joins = why === 'join' ? '&join=1' : ''
  const reply = await request(`${modelPath(id)}/download?why=${why}${joins}`, { method: 'POST' })
  const failed = 'Model download failed'
  if (!reply.ok || !reply.body) {
    return accept<never>(reply, { failed, read: readIfJson, isWhole: () => false })
  }
  for await (const event of eventsOf<ModelDownloadEvent>(reply.body)) {
    if (event.type === 'progress') onPercent(event.percent ?? 0)
    else if (event.type === 'error') throw new Error(event.error || failed)
    else return event.type
  }
  throw new Error(failed)
}

export async function removeModel(id: string) {
  const reply = await request(modelPath(id), { method: 'DELETE' })
  await accept(reply, { failed: 'Could not remove the model', read: readIfJson })
}
