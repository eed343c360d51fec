/*
 * Serves the calls through which the wording of help is read and rewritten from inside the running
 * app. The mode has an ungated GET, so a window can ask whether there is a switch to show, and a
 * gated POST that turns it. The texts and pages sit behind a second gate and go through wordsFile,
 * so that reading and saving meet in one file. A save that can't be done is answered with a 400
 * and its reason.
 */
import { devToolsEnabled, testerMac } from '../../app/gates.ts'
import {
  HELP_EDITS_PATH,
  helpEditingAllowed,
  helpEditModeOn,
  helpWordsTarget,
  setHelpEditMode,
} from '../../dev/helpEdits.ts'
import { writeHelpPage, writeHelpText } from '../../dev/helpWords.ts'
import { readHelpWords } from '../../help/bundledHelp.ts'
import type { HelpEditMode } from '../../shared/helpEditing.ts'
import { behindGate } from '../behindGate.ts'
import { readFieldsIfAny } from '../bodies.ts'
import { sendError, sendJson } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'

/** A tester switches the editing of help on and off. On a developer's Mac it's always on. */
const hasEditSwitch = () => !devToolsEnabled() && testerMac()

/**
 * A path set on the server wins; null or undefined there falls back to the usual target.
 */
const wordsFile = ({ server }: ApiCall) => server.editedWords.helpWordsPath ?? helpWordsTarget()

function tellEditMode({ response }: ApiCall) {
  const mode: HelpEditMode = hasEditSwitch()
    ? { offered: true, on: helpEditModeOn(), editsPath: HELP_EDITS_PATH }
    : { offered: false }
  sendJson(response, 200, mode)
}

async function switchEditMode({ request, response }: ApiCall) {
  const { on } = await readFieldsIfAny(request)
  // Nothing but a literal true switches it on, so a missing field or the string 'true' switches it
  // off.
  setHelpEditMode(on === true)
  sendJson(response, 200, { on: helpEditModeOn() })
}

async function saveText(call: ApiCall) {
  const { address, text } = await readFieldsIfAny(call.request)
  if (typeof address !== 'string' || typeof text !== 'string') {
    return sendError(call.response, 400, 'address and text must be strings')
  }
  if (!writeHelpText(address, text, wordsFile(call))) {
    return sendError(call.response, 400, `No help text at ${address}`)
  }
  sendJson(call.response, 200, { ok: true })
}

async function savePage(call: ApiCall) {
  const { pageId, page } = await readFieldsIfAny(call.request)
  if (typeof pageId !== 'string') return sendError(call.response, 400, 'pageId must be a string')
  // page goes on as it came, and whatever writeHelpPage finds wrong with it becomes the text of
  // the 400.
  const problem = writeHelpPage(pageId, page, wordsFile(call))
  if (problem) return sendError(call.response, 400, problem)
  sendJson(call.response, 200, { ok: true })
}

export const devRoutes: Route[] = [
  { method: 'GET', path: '/api/dev/help-mode', handle: tellEditMode },
  ...behindGate(hasEditSwitch, [{ method: 'POST', path: '/api/dev/help-mode', handle: switchEditMode }]),
  ...behindGate(helpEditingAllowed, [
    {
      method: 'GET',
      path: '/api/dev/help-text',
      handle: (call) => sendJson(call.response, 200, readHelpWords(wordsFile(call))),
    },
    { method: 'POST', path: '/api/dev/help-text', handle: saveText },
    { method: 'POST', path: '/api/dev/help-page', handle: savePage },
  ]),
]
