import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { pretendPlatform } from '../src/runtime/hostPlatform.ts'
import { useStandIns } from './standIns.ts'

/** A Mac whose Notes holds what a test says, in the form that `stand-ins/notesFile.js` tells. */
export function useNotes(accounts: object[] = []) {
  const standIns = useStandIns()
  pretendPlatform('darwin')
  onTestFinished(() => pretendPlatform())
  const hold = (held: object[]) => writeFileSync(join(standIns.state, 'notes.json'), JSON.stringify(held))
  hold(accounts)
  return { ...standIns, hold }
}

/** A note as people write one: its first line is its name. */
export const writtenNote = (id: string, words: string, more: object = {}) => ({
  id,
  name: words.split('\n')[0],
  body: words
    .split('\n')
    .map((line) => `<div>${line || '<br>'}</div>`)
    .join(''),
  creationDate: '2026-01-02T10:00:00.000Z',
  modificationDate: '2026-02-03T10:00:00.000Z',
  ...more,
})
