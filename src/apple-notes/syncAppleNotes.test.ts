/*
 * Runs `syncAppleNotes` from the reading of Notes to the rows, links and audio files it leaves. A
 * test describes accounts and folders with `useNotes`, syncs, changes them with `hold` and syncs
 * again, then looks at the counts and at what the library still has. A recurring question is when
 * a note that isn't seen counts as gone, and what becomes of the user's own decisions about it.
 * The last tests make the reading, the storing or the waiting fail halfway.
 */
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { afterEach, expect, test, vi } from 'vitest'
import { LYRIC_NOTE } from '../../test/lyricNote.ts'
import { useNotes, writtenNote } from '../../test/notesApp.ts'
import { storeSungTake } from '../../test/sungTake.ts'
import {
  addAppleNoteLink,
  listAppleNoteLinksByNote,
  listAppleNoteLinksForTarget,
  removeAppleNoteLink,
} from '../database/appleNoteLinks.ts'
import {
  getAppleNote,
  listAppleNotes,
  setAppleNoteLyricOverride,
  setAppleNoteTriage,
  upsertAppleNote,
} from '../database/appleNotes.ts'
import { type WithIndex, withIndex } from '../database/withIndex.ts'
import { logger } from '../diagnostics/logger.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { audioDirForNote, readNoteAudioFacts } from '../library/sources/noteAudioFacts.ts'
import { writeSettings } from '../settings/settings.ts'
import { endNotesReadings, syncAppleNotes } from './syncAppleNotes.ts'

// The expected counts start from an empty library, so nothing that one test leaves in the home
// folder may reach the next.
afterEach(() => rmSync(WORKBENCH_HOME, { recursive: true, force: true }))

/**
 * An explicit null reads all folders even when the settings name one or have syncing turned off.
 * Without an argument the settings decide.
 */
const everything = { folder: null }
const account = (...folders: object[]) => [{ name: 'iCloud', folders }]
const rows = () => withIndex((index) => listAppleNotes(index))
const row = (id: string) => withIndex((index) => getAppleNote(index, id))
/**
 * Later than the 2026-02-03 that `writtenNote` gives, so a note with this date counts as changed
 * and its words are fetched anew.
 */
const LATER = '2026-03-04T10:00:00.000Z'

test('notes are mirrored with what they look like; a later sync takes over what changed, and forgets what is gone', async () => {
  const list = writtenNote('list', 'Shopping\nmilk\neggs\nbread')
  const song = writtenNote('song', LYRIC_NOTE)
  const { hold } = useNotes(
    account(
      { name: 'Notes', notes: [song, list, { id: 'bare' }] },
      { name: 'PelluCrane', notes: [{ id: 'ours' }] },
    ),
  )
  // The take sings the four lines after the title, enough for the sync to suggest a link between
  // it and the song.
  withIndex((index) => storeSungTake(index, 'take', LYRIC_NOTE.split('\n').slice(1, 5)))
  // Three of the four notes are seen: the walk leaves out the app's own export folder, so `ours`
  // never gets a row.
  expect(await syncAppleNotes(everything)).toEqual({
    ok: true,
    folder: null,
    notesSeen: 3,
    notesUpserted: 3,
    notesDeleted: 0,
    attachmentsSaved: 0,
    lyricJudgeQueued: 0,
    skipped: false,
  })
  expect(row('song')).toMatchObject({
    title: 'Lantern on the River',
    bodyText: LYRIC_NOTE,
    folder: 'iCloud / Notes',
    createdAt: '2026-01-02T10:00:00.000Z',
    modifiedAt: '2026-02-03T10:00:00.000Z',
    lyricVerdict: 'lyrics',
  })
  // `bare` has neither name nor words, which still makes a row, with a title put in for the
  // missing one.
  expect([row('list')?.lyricVerdict, row('bare')?.title, row('ours')]).toEqual(['not', 'Untitled note', null])
  expect(withIndex((index) => listAppleNoteLinksForTarget(index, 'recording', 'take'))).toHaveLength(1)

  const changed = { ...writtenNote('song', 'Lantern\nnothing is left'), modificationDate: LATER }
  // Changed without its date: nobody would ask for its words again.
  hold(account({ name: 'Notes', notes: [changed, writtenNote('list', 'Other words')] }))
  // `bare` is the one deletion. `ours` was never stored, so its absence counts for nothing.
  expect(await syncAppleNotes(everything)).toMatchObject({ notesSeen: 2, notesDeleted: 1 })
  expect([row('song')?.bodyText, row('list')?.bodyText]).toEqual([
    'Lantern\nnothing is left',
    'Shopping\nmilk\neggs\nbread',
  ])
  // The suggestion rested on words the song no longer has, so the sync has to withdraw it as well
  // as store the new text.
  expect(withIndex((index) => listAppleNoteLinksByNote(index, ['song']).get('song'))).toBeUndefined()
})

