import { NEW_RECORDING_EVENT, onWindowEvent, sayOnWindow } from '../data/windowEvents.ts'

let requested = false

// From the moment the page loads: a request that comes before the notebook is there opens the blank track when it is.
if (typeof window !== 'undefined') {
  onWindowEvent(NEW_RECORDING_EVENT, () => {
    requested = true
  })
}

export const requestNewRecording = () => sayOnWindow(NEW_RECORDING_EVENT)

/** Whether a new recording was asked for. Each request is answered once. */
export function takeNewRecordingRequest() {
  const wasRequested = requested
  requested = false
  return wasRequested
}
