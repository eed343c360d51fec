import { isMacSessionLocked } from '../../src/voice-memos/renaming/screenLock.ts'

const USE = `Use: axrename --find <title> --new-title <title> [--date <date>] [--duration <seconds>] [--hidden-first] [--skip-launch]
     axrename --prepare-offscreen | --restore-window | --session-check`

// Only a program built with Apple's tools can reach into the window of another app by itself. This one says so, and the app
// goes on to its scripts.
const UNAVAILABLE = "this build of axrename can't reach the window of Voice Memos"

const answer = (reply: object) => console.log(JSON.stringify(reply))

function fail(reason: string) {
  console.error(reason)
  process.exitCode = 1
}

const args = process.argv.slice(2)
const [form] = args
if (form === '--find' && args[2] === '--new-title' && args[3])
  answer({ result: 'unavailable', error: UNAVAILABLE })
else if (form === '--session-check') answer({ locked: await isMacSessionLocked() })
else if (form === '--prepare-offscreen' || form === '--restore-window') fail(UNAVAILABLE)
else fail(USE)
