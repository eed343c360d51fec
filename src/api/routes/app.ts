/*
 * Passes requests of the page on to the hooks of the desktop shell. Each hook is optional:
 * questions fall back to what the server itself can tell, while actions are refused with 501.
 * Installing goes by the update status first and by the hook second. Failures while checking,
 * installing or picking a folder are left to `answerFailures`, which makes them a 500.
 */
import { readPackageVersion } from '../../app/buildInfo.ts'
import { hostPlatform } from '../../runtime/hostPlatform.ts'
import { unavailableUpdateStatus } from '../../shared/updateStatus.ts'
import { answerFailures } from '../answerFailures.ts'
import { readFieldsIfAny } from '../bodies.ts'
import { sendError, sendJson } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'
import type { ServerState } from '../serverState.ts'

// What the desktop shell does for the window. A server without one says so.

const appInfo = ({ hooks }: ServerState) =>
  hooks.getAppInfo?.() ?? { version: readPackageVersion(), platform: hostPlatform() }

/**
 * Without the hook, the version still comes from `appInfo`, so it's the shell's own where the
 * shell tells one.
 */
const updateStatus = (server: ServerState) =>
  server.hooks.getUpdateStatus?.() ?? unavailableUpdateStatus(appInfo(server).version)

async function checkForUpdate({ server, response }: ApiCall) {
  // The hook's result is preferred; where there is no hook, or it gives nothing, the present
  // status is the answer.
  sendJson(response, 200, (await server.hooks.checkForUpdate?.()) ?? updateStatus(server))
}

async function installUpdate({ server, response }: ApiCall) {
  // Read once, so that the refusals and the success all carry the status that was decided on.
  // After an install it's still the one from before, with `ok` added.
  const status = updateStatus(server)
  const refuse = (code: number, error: string) => sendJson(response, code, { ...status, error })
  // The state is checked before the hook, so a server without a shell and without an update
  // answers 409. The 501 is left for an update that is ready but can't be installed here.
  if (status.state !== 'ready') return refuse(409, 'No update is ready to install')
  const { installUpdate: install } = server.hooks
  if (!install) return refuse(501, 'Update install is only available in the desktop app')
  await install()
  sendJson(response, 200, { ...status, ok: true })
}

function quit({ server, response }: ApiCall) {
  const { quitApp } = server.hooks
  if (!quitApp) return sendError(response, 501, 'Quitting is only available in the desktop app')
  sendJson(response, 200, { ok: true })
  // The answer has to leave before the server stops.
  setTimeout(quitApp)
}

async function pickFolder({ server, request, response }: ApiCall) {
  const { pickFolder: pick } = server.hooks
  // By this status the page knows to offer a field for the path instead.
  if (!pick) return sendError(response, 501, 'Folder picking is only available in the desktop app')
  // A body that is missing or broken is no failure, as both fields have defaults.
  const { title, defaultPath } = await readFieldsIfAny(request)
  // A field of the wrong type is treated as missing. For an empty `defaultPath` the spread adds no
  // key, so the shell isn't handed an empty path.
  const path = await pick({
    title: typeof title === 'string' && title.trim() ? title : 'Choose a folder',
    ...(typeof defaultPath === 'string' && defaultPath && { defaultPath }),
  })
  // Closing the chooser without a choice is a normal answer: null for the path, and `cancelled`
  // true.
  sendJson(response, 200, { path, cancelled: path === null })
}

export const appRoutes: Route[] = [
  {
    method: 'GET',
    path: '/api/app',
    handle: ({ server, response }) => sendJson(response, 200, appInfo(server)),
  },
  {
    method: 'GET',
    path: '/api/app/update',
    handle: ({ server, response }) => sendJson(response, 200, updateStatus(server)),
  },
  {
    method: 'POST',
    path: '/api/app/update/check',
    leavesProfile: true,
    handle: answerFailures(500, checkForUpdate),
  },
  { method: 'POST', path: '/api/app/update/install', handle: answerFailures(500, installUpdate) },
  { method: 'POST', path: '/api/app/quit', isUrgent: true, handle: quit },
  {
    method: 'POST',
    path: '/api/dialog/folder',
    leavesProfile: true,
    handle: answerFailures(500, pickFolder),
  },
]
