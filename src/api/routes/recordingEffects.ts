/*
 * Reads and writes the effects kept for recordings. Saving hands the set to the database and then
 * answers just as reading does, with the whole list, so a client sees what was really kept.
 */
import { listRecordingEffects, writeRecordingEffects } from '../../database/recordingEffects.ts'
import { isRecord } from '../../shared/isRecord.ts'
import { readFieldsIfAny } from '../bodies.ts'
import { sendError, sendJson } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'

function sendEffects({ server, response }: ApiCall) {
  sendJson(response, 200, { effects: server.withIndex(listRecordingEffects) })
}

async function saveEffects(call: ApiCall) {
  const { server, request, response } = call
  // Without a body, set is undefined and gets the 400 below.
  const { set, onlyMissing }: Record<string, unknown> = await readFieldsIfAny(request)
  if (!isRecord(set)) return sendError(response, 400, 'set must be an object of recording ids')
  // Only a real true counts, so a value such as "true" or 1 overwrites.
  server.withIndex((index) => writeRecordingEffects(index, set, { onlyMissing: onlyMissing === true }))
  sendEffects(call)
}

export const recordingEffectRoutes: Route[] = [
  { method: 'GET', path: '/api/recording-effects', handle: sendEffects },
  { method: 'POST', path: '/api/recording-effects', handle: saveEffects },
]