test('Notes is read by the settings, unless somebody names a folder', async () => {
  const { refuse, allow } = useNotes(
    account({ name: 'Lyrics', notes: [{ id: 'a' }] }, { name: 'Work', notes: [{ id: 'b' }] }),
  )
  // Any run of osascript now fails, so `ok: true` below shows that a sync that is switched off
  // doesn't even ask Notes.
  refuse('osascript', 'asked')
  // The setting may carry an account and stray spaces. The answer gives it back trimmed, and the
  // filter goes by the folder's name.
  writeSettings({ appleNotesFolder: ' iCloud / Lyrics ', appleNotesSyncEnabled: false })
  expect(await syncAppleNotes()).toMatchObject({
    ok: true,
    folder: 'iCloud / Lyrics',
    skipped: true,
    reason: 'sync_disabled',
  })
  allow('osascript')
  expect(await syncAppleNotes(everything)).toMatchObject({ folder: null, notesSeen: 2 })
  writeSettings({ appleNotesSyncEnabled: true })
  // The setting now confines the sync to Lyrics, so `b`, stored by the sync of everything just
  // before, leaves the library.
  expect(await syncAppleNotes()).toMatchObject({ notesSeen: 1, notesDeleted: 1 })
  expect(rows().map(({ noteId }) => noteId)).toEqual(['a'])
})

test('what the other product wrote leaves the library where it was taken for the user’s own', async () => {
  const sent = writtenNote('sent', LYRIC_NOTE)
  const { hold } = useNotes(account({ name: 'Lyrics', notes: [sent] }))
  await syncAppleNotes(everything)
  // Rewrites the row as if the note had once been taken from the other product's folder, which a
  // sync today wouldn't do.
  withIndex((index) => {
    const stored = getAppleNote(index, 'sent')
    if (stored) upsertAppleNote(index, { ...stored, folder: 'iCloud / PelluCrane Pro' })
  })
  // The walk skips that folder, so its label is never among those reached. The note has to go all
  // the same.
  hold(account({ name: 'Lyrics' }, { name: 'PelluCrane Pro', notes: [sent] }))
  expect(await syncAppleNotes(everything)).toMatchObject({ notesSeen: 0, notesDeleted: 1 })
})

