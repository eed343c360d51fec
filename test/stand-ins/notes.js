import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { runInNewContext } from 'node:vm'

// Runs a script as osascript does, with a Notes that holds what the state's notes.json tells: accounts with a name and
// folders, folders with a name and folders of their own. What stands there as null doesn't answer.

const file = join(process.env.STAND_IN_STATE ?? '', 'notes.json')
const accounts = existsSync(file)
  ? JSON.parse(readFileSync(file, 'utf8'))
  : [{ name: 'iCloud', folders: [{ name: 'Notes' }, { name: 'Recently Deleted' }] }]

function told(value) {
  if (value === null) throw new Error('AppleEvent timed out. (-1712)')
  return value
}

const place = ({ name, folders = [] }) => ({
  name: () => told(name),
  folders: () => told(folders).map(place),
})

function Application(name) {
  if (name !== 'Notes') throw new Error("Application can't be found. (-2700)")
  return { accounts: () => told(accounts).map(place) }
}

try {
  console.log(runInNewContext(process.argv[2], { Application }))
} catch (error) {
  console.error(`execution error: Error: ${error}`)
  process.exitCode = 1
}
