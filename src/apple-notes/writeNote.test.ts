/*
 * Checks when writeNoteForSource leaves a note alone, rewrites it or makes another. Each case
 * first sends FIRST, which makes the note "sent", then changes what the index remembers of it, and
 * sends an item while the stubbed writer reports what the note holds by now. The stubs log every
 * question together with the memory at that moment, so a case fixes the order of reading, storing
 * and writing as well as the answer. The index and the decisions are real; create, update and read
 * are not.
 */
import { expect, test, vi } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import { type ExportedNote, getExportedNote, setExportedNote } from './exportedNotes.ts'
import { htmlToPlainText } from './htmlToPlainText.ts'
import { type WrittenOutcome, writeNoteForSource } from './writeNote.ts'
import { appleNotesWriter } from './writer.ts'

/**
 * The hashes are short words in place of real digests, so that a log entry such as 'read: sent
 * old' tells which content was remembered.
 */
const noteOf = (html: string, contentHash: string) => ({ sourceId: 'Quay', title: 'Quay', html, contentHash })
const FIRST = noteOf('<h1>Quay</h1>\n<div>Low tide</div>', 'old')
const NEW_WORDS = noteOf('<h1>Quay</h1>\n<div>High tide</div>', 'new')
const MORE_WORDS = noteOf('<h1>Quay</h1>\n<div>Low tide</div>\n<div>High tide</div>', 'new')
/**
 * Has the words of FIRST in other markup: the content hash differs while the hash of the words is
 * the same, which is what sets a new form apart from new words.
 */
const NEW_FORM = noteOf('<h1>Quay</h1>\n<div><b>Low tide</b></div>', 'new')

const SOUND = 'Quay.m4a'
/**
 * The attachment has the name that the app remembers, so it counts as the app's own sound and not
 * as something that the user added.
 */
const WITH_SOUND = { remembered: { soundName: SOUND }, attachments: [SOUND] }
/**
 * Null means that the words were not remembered, just the hash of the whole content. An empty
 * wordsHash is something else: it marks a note that keeps lost words.
 */
const EARLIER = { wordsHash: null, lyricsHash: null }
const CHANGED = 'Quay\nLow tide, and home'

interface Case {
  item?: typeof FIRST & { adoptNoteId?: string }
  /** What the app remembers otherwise of the note "sent", which it made with the first words. */
  remembered?: Partial<ExportedNote>
  /** The first words were sent once more since. */
  isSentAgain?: boolean
  /** What the note holds by now. */
  text?: string
  attachments?: string[]
  mustHold?: string[]
  hasSound?: boolean
  /** What was asked, each with what the app remembered then: the note ("none" while it's being made), its content, its sound. */
  asked: string[]
  /** What it remembers in the end. */
  left: string
  answer: Partial<WrittenOutcome>
}

const KEPT = { outcome: 'unchanged', noteId: 'sent' } as const
const REWRITTEN = { outcome: 'updated', noteId: 'sent', tookSound: false } as const
const MADE = { outcome: 'created', noteId: 'made' } as const
/**
 * besideChanged is expected where the remembered words or sound show that the user changed the old
 * note. Where that can't be told, or where the old note is left for its sound or its lost words,
 * the answer is plain MADE.
 */
const MADE_BESIDE = { ...MADE, besideChanged: true } as const

