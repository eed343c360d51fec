/*
 * Checks listing, reading, saving and showing against a pretended Notes whose accounts, folders
 * and failures each test lays out. A listing sorts what it met into notes, folders reached,
 * deleted notes and places left unread, so that a gap can be told from a deletion. Bodies and
 * attachments are then asked for by note id. Failures of single notes or attachments go to the
 * log, while the rest is still returned.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { useNotes, writtenNote } from '../../test/notesApp.ts'
import { logger } from '../diagnostics/logger.ts'
import { fetchNoteBodies, listNotes, saveAudioAttachments, showNoteInNotes } from './reader.ts'

/**
 * Has to be called before the reading starts; the array it returns fills as warnings come in.
 */
const warnings = () => {
  const logged: unknown[] = []
  vi.spyOn(logger, 'warn').mockImplementation((event, fields) => void logged.push([event, fields]))
  return logged
}

test('every note is listed once, with the folder where it was met first', async () => {
  useNotes([
    {
      name: 'iCloud',
      folders: [
        {
          name: 'Lyrics',
          notes: [
            writtenNote('n1', 'Kettle on\nRain again', { attachments: [{ name: 'hum.m4a' }, {}] }),
            { id: 'n2' },
          ],
          folders: [{ name: 'Half done', notes: [writtenNote('n3', 'Bridge')] }],
        },
        { name: 'Half done', notes: [writtenNote('n3', 'Bridge')] },
        { name: 'Recently Deleted', notes: [writtenNote('n4', 'Gone')] },
        { name: 'PelluCrane', notes: [writtenNote('n5', 'Sent')] },
        { name: 'PelluCrane Pro', notes: [writtenNote('n6', 'Sent from there')] },
      ],
    },
  ])
  const { notes, ...seen } = await listNotes(null)
  expect(notes.map(({ id, folder }) => `${id} ${folder}`)).toEqual([
    'n1 iCloud / Lyrics',
    'n2 iCloud / Lyrics',
    'n3 iCloud / Half done',
  ])
  // A note that has nothing but an id is listed with empty strings, and an attachment without a
  // name is left out.
  expect(notes.slice(0, 2)).toMatchObject([
    {
      name: 'Kettle on',
      modificationDate: '2026-02-03T10:00:00.000Z',
      creationDate: '2026-01-02T10:00:00.000Z',
      attachmentNames: ['hum.m4a'],
    },
    { name: '', modificationDate: '', creationDate: '', attachmentNames: [] },
  ])
  // Both places of "Half done" count as reached, though n3 is listed once. Notes in the product
  // folders are neither listed nor reported as deleted.
  expect(seen).toEqual({
    reached: ['iCloud / Lyrics', 'iCloud / Half done', 'iCloud / Half done'],
    deleted: ['n4'],
    unread: [],
  })
})

test('what the user has deleted is known as such, whatever language the Mac speaks', async () => {
  const bins = ['Zuletzt gelöscht', 'Suppressions récentes', '最近削除した項目', 'Son silinenler']
  const folders = bins.map((name) => ({ name, notes: [{ id: name }] }))
  // These resemble the names of bins but are folders that a user may have made, so their notes
  // must not pass for deleted.
  const own = ['Gelöscht', 'Eliminado', 'Apagados']
  folders.push(...own.map((name) => ({ name, notes: [{ id: name }] })))
  useNotes([{ name: 'iCloud', folders }])
  const { notes, deleted } = await listNotes(null)
  expect(notes.map(({ id }) => id)).toEqual(own)
  expect(deleted).toEqual(bins)
})

test.each([
  ['Lyrics', 'n1'],
  [' lyrics', 'n1'],
  ['iCloud / LYRICS', 'n1'],
  ['iCloud / Demos / Lyrics', 'n4'],
])('the folder %j is found in any account', async (filter, noteId) => {
  // Case and outer spaces don't count, but the whole name does: "Lyrics" doesn't find "Demos /
  // Lyrics". That folder has the separator in its own name, so a filter can't simply be split at
  // each slash.
  const folders = [
    { name: 'lyrics ', notes: [writtenNote('n1', 'One')] },
    { name: 'Shopping', notes: [writtenNote('n2', 'Two')], folders: [{ name: 'LYRICS' }] },
    { name: 'PelluCrane', notes: [writtenNote('n3', 'Three')] },
    { name: 'Demos / Lyrics', notes: [writtenNote('n4', 'Four')] },
  ]
  useNotes([{ name: 'iCloud', folders }])
  const { notes, reached } = await listNotes(filter)
  expect(notes.map(({ id }) => id)).toEqual([noteId])
  // Folders that the filter passes over are reached all the same.
  expect(reached).toContain('iCloud / Shopping')
})