test('what could not be seen for a moment keeps all that the user made of it', async () => {
  const logged: unknown[] = []
  vi.spyOn(logger, 'warn').mockImplementation((event, fields) => void logged.push([event, fields]))
  const lyrics = { name: 'Lyrics', notes: [writtenNote('song', LYRIC_NOTE)] }
  const home = {
    name: 'iCloud',
    folders: [lyrics, { name: 'Ideas', notes: [{ id: 'idea' }, { id: 'old' }] }],
  }
  const work = { name: 'Work', folders: [{ name: 'Notes', notes: [{ id: 'plan' }] }] }
  const { hold } = useNotes([home, work])
  await syncAppleNotes(everything)
  // One decision of each kind: a verdict, a sorting and a link. They would be lost if a note were
  // dropped while its account doesn't answer.
  withIndex((index) => {
    setAppleNoteLyricOverride(index, 'song', 'lyrics')
    setAppleNoteTriage(index, 'plan', 'keep')
    addAppleNoteLink(index, { noteId: 'song', targetKind: 'recording', targetId: 'take' })
  })
  const known = () =>
    rows()
      .map(({ noteId }) => noteId)
      .sort()
      .join()
  const ideas = { name: 'Ideas', notes: [{ id: 'idea' }] }
  // Each step pairs what Notes shows with the ids that must be left. The steps build on each
  // other, so a note wrongly dropped in one would be missing from those after it.
  for (const [seen, left] of [
    [[], 'idea,old,plan,song'],
    // Nothing tells here that an account is missing.
    [[work], 'idea,old,plan,song'],
    [[home], 'idea,old,plan,song'],
    [
      [
        { ...home, folders: null },
        { ...work, name: null },
      ],
      'idea,old,plan,song',
    ],
    // Here the folder of the old note was read, and it's really gone.
    [[{ ...home, folders: [{ ...lyrics, notes: null }, ideas] }, work], 'idea,plan,song'],
  ] as const) {
    hold([...seen])
    expect(await syncAppleNotes(everything)).toMatchObject({ ok: true })
    expect(known()).toBe(left)
  }
  expect(row('song')?.lyricOverride).toBe('lyrics')
  expect(withIndex((index) => listAppleNoteLinksByNote(index, ['song']).get('song'))).toHaveLength(1)
  // `places` counts what didn't answer, `notes` the rows kept without being seen. No accounts at
  // all make one place and 4 notes. With only `work` there, nothing fails, yet song, idea and old
  // are unseen, so 0 and 3. In the last step the Lyrics folder fails and only song is in doubt, so
  // 1 and 1.
  expect(logged).toEqual(
    [
      { places: 1, notes: 4 },
      { places: 0, notes: 3 },
      { places: 0, notes: 1 },
      { places: 2, notes: 4 },
      { places: 1, notes: 1 },
    ].map((unread) => ['apple_notes.unread', unread]),
  )

  // A folder that the filter leaves out is gone by the user's wish, whatever else doesn't answer.
  hold([{ ...home, folders: [{ ...lyrics, notes: null }, ideas] }, work])
  // Folders that the filter passes over are still reported as reached, with no ids, so idea and
  // plan go. Lyrics is wanted but doesn't answer, so song stays.
  await syncAppleNotes({ folder: 'Lyrics' })
  expect(known()).toBe('song')

  // With a folder Notes deletes the notes in it.
  hold([{ ...home, folders: [{ name: 'Recently Deleted', notes: lyrics.notes }] }])
  // The Lyrics folder itself is gone, so it can't be among those reached. That the song's id lies
  // in the bin is what shows it was deleted.
  expect(await syncAppleNotes(everything)).toMatchObject({ notesDeleted: 1 })
})

test.each([
  { name: 'an account that was away while another had its name', isAway: true, folder: null },
  { name: 'a folder that was not chosen for a while', isAway: false, folder: 'Ideas' },
])('a note that comes back with $name has all that the user said of it', async ({ isAway, folder }) => {
  // Both accounts are called iCloud and have a Lyrics folder. With this one away, "iCloud /
  // Lyrics" is still reached through the other and found empty, so the song counts as deleted and
  // not merely as unseen.
  const home = account({ name: 'Lyrics', notes: [writtenNote('song', LYRIC_NOTE)] })
  const other = account({ name: 'Lyrics' }, { name: 'Ideas' })
  const { hold } = useNotes([...home, ...other])
  withIndex((index) => {
    for (const take of ['one', 'two']) storeSungTake(index, take, LYRIC_NOTE.split('\n').slice(1, 5))
  })
  await syncAppleNotes(everything)
  const links = () => withIndex((index) => listAppleNoteLinksByNote(index, ['song']).get('song'))
  expect(links()).toHaveLength(2)
  // Link `one` was suggested by the sync and is now refused, while `family` is the user's own. The
  // refusal must last too, or the next comparison of words would suggest `one` again.
  withIndex((index) => {
    setAppleNoteTriage(index, 'song', 'keep')
    setAppleNoteLyricOverride(index, 'song', 'lyrics')
    removeAppleNoteLink(index, { noteId: 'song', targetKind: 'recording', targetId: 'one' })
    addAppleNoteLink(index, { noteId: 'song', targetKind: 'group', targetId: 'family' })
  })
  const said = { note: row('song'), links: links() }
  // Twice, because `recallNotes` deletes what was remembered once it is given back. The second
  // departure has to store it afresh.
  for (const _ of ['once', 'and again']) {
    // In the other case the account stays where it is, and the filter for Ideas alone makes the
    // song leave.
    if (isAway) hold(other)
    expect(await syncAppleNotes({ folder })).toMatchObject({ notesDeleted: 1 })
    hold([...home, ...other])
    await syncAppleNotes(everything)
    // `syncedAt` is the one field that may differ, since the note has been synced again.
    expect({ note: row('song'), links: links() }).toEqual({
      ...said,
      note: { ...said.note, syncedAt: expect.any(String) },
    })
  }
})

