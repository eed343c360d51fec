import type { ProcessProgress, ProcessReply, ProcessStreamEvent } from '#shared/processing.ts'
import { eventsOf } from './events.ts'
import { accept, readDirectly, readIfJson, recordingPath, request } from './requests.ts'

/** Has a recording heard, written down and named anew. For a long one that takes minutes. */
export async function processRecording(
  id: string,
  onProgress: (progress: Pick<ProcessProgress, 'phase' | 'percent'>) => void,
) {
  const reply = await request(`${recordingPath(id, 'process')}?stream=1&retitle=1`, { method: 'POST' })
  const failed = 'Process failed'
  if (!reply.ok || !reply.body) {
    return accept<ProcessReply>(reply, { failed, read: readIfJson, isWhole: () => false })
  }
  let result: ProcessReply | null = null
  for await (const event of eventsOf<ProcessStreamEvent>(reply.body)) {
    if (event.type === 'error') throw new Error(event.error || failed)
    if (event.type === 'result') result = event
    else onProgress(event)
  }
  if (!result) throw new Error('Process stream ended without a result')
  return result
}

/** The recording that the server is at by itself, or null; also where nobody can say. */
export async function fetchProcessingNow() {
  try {
    const { sourceId } = (await readDirectly(await request('processing-now'))) as { sourceId?: unknown }
    return typeof sourceId === 'string' ? sourceId : null
  } catch {
    return null
  }
}
