/*
 * Lets the words of setup be read and changed one text at a time, and keeps what was typed but not
 * yet saved. Words and drafts are stored apart: saving a text goes to the file that wordsFile
 * picks, a draft to the server's drafts folder. The handlers check types, while the write
 * functions judge the content and return a problem as text, which becomes a 400.
 */
import { helpEditingAllowed } from '../../dev/helpEdits.ts'
import { SETUP_EDITABLE_SECTIONS } from '../../dev/setupChecks.ts'
import { readSetupDraft, writeSetupDraft } from '../../dev/setupDrafts.ts'
import { setupWordsTarget } from '../../dev/setupEdits.ts'
import { readSetupWords, writeSetupText } from '../../dev/setupWords.ts'
import { logger } from '../../diagnostics/logger.ts'
import type { EditableSetupWords } from '../../shared/setupEditing.ts'
import { textOr } from '../../shared/textOr.ts'
import { behindGate } from '../behindGate.ts'
import { readFieldsIfAny } from '../bodies.ts'
import { sendError, sendJson } from '../replies.ts'
import type { ApiCall } from '../route.ts'

/**
 * A path set on the server goes before the usual target.
 */
const wordsFile = ({ server }: ApiCall) => server.editedWords.setupWordsPath ?? setupWordsTarget()

function tellWords(call: ApiCall) {
  const body: EditableSetupWords = {
    words: readSetupWords(wordsFile(call)),
    editable: SETUP_EDITABLE_SECTIONS,
  }
  sendJson(call.response, 200, body)
}

async function saveText(call: ApiCall) {
  const { section, key, text } = await readFieldsIfAny(call.request)
  if (typeof section !== 'string' || typeof key !== 'string' || typeof text !== 'string') {
    return sendError(call.response, 400, 'section, key and text must be strings')
  }
  const problem = writeSetupText(section, key, text, wordsFile(call))
  if (problem) return sendError(call.response, 400, problem)
  // Reached after a successful write; the log gets the place of the text, not its wording.
  logger.info('setup.words_edited', { section, key })
  sendJson(call.response, 200, { ok: true })
}

function tellDraft({ server, response, url }: ApiCall) {
  // A missing parameter becomes an empty string, so the lookup simply finds no draft.
  const [section = '', key = ''] = ['section', 'key'].map((name) => url.searchParams.get(name) ?? '')
  sendJson(response, 200, readSetupDraft(section, key, server.editedWords.setupDraftsDir))
}

async function keepDraft({ server, request, response }: ApiCall) {
  const { section, key, draft, setAside } = await readFieldsIfAny(request)
  if (typeof section !== 'string' || typeof key !== 'string') {
    return sendError(response, 400, 'section and key must be strings')
  }
  // Both parts are written together, and one that is missing or no string becomes null. A caller
  // who sends just setAside therefore drops the draft.
  const kept = { draft: textOr(draft, null), setAside: textOr(setAside, null) }
  const problem = writeSetupDraft(section, key, kept, server.editedWords.setupDraftsDir)
  if (problem) return sendError(response, 400, problem)
  sendJson(response, 200, { ok: true })
}

export const devSetupWordsRoutes = behindGate(helpEditingAllowed, [
  { method: 'GET', path: '/api/dev/setup-words', handle: tellWords },
  { method: 'POST', path: '/api/dev/setup-text', handle: saveText },
  { method: 'GET', path: '/api/dev/setup-draft', handle: tellDraft },
  { method: 'POST', path: '/api/dev/setup-draft', handle: keepDraft },
])
