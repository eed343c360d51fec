import type { SupportReply } from '#shared/supportMessage.ts'
import type { UpdateStatus } from '#shared/updateStatus.ts'
import { accept, acceptDone, readDirectly, request } from './requests.ts'

interface AppInfo {
  version: string
  platform: string
}

export const fetchAppInfo = async () =>
  accept<AppInfo>(await request('app'), { failed: 'Failed to load app info' })

export const fetchUpdateStatus = async () =>
  accept<UpdateStatus>(await request('app/update'), { failed: 'Failed to load update status' })

/** Answers how updates stand once the app has looked for one. */
export const requestUpdateCheck = async () =>
  accept<UpdateStatus>(await request('app/update/check', { method: 'POST' }), {
    failed: 'Update check failed',
  })

/** The app quits and starts again as the new version. */
export async function restartToUpdate() {
  await accept(await request('app/update/install', { method: 'POST' }), { failed: 'Install update failed' })
}

export async function requestAppQuit() {
  await accept(await request('app/quit', { method: 'POST' }), { failed: 'Quit failed', read: readDirectly })
}

/** Answers only once the library's work has ended and what was found out about it is gone. */
export async function requestStartOver() {
  await acceptDone(await request('profile/start-over', { method: 'POST', body: {} }), 'Start over failed')
}

/** Never fails: a message that didn't go is a step, and the page has words for it. */
export async function postSupportMessage(message: string, replyEmail: string): Promise<SupportReply> {
  try {
    const body = { message, replyEmail: replyEmail.trim() || null }
    const reply = await request('support', { method: 'POST', body })
    const answer = (await readDirectly(reply)) as SupportReply
    if (!reply.ok) return { ok: false, reason: 'refused' }
    return answer.ok ? { ok: true } : { ok: false, reason: answer.reason || 'refused' }
  } catch {
    return { ok: false, reason: 'offline' }
  }
}