test.each(['PelluCrane', 'PelluCrane Pro'])(
  'the folder %j, to which a product writes, is none to read from, and Notes is not even asked',
  async (folder) => {
    const { refuse } = useNotes()
    // Had the script run, the error would carry this text instead of the one about the reserved
    // folder.
    refuse('osascript', 'asked')
    await expect(listNotes(`iCloud / ${folder}`)).rejects.toThrow(
      `The "${folder}" folder is reserved for Pellucrane exports and cannot be used as an ingest source.`,
    )
  },
)

test('what does not answer is told, and the rest is listed', async () => {
  const { hold } = useNotes([
    { name: null, folders: [] },
    { name: 'Work', folders: null },
    {
      name: 'iCloud',
      folders: [
        { name: null },
        { name: 'Locked', notes: null },
        { name: 'Nameless', notes: [writtenNote('n2', 'Two'), { id: 'n3', name: null }] },
        { name: 'Dateless', notes: [writtenNote('n4', 'Four', { modificationDate: null })] },
        { name: 'Lyrics', notes: [writtenNote('n1', 'One')], folders: null },
      ],
    },
  ])
  const listing = await listNotes(null)
  expect(listing.notes).toHaveLength(1)
  expect(listing.reached).toEqual(['iCloud / Lyrics'])
  // One note without a name or date makes its whole folder unread, so n2 is missing along with n3.
  // "Lyrics" is both reached and named here, since its notes answered and its subfolders didn't.
  expect(listing.unread).toEqual([
    'an account',
    'the folders in Work',
    'a folder in iCloud',
    'iCloud / Locked',
    'iCloud / Nameless',
    'iCloud / Dateless',
    'the folders in iCloud / Lyrics',
  ])
  // No account at all means that nothing could be read, not that Notes is empty.
  hold([])
  expect(await listNotes(null)).toEqual({ notes: [], reached: [], deleted: [], unread: ['every account'] })
})

test('a note that is being written swaps no words with the others', async () => {
  const words = { n1: 'First', n2: 'Second', n3: 'Third', n4: 'Fourth' }
  const notes = Object.entries(words).map(([id, text]) => writtenNote(id, text))
  const { hold } = useNotes()
  // The larger the number, the longer the folder stays unsettled. A listing may give up on it, but
  // must never pair an id with another note's name.
  for (const moves of [1, 3, 100]) {
    hold([{ name: 'iCloud', folders: [{ name: 'Lyrics', notes, moves }] }])
    const listed = await listNotes(null)
    const bodies = await fetchNoteBodies(Object.keys(words))
    // This also holds for an empty list, so the next check wants the folder reported as unread in
    // that case.
    expect(listed.notes.filter(({ id, name }) => words[id as keyof typeof words] !== name)).toEqual([])
    expect(listed.unread).toEqual(listed.notes.length ? [] : ['iCloud / Lyrics'])
    // The bodies must be complete in every round, even where the listing gave up.
    expect(Object.fromEntries(bodies.map(({ id, plaintext }) => [id, plaintext.trim()]))).toEqual(words)
  }
})

