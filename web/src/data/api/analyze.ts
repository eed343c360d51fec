import type { AnalyzeStatusResponse, LibrarySlicesResponse } from '#shared/analyzeRun.ts'
import { accept, request } from './requests.ts'

/** Answers only when the run has ended, which may take hours. It goes on without whoever asked. */
export async function startFirstUseRun() {
  const body = { firstUse: true, fullTranscript: true }
  await accept(await request('analyze', { method: 'POST', body }), { failed: 'First-use transcribe failed' })
}

/** The run that goes on, or the last one. */
export async function fetchAnalyzeStatus() {
  const reply = await request('analyze/status')
  return (await accept<AnalyzeStatusResponse>(reply, { failed: 'Transcribe status failed' })).run
}

/** What each share of the library would mean; null where nobody can say. */
export async function fetchLibrarySlices() {
  try {
    const reply = await request('library/slices')
    const { slices } = await accept<LibrarySlicesResponse>(reply, { failed: 'Library shares failed' })
    return Array.isArray(slices) ? slices : null
  } catch {
    return null
  }
}