test('a note that is moved while Notes is read keeps what the user made of it', async () => {
  const song = writtenNote('song', LYRIC_NOTE)
  const { state, hold } = useNotes(account({ name: 'Ideas' }, { name: 'Notes', notes: [song] }))
  await syncAppleNotes(everything)
  withIndex((index) => setAppleNoteTriage(index, 'song', 'keep'))
  // Ideas is read before Notes. A note moved from the second to the first in between is in neither
  // list, though both folders answered.
  hold(account({ name: 'Ideas' }, { name: 'Notes' }))
  const moved = account({ name: 'Ideas', notes: [song] }, { name: 'Notes' })
  // The state after the move, with the song in Ideas, lies ready in a second file while the first
  // still shows both folders empty.
  writeFileSync(join(state, 'notes.next.json'), JSON.stringify(moved))
  // Both folders were reached without the song, which would normally mean a deletion. Here it must
  // not, or `keep` would be at risk.
  expect(await syncAppleNotes(everything)).toMatchObject({ notesDeleted: 0 })
  await syncAppleNotes(everything)
  expect(row('song')).toMatchObject({ folder: 'iCloud / Ideas', triage: 'keep' })
})

test('words that were missed are asked for again, and the old ones stay until then', async () => {
  const song = writtenNote('song', LYRIC_NOTE)
  // A null body can't be read, while the new date says that the words have changed.
  const locked = { body: null, modificationDate: LATER }
  const { hold } = useNotes(account({ name: 'Lyrics', notes: [song] }))
  await syncAppleNotes(everything)
  hold(
    account({
      name: 'Lyrics',
      notes: [
        { ...song, ...locked },
        { ...writtenNote('new', 'New words'), ...locked },
      ],
    }),
  )
  await syncAppleNotes(everything)
  // The known song keeps its old words, and the new note gets a row with empty text rather than
  // none.
  expect([row('song')?.bodyText, row('new')?.bodyText]).toEqual([LYRIC_NOTE, ''])
  // The date is the same as in the failed sync. Had that one recorded the words as up to date,
  // they wouldn't be asked for now.
  hold(
    account({
      name: 'Lyrics',
      notes: ['song', 'new'].map((id) => writtenNote(id, `Words of ${id}`, { modificationDate: LATER })),
    }),
  )
  await syncAppleNotes(everything)
  expect([row('song')?.bodyText, row('new')?.bodyText]).toEqual(['Words of song', 'Words of new'])
})

