import { vi } from 'vitest'
import { madeUpMicrophone } from './madeUpMicrophone.ts'

/** A machine that has this microphone, or none yet, and lets the window use it or not. */
export function stubMicrophone({ isThere = true, isAllowed = true } = {}) {
  const machine = { isThere, isAllowed }
  vi.spyOn(navigator.mediaDevices, 'enumerateDevices').mockImplementation(async () =>
    machine.isThere ? [{ kind: 'audioinput' } as MediaDeviceInfo] : [],
  )
  vi.spyOn(navigator.permissions, 'query').mockImplementation(
    async () => ({ state: machine.isAllowed ? 'granted' : 'denied' }) as PermissionStatus,
  )
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async () => {
    if (!machine.isAllowed) throw new DOMException('', 'NotAllowedError')
    const { track, play } = madeUpMicrophone()
    // Until it's closed.
    const playing = setInterval(() => play().catch(() => clearInterval(playing)), 10)
    return new MediaStream([track])
  })
  return machine
}
