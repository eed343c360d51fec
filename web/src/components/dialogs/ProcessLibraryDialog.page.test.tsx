/*
 * Plays whole runs of the Process Library dialog in a real browser against a fake server. Two
 * things are steered apart: the reply to 'POST analyze', which ends a run, and the run that 'GET
 * analyze/status' reports, which setRun changes along the way. The tests check what the dialog
 * shows, where the focus lies and, in the first one, exactly which requests were sent.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { AnalyzeRunSnapshot, AnalyzeRunSummary } from '#shared/analyzeRun.ts'
import { SETTINGS_EVENT, sayOnWindow } from '../../data/windowEvents.ts'
import { openWindow } from '../../testing/openWindow.tsx'
import { wireRecording } from '../../testing/recordings.ts'

const button = (name: string) => page.getByRole('button', { name, exact: true })
const dialog = page.getByRole('dialog', { name: 'Process Library' })
const chip = page.getByTitle('Show Process Library')

/**
 * Shown as "Stage 1 of 2 · Transcribing 3 of 12": the tier gives the stage, and the phase
 * 'titling' is called transcribing.
 */
const RUN = {
  active: true,
  state: 'running',
  percent: 25,
  force: false,
  progress: { phase: 'titling', index: 3, total: 12, tierIndex: 1, tierCount: 2, currentSourceId: 'B' },
} as AnalyzeRunSnapshot

const SUMMARY = {
  cancelled: true,
  okCount: 12,
  titleOkCount: 12,
  selectedBytesLabel: '250 KB',
  totalBytesLabel: '1 MB',
} as AnalyzeRunSummary

async function openLibrary(totalAudioBytes = 1_000_000) {
  const opened = await openWindow()
  const { server } = opened
  const setRun = (run: AnalyzeRunSnapshot) => {
    server.replies['GET analyze/status'] = { run }
  }
  server.replies['GET recordings'] = {
    // Both were listened to, one of them has a title too.
    recordings: [wireRecording({ suggestedTitle: 'Night drive' }), wireRecording({ id: 'B' })],
    analyzedCount: 2,
    totalAudioBytes,
    totalAudioBytesLabel: '976.6 KB',
  }
  // The window was open before these replies were set; the focus event is there to make it read
  // them.
  dispatchEvent(new Event('focus'))
  return { ...opened, setRun }
}

test('a share of the library is processed, held and stopped, and the dialog may be closed meanwhile', async () => {
  const { server, setRun } = await openLibrary()
  sayOnWindow(SETTINGS_EVENT)
  await userEvent.click(button('Process Library…'))
  await expect.element(button('Process Files')).toHaveFocus()
  await userEvent.click(page.getByText('25%'))
  // A quarter of 1,000,000 bytes is 250,000, and divided by 1024 that makes 244.1 KB.
  await expect.element(dialog).toHaveTextContent('≈ 244.1 KB of 976.6 KB')

  server.replies['POST analyze'] = SUMMARY
  // Keeps the request that began the run unanswered until end() is called, so that the run can be
  // paused and cancelled meanwhile.
  const end = server.holdNext('analyze')
  setRun(RUN)
  await userEvent.dblClick(button('Process Files'))
  await expect.element(dialog).toHaveTextContent('Stage 1 of 2 · Transcribing 3 of 12')
  const asked = { percent: 25, force: false, fullTranscript: true, pauseBetweenTiers: false }
  // The second press of the double click didn't pause it.
  expect(server.edits).toEqual([['analyze', asked]])
  await expect.element(page.getByRole('radio', { name: '50%' })).toBeDisabled()

  // Escape closes only the dialog. The run goes on, and the chip leads back to it.
  await userEvent.keyboard('{Escape}')
  await expect.element(dialog).not.toBeInTheDocument()
  await userEvent.click(chip)
  await expect.element(page.getByRole('radio', { name: '25%' })).toBeChecked()
  await expect.element(button('Pause')).toHaveFocus()
  // The server says so only afterwards: the next look at the run would change the button before it's pressed.
  await userEvent.keyboard('{Enter}')
  setRun({ ...RUN, state: 'paused' })
  await expect.element(button('Resume')).toHaveFocus()
  await userEvent.click(button('Cancel run'))
  setRun({ ...RUN, state: 'cancelled' })
  await expect.element(dialog).toHaveTextContent('Stopping the current take. Finished takes are kept.')
  // Forced, since the click would otherwise wait for a button that can be pressed. It must send
  // nothing: the list below holds the one pause from before and the cancelling.
  await userEvent.click(button('Pause'), { force: true })
  expect(server.edits.slice(1)).toEqual([
    ['analyze/pause', null],
    ['analyze/cancel', null],
  ])

  // Now the held request is answered with SUMMARY, whose two counts make up the closing line.
  end()
  await expect.element(dialog).toHaveTextContent('Cancelled: 12 categorized, 12 titled & transcribed')
  // Not on what would begin the next run.
  await expect.element(button('Close').last()).toHaveFocus()
  await expect.element(chip).not.toBeInTheDocument()
})

test('a run that another window has begun is followed, with the share that it works on', async () => {
  const { server, setRun } = await openLibrary()
  sayOnWindow(SETTINGS_EVENT)
  await userEvent.click(button('Process Library…'))
  // This window's own start is refused while the status reports a run. The 25% checked below comes
  // from that run, as no share was picked here.
  server.refuseNext('analyze')
  setRun(RUN)
  await userEvent.click(button('Process Files'))
  await expect.element(dialog).toHaveTextContent('Transcribing 3 of 12')
  await expect.element(page.getByRole('radio', { name: '25%' })).toBeChecked()
  // Fits the one recording of the two that has a suggested title, not the 3 of 12 in RUN.
  await expect.element(dialog).toHaveTextContent('1 transcribed so far')
})

test('an empty library has nothing to process', async () => {
  // Only the byte total is 0; the two recordings are still listed, so it's the total that disables
  // the button.
  await openLibrary(0)
  sayOnWindow(SETTINGS_EVENT)
  await userEvent.click(button('Process Library…'))
  await expect.element(dialog).toHaveTextContent('≈ 0 B')
  await expect.element(button('Process Files')).toBeDisabled()
})
