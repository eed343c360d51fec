import { readStored, writeStored } from '../lib/storage.ts'
import { watched } from '../lib/watched.ts'

const APP_NAME_KEY = 'pellucrane.appName'

/** What System Settings, too, calls this app. Until the server has said so, it's what it was at the last start. */
export const appName = watched(readStored(APP_NAME_KEY) ?? 'Pellucrane')

export function storeAppName(name: string) {
  appName.set(name)
  writeStored(APP_NAME_KEY, name)
}

/** Texts are written for the songwriters' app, whose name is also that of the phone's. */
export const withAppName = (text: string, name = appName.get()) =>
  text.replace(/Pellucrane(?! (Pro|iPhone|on your iPhone)\b)/g, () => name)