test('a folder too large for one answer is read note by note, and only the note that fails is missing', async () => {
  const logged = warnings()
  // Each long note has 1.5 million characters, so the two together make an answer of over three
  // million.
  const long = 'la '.repeat(500_000)
  const notes = [
    writtenNote('n1', `One\n${long}`),
    writtenNote('n2', `Two\n${long}`),
    { ...writtenNote('x-coredata://note/n3', 'Three'), body: null },
  ]
  useNotes([{ name: 'iCloud', folders: [{ name: 'Lyrics', notes }] }])
  const bodies = await fetchNoteBodies(['x-coredata://note/n3', 'n2', 'n1', 'elsewhere'])
  // The bodies come in the order of the folder, not in the order asked. The unknown id is left out
  // without a warning, as the log below shows.
  expect(bodies.map(({ id, plaintext }) => id + plaintext.slice(0, 3))).toEqual(['n1One', 'n2Two'])
  // The log names a note by the last twelve characters of its id only.
  expect(logged).toEqual([
    [
      'apple_notes.body_unread',
      { note: 'data://note/n3'.slice(-12), error: expect.stringContaining('-1712') },
    ],
  ])
})

test('thousands of notes are fetched, more than one command can name', async () => {
  // The ids have 46 to 49 characters each, about 195,000 in all.
  const ids = Array.from({ length: 4000 }, (_, n) => `x-coredata://5C2D0F3E-7A41-4B7C-9D1F/ICNote/p${n}`)
  const notes = ids.map((id) => writtenNote(id, 'Words'))
  useNotes([{ name: 'iCloud', folders: [{ name: 'Lyrics', notes }] }])
  const bodies = await fetchNoteBodies(ids)
  // Comparing whole lists also shows that no id is lost, doubled or out of order where the request
  // is divided.
  expect(bodies.map(({ id }) => id)).toEqual(ids)
})

test('the audio of a note is saved once, also where Notes only tells where it lies', async () => {
  const logged = warnings()
  const { state, hold } = useNotes()
  const content = join(state, "can't sleep, at 5%.m4a")
  writeFileSync(content, 'sound')
  // An extension counts in any case, and a bare "wav" counts too. The second file can't be saved
  // by Notes and has to be copied from where it lies, so its quote, comma and percent sign must
  // survive the path. A name that leads out of the folder is passed over.
  const attachments = [
    { name: 'Voice.M4A', file: content },
    { name: "can't sleep, at 5%.m4a", file: content, refuses: true },
    { name: '../out.m4a', file: content },
    { name: '..' },
    { name: 'cover.jpg', file: content },
    { name: 'lost.wav', refuses: true },
    { name: 'wav', file: content },
  ]
  hold([
    { name: 'iCloud', folders: [{ name: 'Lyrics', notes: [writtenNote('n1', 'One', { attachments })] }] },
  ])
  // The quote and the $(here) belong to the folder's name; a shell that read the path as code
  // would change it.
  const folder = join(state, 'mirror', "it's $(here)")
  const names = ['Voice.M4A', "can't sleep, at 5%.m4a", 'wav']
  const saved = await saveAudioAttachments('n1', folder)
  expect(saved).toEqual(names.map((name) => ({ name, path: join(folder, name), skipped: false })))
  expect(readdirSync(folder).sort()).toEqual(names.toSorted())
  expect(readFileSync(join(folder, "can't sleep, at 5%.m4a"), 'utf8')).toBe('sound')
  // Only audio that could be neither saved nor copied is worth a warning; the picture and the
  // names that lead elsewhere leave none.
  expect(logged).toEqual([
    ['apple_notes.attachment_save_failed', { note: 'n1', error: expect.stringContaining('lost.wav') }],
  ])
  // A second run still returns the files, marked as skipped because they are there already.
  expect((await saveAudioAttachments('n1', folder)).map(({ skipped }) => skipped)).toEqual([true, true, true])
  expect(await saveAudioAttachments('elsewhere', folder)).toEqual([])
})

test('a note is shown in Notes, wherever it lies there', async () => {
  const { state } = useNotes([
    { name: 'iCloud', folders: [{ name: 'PelluCrane', notes: [writtenNote('n1', 'Sent')] }] },
  ])
  // The unknown note comes first, while the file that records what was shown can't exist yet.
  expect(await showNoteInNotes('n2')).toBe(false)
  expect(existsSync(join(state, 'notes.shown'))).toBe(false)
  // This note lies in a folder that listings leave out, yet it can be shown.
  expect(await showNoteInNotes('n1')).toBe(true)
  expect(readFileSync(join(state, 'notes.shown'), 'utf8')).toBe('n1')
})
