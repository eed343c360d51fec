import type {
  AnalyzeCommandResponse,
  AnalyzeRunSummary,
  AnalyzeStatusResponse,
  LibrarySlicesResponse,
} from '#shared/analyzeRun.ts'
import { accept, ask, request } from './requests.ts'

/** Answers only when the run has ended, which may take hours. It goes on without whoever asked. */
export async function startFirstUseRun() {
  const body = { firstUse: true, fullTranscript: true }
  await accept(await request('analyze', { method: 'POST', body }), { failed: 'First-use transcribe failed' })
}

export interface AnalyzeRunChoice {
  /** The share of the library, by the size of its audio. */
  percent: number
  /** Works on finished takes again. */
  force: boolean
}

/** Works on a share of the library, and answers what was done, but only when the run has ended. */
export async function startAnalyzeRun(choice: AnalyzeRunChoice) {
  const body = { ...choice, fullTranscript: true, pauseBetweenTiers: false }
  const reply = await request('analyze', { method: 'POST', body })
  return accept<AnalyzeRunSummary>(reply, { failed: 'Batch transcribe failed' })
}

async function command(name: 'pause' | 'resume' | 'cancel') {
  const reply = await request(`analyze/${name}`, { method: 'POST' })
  return (await accept<AnalyzeCommandResponse>(reply, { failed: `Transcribe ${name} failed` })).run
}

// Each answers the run as it is then.
export const pauseAnalyzeRun = () => command('pause')
export const resumeAnalyzeRun = () => command('resume')
export const cancelAnalyzeRun = () => command('cancel')

/** The run that goes on, or the last one. */
export async function fetchAnalyzeStatus() {
  const reply = await request('analyze/status')
  return (await accept<AnalyzeStatusResponse>(reply, { failed: 'Transcribe status failed' })).run
}

/** What each share of the library would mean; null where nobody can say. */
export async function fetchLibrarySlices() {
  const answer = await ask<LibrarySlicesResponse>('library/slices')
  return answer && Array.isArray(answer.slices) ? answer.slices : null
}
