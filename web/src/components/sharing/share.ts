import { errorMessage } from '#shared/errorMessage.ts'
import { watched } from '../../lib/watched.ts'
import type { TellError } from '../../state/trackCommands.ts'
import type { ShareTarget } from './shareTarget.ts'
import { type SoundToSend, sendSound, soundToSend } from './soundToSend.ts'

/** A track that's on its way to the share sheet, or why it didn't get there where nothing nearer can say it. */
export const shareState = watched<{ preparing: string } | { error: string } | null>(null)

function downloadBlob(file: File) {
  const url = URL.createObjectURL(file)
  const link = document.createElement('a')
  link.href = url
  link.download = file.name
  link.hidden = true
  document.body.append(link)
  link.click()
  link.remove()
  // Once the download has begun.
  setTimeout(() => URL.revokeObjectURL(url))
}

/** Whether the browser's own way to share took the file, or the user thought better of it. */
async function webShareFile(file: File) {
  const share = { files: [file], title: file.name }
  if (!navigator.canShare?.(share)) return false
  try {
    await navigator.share(share)
    return true
  } catch (error) {
    return error instanceof DOMException && error.name === 'AbortError'
  }
}

/** The name that the server gave the file it made of the sound. */
export function sentName(disposition: string | null, uploaded: string) {
  const [, encoded] = /filename\*=UTF-8''([^;]+)/i.exec(disposition ?? '') ?? []
  if (encoded) return decodeURIComponent(encoded)
  const [, plain] = /filename="([^"]+)"/i.exec(disposition ?? '') ?? []
  return plain ?? uploaded.replace(/\.wav$/i, '.m4a')
}

type Reply = { kind: 'native' } | { kind: 'file'; file: File } | { kind: 'failed' }

async function postShare(target: ShareTarget, sound: SoundToSend): Promise<Reply> {
  try {
    const reply = await sendSound('share', target, sound)
    if (!reply.ok) return { kind: 'failed' }
    if (reply.headers.get('Content-Type')?.includes('application/json')) return { kind: 'native' }
    const made = await reply.blob()
    const name = sentName(reply.headers.get('Content-Disposition'), sound.filename)
    return { kind: 'file', file: new File([made], name, { type: made.type || 'audio/mp4' }) }
  } catch {
    return { kind: 'failed' }
  }
}

/** To the Mac's share sheet. Where there is none, the file goes wherever the browser lets it go. */
async function handOver(target: ShareTarget, sound: SoundToSend) {
  const reply = await postShare(target, sound)
  if (reply.kind === 'native') return
  if (reply.kind === 'failed' && sound.cut) throw new Error("Couldn't share this part of the track.")
  const { body, filename } = sound
  const file = reply.kind === 'file' ? reply.file : new File([body], filename, { type: body.type })
  if (!(await webShareFile(file))) downloadBlob(file)
}

export async function shareToOther(target: ShareTarget, tell?: TellError) {
  const preparing = { preparing: target.title }
  tell?.(null)
  shareState.set(preparing)
  try {
    const sound = await soundToSend(target, {
      onEffectsLost: (error) =>
        void tell?.(`Couldn't render effects — sharing the original instead. (${errorMessage(error)})`),
    })
    await handOver(target, sound)
  } catch (error) {
    const message = errorMessage(error)
    if (!tell?.(message)) shareState.set({ error: message })
  }
  // Another one may have begun meanwhile.
  if (shareState.get() === preparing) shareState.set(null)
}
