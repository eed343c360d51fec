import type { MicrophoneStatus } from '#shared/microphoneStatus.ts'
import { readDirectly, request } from './requests.ts'

/** `unknown` where nobody can say, as on a machine that is no Mac. Opening the microphone then tells. */
export async function fetchMicrophoneStatus(): Promise<MicrophoneStatus> {
  try {
    const { status } = (await readDirectly(await request('microphone'))) as { status?: MicrophoneStatus }
    return status ?? 'unknown'
  } catch {
    return 'unknown'
  }
}

/** Has macOS ask the user, which it does only once. Answers whether the app may listen. */
export async function requestMicrophone() {
  try {
    const reply = await request('microphone/request', { method: 'POST' })
    return Boolean(((await readDirectly(reply)) as { granted?: boolean }).granted)
  } catch {
    return false
  }
}