test("a note's audio comes along once, and goes with the note; the others' stays", async () => {
  const { state, hold } = useNotes()
  const file = join(state, 'hum.m4a')
  writeFileSync(file, 'sound')
  const attachments = [
    { name: 'hum.m4a', file },
    { name: 'cover.png', file },
  ]
  // Each note has its own id as its words, so the check of `bodyText` below would show if two
  // notes had got each other's.
  const notes = ['x-coredata://a/p1', 'x-coredata://a/p2'].map((id) => writtenNote(id, id, { attachments }))
  hold(account({ name: 'Lyrics', notes }))
  // One sound for each note; `cover.png` has no audio extension and is left out.
  expect(await syncAppleNotes(everything)).toMatchObject({ attachmentsSaved: 2 })
  // `saveNewAudio` finds the files on disk and returns 0 before it asks Notes.
  expect(await syncAppleNotes(everything)).toMatchObject({ attachmentsSaved: 0 })
  expect(rows().map(({ bodyText }) => bodyText)).toEqual(notes.map(({ id }) => id))
  const [first = '', second = ''] = notes.map(({ id }) => audioDirForNote(id))
  expect(readdirSync(first).sort()).toEqual(['.note.json', 'hum.m4a'])
  expect(readNoteAudioFacts(first)).toEqual({
    noteId: 'x-coredata://a/p1',
    createdAt: '2026-01-02T10:00:00.000Z',
    modifiedAt: '2026-02-03T10:00:00.000Z',
  })
  // The folder was read and lacks the first note, so that note's audio directory goes with it.
  hold(account({ name: 'Lyrics', notes: notes.slice(1) }))
  await syncAppleNotes(everything)
  expect([existsSync(first), existsSync(second)]).toEqual([false, true])
})

test('several sounds of one name all come along, also those that are put above the others later', async () => {
  const { state, hold } = useNotes()
  // The digit is the file's content and also its day of creation, so what is read back tells which
  // sound got which name.
  const sound = (name: string, content: string) => {
    const file = join(state, content)
    writeFileSync(file, content)
    return { name, file, creationDate: `2026-01-0${content}T10:00:00.000Z` }
  }
  const attachments = [sound('hum.m4a', '2'), sound('Hum.m4a', '1')]
  const sync = async () => {
    hold(account({ name: 'Lyrics', notes: [writtenNote('song', LYRIC_NOTE, { attachments })] }))
    const { attachmentsSaved } = await syncAppleNotes(everything)
    const folder = audioDirForNote('song')
    const names = readdirSync(folder).filter((name) => !name.startsWith('.'))
    return {
      attachmentsSaved,
      files: Object.fromEntries(names.map((name) => [name, readFileSync(join(folder, name), 'utf8')])),
    }
  }
  // Names are given by age and compared without regard to case. `Hum.m4a` from day 1 keeps its
  // name, and `hum.m4a` from day 2 collides with it and becomes `hum 2.m4a`.
  const files = { 'Hum.m4a': '1', 'hum 2.m4a': '2' }
  expect(await sync()).toEqual({ attachmentsSaved: 2, files })
  expect(await sync()).toEqual({ attachmentsSaved: 0, files })
  // The newer sounds are put first in the note, but they are named last. Day 3 finds `hum 2.m4a`
  // taken and becomes `hum 2 2.m4a`; day 4 finds `hum.m4a` and `hum 2.m4a` taken and becomes `hum
  // 3.m4a`. The two older files keep their names.
  attachments.unshift(sound('hum.m4a', '4'), sound('hum 2.m4a', '3'))
  const more = { ...files, 'hum 2 2.m4a': '3', 'hum 3.m4a': '4' }
  expect(await sync()).toEqual({ attachmentsSaved: 2, files: more })
  // In the order of the note, `saveNewAudio` expects `Hum 4.m4a` as the last name, which isn't on
  // disk, so Notes is asked again. The script names the sounds by age, finds all four there and
  // skips them, hence 0.
  expect(await sync()).toEqual({ attachmentsSaved: 0, files: more })
})

test('a working version stays, whatever Notes holds, even one that was cut off before it knew its note', async () => {
  useNotes(account({ name: 'Lyrics' }))
  // Notes lists no such id, and the walk skips the row's folder. Unlike the note of the other
  // product above, this one must stay.
  withIndex((index) =>
    upsertAppleNote(index, {
      noteId: 'pellucrane:1',
      title: 'Mine',
      bodyText: 'Mine',
      folder: 'PelluCrane',
      createdAt: null,
      modifiedAt: LATER,
      syncedAt: LATER,
    }),
  )
  expect(await syncAppleNotes(everything)).toMatchObject({ notesDeleted: 0 })
  expect(row('pellucrane:1')?.bodyText).toBe('Mine')
})

