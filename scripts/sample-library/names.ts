import type { Naming } from './dozen.ts'
import { pick, type Random } from './random.ts'
import { PLACES, type Song, VERSIONS } from './songs.ts'

const twoDigits = (value: number) => String(value).padStart(2, '0')

/** The start of a recording's file name, and what it is called when it has no other name. */
export function fileDate(date: Date) {
  const day = [date.getUTCFullYear(), date.getUTCMonth() + 1, date.getUTCDate()]
  const time = [date.getUTCHours(), date.getUTCMinutes(), date.getUTCSeconds()]
  return `${day.map(twoDigits).join('')} ${time.map(twoDigits).join('')}`
}

/** Voice Memos spreads a name over three columns, and seldom writes the same into all of them. */
export function nameRecording(naming: Naming, number: number, recordedAt: Date, song: Song, random: Random) {
  const stamp = `${recordedAt.toISOString().slice(0, 19)}Z`
  const shown = (title: string, customLabel: string) => ({
    title,
    columns: { encryptedTitle: title, customLabel, labelForSorting: title },
  })
  switch (naming) {
    case 'numbered':
      return shown(`New Recording ${number}`, stamp)
    case 'place':
      return shown(`${pick(random, PLACES)} ${2 + Math.floor(random() * 30)}`, stamp)
    case 'titled':
      return shown(`${song.title}${pick(random, VERSIONS)}`, '')
    case 'stamped': {
      const title = `New Recording ${number}`
      return { title, columns: { encryptedTitle: stamp, customLabel: stamp, labelForSorting: title } }
    }
    case 'nameless': {
      const columns = { encryptedTitle: null, customLabel: stamp, labelForSorting: null }
      return { title: fileDate(recordedAt), columns }
    }
  }
}
