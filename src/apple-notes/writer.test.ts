/*
 * Tests the writer from two sides. The first tests let it work on the accounts and folders that
 * useNotes sets up, and look at the ids, the errors and the stored notes.json afterwards. The
 * later ones hand tab-separated answers straight to the two parsers, with the odd and broken forms
 * that these have to cope with.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { useNotes, writtenNote } from '../../test/notesApp.ts'
import { appleNotesWriter, attachedOnce, parseAttachedAudio, parseWrittenNote } from './writer.ts'

const { existingIds, create, update, attachAudio } = appleNotesWriter

test('a note is written into the folder of the app alone', async () => {
  const own = writtenNote('own', 'My own')
  const { state } = useNotes([
    { name: 'Work', folders: [{ name: 'PelluCrane', notes: [writtenNote('old', 'Old')] }] },
    { name: 'iCloud', folders: [{ name: 'Notes', notes: [own] }] },
  ])
  const made = await create('<h1>Quay</h1>\n<div>"Low" tide; $(now)</div>')
  await create('<h1>Pier</h1>')
  expect(made).toMatchObject({ folder: 'iCloud / PelluCrane', createdAt: expect.any(String) })
  // Without a date the difference is NaN, which is less than nothing, so a null modifiedAt fails
  // here as well.
  expect(Math.abs(Date.parse(made.modifiedAt ?? '') - Date.now())).toBeLessThan(60_000)
  // The folder is looked for in both accounts: 'old' is from Work, and the last id is that of
  // 'Pier'. 'own' must not be among them.
  expect(await existingIds()).toEqual(new Set(['old', made.id, expect.any(String)]))

  await update(made.id, '<h1>Quay at night</h1>')
  await expect(update('own', '<h1>Gone</h1>')).rejects.toMatchObject({
    code: 'failed',
    message: expect.stringContaining('only notes in the PelluCrane folder are written to.'),
  })
  await expect(update('nowhere', '')).rejects.toThrow('Could not update the copy in Apple Notes: ')
  await expect(attachAudio('own', '/dev/null')).rejects.toThrow('Not an Pellucrane copy')
  const [, { folders }] = JSON.parse(readFileSync(join(state, 'notes.json'), 'utf8'))
  expect(folders[0]).toEqual({ name: 'Notes', notes: [own] })
  expect(folders[1].notes.map(({ name }: { name: string }) => name)).toEqual(['Pier', 'Quay at night'])
})

test('sound is attached once', async () => {
  const { state } = useNotes([{ name: 'iCloud', folders: [] }])
  const sound = join(state, 'Quay.m4a')
  writeFileSync(sound, 'sound')
  const { id } = await create('<h1>Quay</h1>')
  const first = await attachAudio(id, sound, { onlyIfNone: true })
  // There were two attachments after the call and one in the end, and the name is that of the one
  // left.
  expect(first).toEqual({ before: 0, after: 2, final: 1, tries: 1, via: 'id', name: 'Quay.m4a' })
  expect(await attachAudio(id, sound, { onlyIfNone: true })).toMatchObject({ already: true, final: 1 })
  // Among several it can't be told which one is new.
  expect(attachedOnce(first)).toBe(true)
  expect(attachedOnce(await attachAudio(id, sound))).toBe(false)
})

// The fields are id, account, created and modified. An empty account reads as iCloud, and a date
// that can't be read as null. The time has no zone and is local, as in new Date, where month 9 is
// October.
test.each([
  ['id-1\t\t2026-10-03T16:05:00\tsome day', ['iCloud / PelluCrane', new Date(2026, 9, 3, 16, 5)]],
  [' id-1 \tWork\t\t', ['Work / PelluCrane', null]],
])('the written note %j is read', (stdout, [folder, date]) => {
  const createdAt = date instanceof Date ? date.toISOString() : date
  expect(parseWrittenNote(stdout)).toEqual({ id: 'id-1', folder, createdAt, modifiedAt: null })
})

test('a note that was written without an id is a failure', () => {
  expect(() => parseWrittenNote('\n')).toThrow('Notes did not report the note it wrote: ')
})

const one = { before: 1, after: 1, final: 1 }

// An unknown way such as 'luck' and a count of 0 tries are left out without failing the answer.
// Tabs inside an error message belong to it, so 'No\tsuch file' stays whole.
test.each([
  ['0\t1\t1\t3\tfolder\n', { before: 0, after: 1, final: 1, tries: 3, via: 'folder' }],
  ['0\t1\t1\t0\tluck', { before: 0, after: 1, final: 1 }],
  ['already\t1\t2\tid', { ...one, already: true, tries: 2, via: 'id' }],
  [
    'attach-failed\t1\t1\tid\t-10000\tNo\tsuch file',
    { ...one, refused: 'No\tsuch file (-10000)', tries: 1, via: 'id' },
  ],
])('the answer %j is read', (stdout, result) => {
  expect(parseAttachedAudio(stdout)).toEqual(result)
})

// A negative count or a missing field makes the whole answer unusable, and the error then quotes
// it.
test.each([
  [
    'note-missing\t10\t-1728\tNo\tnote',
    "couldn't find the note after 10 tries, by its id or in the PelluCrane folder: No\tnote (-1728)",
  ],
  ['already\t-1\t1\tid', 'Notes said something unexpected: already\t-1\t1\tid'],
  ['0\t1', 'Notes said something unexpected: 0\t1'],
])('the answer %j is a failure', (stdout, message) => {
  expect(() => parseAttachedAudio(stdout)).toThrow(message)
})
