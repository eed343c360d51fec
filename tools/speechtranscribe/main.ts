import { isMac } from '../../src/runtime/hostPlatform.ts'

// Use: speechtranscribe <audio file>
// Only macOS has the recogniser, and only a program built with Apple's tools can ask it. Everywhere else this one says
// so, and the app goes on to Whisper.
const UNAVAILABLE = 2

if (process.argv.length === 3) {
  console.error(
    isMac() ? 'this build has no on-device speech recogniser' : 'on-device speech recognition needs macOS 26',
  )
  process.exitCode = UNAVAILABLE
} else {
  console.error('usage: speechtranscribe <audio file>')
  process.exitCode = 1
}
