import './recording.css'
import { useEffect, useRef } from 'react'
import { flushSync } from 'react-dom'
import { elapsedClock } from '#shared/clock.ts'
import { takeNames } from '../../data/edition.ts'
import { familyIsFull } from '../../data/takeFamilies.ts'
import { isSecondPress } from '../../lib/secondPress.ts'
import { useEdition } from '../../state/edition.tsx'
import { useLibrary } from '../../state/library.tsx'
import { Button } from '../controls/Button.tsx'
import { NotebookButton } from '../controls/NotebookButton.tsx'
import { InputMeter } from './InputMeter.tsx'
import { MicrophoneStep } from './MicrophoneStep.tsx'
import { recordButton } from './recordButton.ts'
import { ownsRecording } from './recordingOwner.ts'
import { useRecordingMeter, useTakeRecorder } from './TakeRecorderProvider.tsx'

const STEP_TEXTS = {
  'needs-microphone':
    'Switch Pellucrane on under Privacy & Security → Microphone, then come back. Recording starts on its own once it can hear you.',
  'needs-input':
    'Pellucrane records from the input chosen under System Settings → Sound → Input. Recording starts on its own once there is one.',
}

/** How long and how loud it is. */
function Running({ isSaving }: { isSaving: boolean }) {
  const { level, elapsedSeconds } = useRecordingMeter()
  return (
    <>
      {/* Nobody wants each second read out. */}
      <span role="timer" className="record-clock">
        {elapsedClock(elapsedSeconds)}
      </span>
      <InputMeter level={isSaving ? 0 : level} />
      {isSaving && <span className="text-soft">Saving…</span>}
    </>
  )
}

interface RecordTakeProps {
  /** A track, a words-only track to record on, or null for a new recording. */
  recordingId: string | null
  /** Answers what to record on, or false to record nothing. */
  beforeStart: () => Promise<string | null | false>
}

/** Records a take of a track, or a new recording, and leads to whatever the microphone still needs. */
export function RecordTake({ recordingId, beforeStart }: RecordTakeProps) {
  const { recordings } = useLibrary().state
  const names = takeNames(useEdition())
  const { start, stop, dismiss, ...recorder } = useTakeRecorder()
  const { phase, trouble } = recorder
  const isOwn = ownsRecording(recordingId, recorder)
  const recordRef = useRef<HTMLButtonElement>(null)
  const giveUp = () => {
    flushSync(dismiss)
    // The record button has taken the place of what was pressed.
    recordRef.current?.focus()
  }
  const need = isOwn && (phase === 'needs-microphone' || phase === 'needs-input') ? phase : null
  const isWaiting = need !== null
  // Out of sight, it would begin long after anybody expects it.
  useEffect(() => (isWaiting ? dismiss : undefined), [isWaiting, dismiss])
  if (need) {
    return (
      <MicrophoneStep need={need} text={STEP_TEXTS[need]}>
        <Button onClick={giveUp}>Not now</Button>
      </MicrophoneStep>
    )
  }

  const recording = recordings.find(({ id }) => id === recordingId)
  const button = recordButton(recordingId, recorder, Boolean(recording && familyIsFull(recording)), names)
  const click = async () => {
    if (button.does === 'stop') stop()
    if (button.does !== 'start') return
    const parentId = await beforeStart()
    if (parentId !== false) start(parentId)
  }
  const isRunning = isOwn && (phase === 'recording' || phase === 'saving')
  return (
    <div className="record-control">
      <div role="status" className="record-row">
        {/* One button for both, so that whoever starts by a key can stop by it. */}
        <NotebookButton
          ref={recordRef}
          size="icon"
          tip="brief"
          className="record-button"
          aria-label={button.label}
          aria-disabled={button.does === null}
          data-recording={isRunning || undefined}
          // A double click would end what it began.
          onClick={(event) => {
            if (!isSecondPress(event)) void click()
          }}
        />
        {isRunning && <Running isSaving={phase === 'saving'} />}
        {button.note && <span className="text-soft">{button.note}</span>}
      </div>
      {trouble && (
        <p role="alert" className="text-pretty">
          {trouble}
        </p>
      )}
    </div>
  )
}