test('a refusal is told in plain words, and nothing is touched', async () => {
  const { refuse } = useNotes(account({ name: 'Lyrics', notes: [writtenNote('song', LYRIC_NOTE)] }))
  await syncAppleNotes(everything)
  refuse('osascript', 'Not authorized to send Apple events to Notes. (-1743)')
  // `toEqual` passes over undefined properties, so a failed sync may leave out `lyricJudgeQueued`,
  // which the successful one reports as 0.
  expect(await syncAppleNotes(everything)).toEqual({
    ok: false,
    folder: null,
    notesSeen: 0,
    notesUpserted: 0,
    notesDeleted: 0,
    attachmentsSaved: 0,
    skipped: false,
    error: expect.stringContaining('Pellucrane needs permission to control Notes.'),
  })
  expect(rows()).toHaveLength(1)
})

test('a disk without room for the notes is told in plain words, and logged in the system’s own', async () => {
  useNotes(account({ name: 'Lyrics', notes: [writtenNote('song', LYRIC_NOTE)] }))
  const warn = vi.spyOn(logger, 'warn')
  const message = 'database or disk is full'
  let hasRoom = true
  // The first use of the index goes through and the ones after it throw, so the disk fills up in
  // the middle of a sync and not before it begins.
  const full: WithIndex = (work) => {
    if (!hasRoom) throw new Database.SqliteError(message, 'SQLITE_FULL')
    hasRoom = false
    return withIndex(work)
  }
  expect(await syncAppleNotes(everything, full)).toMatchObject({ ok: false, error: 'The disk is full.' })
  expect(warn).toHaveBeenCalledWith('apple_notes.sync_failed', { message })
})

test('a reading that is cut short takes nothing for gone', async () => {
  const { state, replace } = useNotes(account({ name: 'Lyrics', notes: [writtenNote('song', LYRIC_NOTE)] }))
  await syncAppleNotes(everything)
  // The script leaves a file to show that it has started. `exec` puts sleep in the place of the
  // shell, so ending the process ends the sleep too.
  replace('osascript', `touch '${state}/asked'; exec sleep 60`)
  const reading = syncAppleNotes(everything)
  // Without this wait the readings might be ended before this one has started.
  await expect.poll(() => existsSync(join(state, 'asked'))).toBe(true)
  endNotesReadings()
  expect(await reading).toMatchObject({ ok: false, error: expect.stringMatching(/^Apple Notes wasn’t read/) })
  expect(rows()).toHaveLength(1)
})

test('whoever waits for the words alone doesn’t cut the audio short', async () => {
  // Only the name has to look like audio, so this test's own source serves as the sound.
  const attachments = [{ name: 'verse.m4a', file: import.meta.filename }]
  const { state, replace, pathOf } = useNotes(
    account({ name: 'Lyrics', notes: [{ id: 'song', attachments }] }),
  )
  const [saving, go] = [join(state, 'saving'), join(state, 'go')]
  const wait = `touch '${saving}'; until [ -e '${go}' ]; do sleep 0.1; done`
  // Among the scripts for Notes only `SAVE_ATTACHMENTS_SCRIPT` has `/.saving-` in its text, so
  // just that run waits for the `go` file. The others pass straight on to the osascript that was
  // there before.
  replace('osascript', `case "$4" in */.saving-*) ${wait};; esac; exec '${pathOf('osascript')}' "$@"`)
  const patience = new AbortController()
  const syncing = syncAppleNotes({ ...everything, signal: patience.signal })
  await expect.poll(() => existsSync(saving)).toBe(true)
  // The save is known to be under way and can't finish until `go` exists, so the abort is certain
  // to fall in the middle of it.
  patience.abort()
  writeFileSync(go, '')
  expect(await syncing).toMatchObject({ ok: true, attachmentsSaved: 1 })
})
