import type { UiRecording } from './types.ts'

/** Works something out once for each record, which is right since a changed recording is another record. */
export function oncePerRecord<Value extends object | string | number>(
  work: (recording: UiRecording) => Value,
) {
  const known = new WeakMap<UiRecording, Value>()
  return (recording: UiRecording) => {
    const before = known.get(recording)
    if (before !== undefined) return before
    const value = work(recording)
    known.set(recording, value)
    return value
  }
}