// Take new words for a note with the last of the sound. The note is read, and the first decision
// is an update that takes the sound out. hasSound says no, so decideNote is asked again with
// isLastSound and answers 'created'. An empty id is stored before create, hence 'create: none
// new', and the real id after it, hence 'made new'. In the case of the killed app the id is empty
// from the start: the note "sent" is found again by the hash of its text and stored, and nothing
// is written.
test.each<[string, Case]>([
  ['nothing is new', { asked: [], left: 'sent old', answer: KEPT }],
  [
    'nothing is new, and the note holds the words',
    { mustHold: ['Low  tide'], asked: ['read: sent old'], left: 'sent old', answer: KEPT },
  ],
  [
    'nothing is new, but the words are gone from the note',
    {
      text: 'Quay',
      mustHold: ['Low tide'],
      asked: ['read: sent old', 'create: none old'],
      left: 'made old',
      answer: MADE_BESIDE,
    },
  ],
  [
    'nothing is new, but the words are gone from a note that keeps lost ones',
    {
      remembered: { wordsHash: '' },
      text: 'Quay',
      mustHold: ['Low tide'],
      asked: ['read: sent old', 'create: none old'],
      left: 'made old',
      answer: MADE,
    },
  ],
  [
    'the words are new',
    {
      item: NEW_WORDS,
      mustHold: ['High tide'],
      asked: ['read: sent old', 'update: sent old'],
      left: 'sent new',
      answer: REWRITTEN,
    },
  ],
  [
    'the new words are there already',
    {
      item: NEW_WORDS,
      text: 'Quay\nHigh tide',
      asked: ['read: sent old', 'update: sent old'],
      left: 'sent new',
      answer: REWRITTEN,
    },
  ],
  [
    'the words are new, and the user has written in the note',
    {
      item: NEW_WORDS,
      text: CHANGED,
      asked: ['read: sent old', 'create: none new'],
      left: 'made new',
      answer: MADE_BESIDE,
    },
  ],
  [
    'the words are new, and the user has put a photo into the note',
    {
      item: NEW_WORDS,
      remembered: { soundName: SOUND },
      attachments: [SOUND, 'Harbour.jpg'],
      hasSound: true,
      asked: ['read: sent old Quay.m4a', 'create: none new'],
      left: 'made new',
      answer: MADE_BESIDE,
    },
  ],
  [
    'the words are new, and the sound can be attached again',
    {
      item: NEW_WORDS,
      ...WITH_SOUND,
      hasSound: true,
      asked: ['read: sent old Quay.m4a', 'find sound: sent old Quay.m4a', 'update: sent old Quay.m4a'],
      left: 'sent new',
      answer: { ...REWRITTEN, tookSound: true },
    },
  ],
  [
    'the words are new, and the note holds the last of the sound',
    {
      item: NEW_WORDS,
      ...WITH_SOUND,
      asked: ['read: sent old Quay.m4a', 'find sound: sent old Quay.m4a', 'create: none new'],
      left: 'made new',
      answer: MADE,
    },
  ],
  [
    'the form is new',
    {
      item: NEW_FORM,
      asked: ['read: sent old', 'update: sent old'],
      left: 'sent new',
      answer: REWRITTEN,
    },
  ],
  [
    'the form is new, and the note holds the last of the sound',
    {
      item: NEW_FORM,
      ...WITH_SOUND,
      asked: ['read: sent old Quay.m4a', 'find sound: sent old Quay.m4a'],
      left: 'sent old Quay.m4a',
      answer: KEPT,
    },
  ],
  [
    'the form is new, and the user has written in the note',
    { item: NEW_FORM, text: CHANGED, asked: ['read: sent old'], left: 'sent old', answer: KEPT },
  ],
  [
    'the form is new, and the user has taken the words from the note',
    {
      item: NEW_FORM,
      text: 'Quay',
      mustHold: ['Low tide'],
      asked: ['read: sent old', 'create: none new'],
      left: 'made new',
      answer: MADE_BESIDE,
    },
  ],
  [
    'the words are new, and the note keeps lost ones',
    {
      item: NEW_WORDS,
      remembered: { wordsHash: '' },
      asked: ['read: sent old', 'create: none new'],
      left: 'made new',
      answer: MADE,
    },
  ],
  [
    'an earlier version wrote the note, and the new words have all that it holds',
    {
      item: MORE_WORDS,
      remembered: EARLIER,
      asked: ['read: sent old', 'update: sent old'],
      left: 'sent new',
      answer: REWRITTEN,
    },
  ],
  [
    'an earlier version wrote the note, and an export found it unchanged since',
    {
      item: NEW_WORDS,
      remembered: EARLIER,
      isSentAgain: true,
      asked: ['read: sent old', 'update: sent old'],
      left: 'sent new',
      answer: REWRITTEN,
    },
  ],
  [
    'an earlier version wrote the note, an export found it unchanged, and the user has written in it since',
    {
      item: NEW_WORDS,
      remembered: EARLIER,
      isSentAgain: true,
      text: CHANGED,
      asked: ['read: sent old', 'create: none new'],
      left: 'made new',
      answer: MADE_BESIDE,
    },
  ],
  [
    'an earlier version wrote the note, an export found it unchanged, and the sound in it may be the user’s',
    {
      item: NEW_WORDS,
      remembered: EARLIER,
      isSentAgain: true,
      attachments: [SOUND],
      asked: ['read: sent old', 'create: none new'],
      left: 'made new',
      answer: MADE,
    },
  ],
  [
    'an earlier version wrote the note, and the user may have written in it',
    {
      item: MORE_WORDS,
      remembered: EARLIER,
      text: 'Quay\nLow tide\nLow tide',
      asked: ['read: sent old', 'create: none new'],
      left: 'made new',
      answer: MADE,
    },
  ],
  [
    'an earlier version wrote the note, and the user has put a photo into it',
    {
      item: MORE_WORDS,
      remembered: EARLIER,
      attachments: ['Harbour.jpg'],
      asked: ['read: sent old', 'create: none new'],
      left: 'made new',
      answer: MADE,
    },
  ],
  [
    'an earlier version wrote the note, and it has the words already, beside those of the user',
    {
      item: NEW_FORM,
      remembered: EARLIER,
      text: 'Quay\nLow tide\nand home',
      asked: ['read: sent old'],
      left: 'sent old',
      answer: KEPT,
    },
  ],
  [
    'an earlier version wrote the note, which holds the last of the sound',
    {
      item: MORE_WORDS,
      remembered: { ...EARLIER, soundName: SOUND },
      attachments: [SOUND],
      mustHold: ['Low tide'],
      asked: ['read: sent old Quay.m4a', 'find sound: sent old Quay.m4a', 'create: none new'],
      left: 'made new',
      answer: MADE,
    },
  ],
  [
    'the user has thrown the note away',
    { remembered: { noteId: 'gone' }, asked: ['create: none old'], left: 'made old', answer: MADE },
  ],
  [
    'the app was killed before Notes told of the note',
    { remembered: { noteId: '' }, asked: ['read: none old'], left: 'sent old', answer: KEPT },
  ],
  [
    'the track is new',
    {
      item: { ...NEW_WORDS, sourceId: 'Pier' },
      asked: ['create: none new'],
      left: 'made new',
      answer: MADE,
    },
  ],
  [
    'an earlier version wrote the note without remembering that',
    {
      item: { ...NEW_WORDS, sourceId: 'Pier', adoptNoteId: 'sent' },
      text: 'QUAY\nHigh tide',
      asked: ['read: nothing', 'update: nothing'],
      left: 'sent new',
      answer: REWRITTEN,
    },
  ],
])('when %s, the track keeps its one note, or gets the one it needs', async (_, given) => {
  // What isn't named here ends up in expected and is compared as it is, so a new input field of
  // Case has to be taken out here too.
  const {
    item = FIRST,
    remembered,
    isSentAgain = false,
    text,
    attachments = [],
    mustHold = [],
    hasSound = false,
    ...expected
  } = given
  const index = openTestIndex()
  const withIndex = <T>(work: (opened: typeof index) => T) => work(index)
  const asked: string[] = []
  // Reads the index anew at each call. An empty id shows as 'none' and an empty sound name is
  // dropped; 'nothing' means that the source has no entry at all, as with 'Pier' before its first
  // write.
  const memory = () => {
    const note = getExportedNote(index, item.sourceId)
    return note
      ? [note.noteId || 'none', note.contentHash, note.soundName].filter(Boolean).join(' ')
      : 'nothing'
  }
  const ask = (what: string) => asked.push(`${what}: ${memory()}`)
  const writtenAs = (id: string) => ({ id, folder: '', createdAt: null, modifiedAt: null })
  // The value is used up by the first write, so the note of FIRST is "sent" and a later one is
  // "made".
  const create = vi.spyOn(appleNotesWriter, 'create').mockResolvedValueOnce(writtenAs('sent'))
  const since = { askedAt: new Date().toISOString(), ids: new Set<string>() }
  await writeNoteForSource(withIndex, since, FIRST, { hasSound: async () => false })
  const sent = getExportedNote(index, 'Quay')
  if (sent) setExportedNote(index, 'Quay', { ...sent, ...remembered })
  // Listed after the first write, so that ids alone decide whether the note is still there. With
  // an earlier askedAt the note would count as written since, and the case with the id 'gone'
  // would find it in spite of the listing.
  const listing = { askedAt: new Date().toISOString(), ids: new Set(['sent']) }
  // The content hash is the same, so nothing is written, but a wordsHash of null is filled in.
  // From then on the words can be compared, while a sound in the note is still unknown to the app.
  if (isSentAgain) await writeNoteForSource(withIndex, listing, FIRST, { hasSound: async () => false })

  create.mockImplementation(async () => {
    ask('create')
    return writtenAs('made')
  })
  vi.spyOn(appleNotesWriter, 'update').mockImplementation(async (id) => {
    ask('update')
    return writtenAs(id)
  })
  vi.spyOn(appleNotesWriter, 'read').mockImplementation(async () => {
    ask('read')
    return { text: text ?? htmlToPlainText(FIRST.html), attachments }
  })
  const findSound = async () => {
    ask('find sound')
    return hasSound
  }
  const answer = await writeNoteForSource(withIndex, listing, item, { hasSound: findSound, mustHold })
  // An update stores an empty sound name, as the new HTML replaces the whole note. That's why a
  // case can ask with 'sent old Quay.m4a' and end with 'sent new'.
  expect({ asked, left: memory(), answer }).toEqual(expected)
})
