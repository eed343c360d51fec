/** Frets from the lowest string up; null is a string left out. */
export const CHORD_FRETS = {
  Am: [null, 0, 2, 2, 1, 0],
  C: [null, 3, 2, 0, 1, 0],
  D: [null, null, 0, 2, 3, 2],
  Em: [0, 2, 2, 0, 0, 0],
  F: [1, 3, 3, 2, 1, 1],
  G: [3, 2, 0, 0, 0, 3],
} as const

/**
 * Taken from the table's keys, so a song can't use a chord that has no frets. The spelling counts
 * too: melodyOf takes a final "m" for minor.
 */
export type Chord = keyof typeof CHORD_FRETS

/**
 * A song's place in SONGS decides which recordings get it: recording 17 is in the second dozen,
 * whose songs are 2 and 3, and its role there takes the latter, "Paper Stars".
 */
export interface Song {
  /**
   * Its length helps seed the tune, so a longer or shorter title changes what is hummed.
   */
  title: string
  /**
   * Sets the beat, half a second at 120, and is the other half of the tune's seed.
   */
  beatsPerMinute: number
  /**
   * Needs at least one. The first is the tune's home: an octave above its lowest note lies the
   * root, so G, lowest at 43, gives 55. Plucked, each chord lasts four beats.
   */
  chords: readonly Chord[]
  /**
   * Spoken in this order after a remark, and joined with spaces to make the spokenText.
   */
  lines: readonly string[]
}

/** What our songwriter is working on. Spoken, hummed and plucked memos of one song belong together. */
export const SONGS: readonly Song[] = [
  {
    title: 'Lantern on the River',
    beatsPerMinute: 92,
    chords: ['G', 'D', 'Em', 'C'],
    lines: [
      'I left a lantern on the river',
      'so the water knows your name',
      'every boat that ever carried us',
      'is coming home the same',
    ],
  },
  {
    title: 'Second Hand Coat',
    beatsPerMinute: 108,
    chords: ['Am', 'F', 'C', 'G'],
    lines: [
      'There is a ticket in the pocket of my second hand coat',
      'a one way to the ocean that nobody wrote',
      'I wear your weather on my shoulders',
      'and it fits me when it snows',
    ],
  },
  {
    title: 'Kitchen Radio',
    beatsPerMinute: 84,
    chords: ['C', 'Am', 'F', 'G'],
    lines: [
      'Turn the kitchen radio down low',
      'we are dancing where the dishes go',
      'flour on your fingers, moonlight on the floor',
      'nobody is knocking at the door',
    ],
  },
  {
    title: 'Paper Stars',
    beatsPerMinute: 76,
    chords: ['Em', 'C', 'G', 'D'],
    lines: [
      'We hung the ceiling full of paper stars',
      'and counted all the passing cars',
      'you said that heaven must be cheaper',
      'if it looks the way ours does',
    ],
  },
  {
    title: 'Long Way Down to Morning',
    beatsPerMinute: 100,
    chords: ['D', 'G', 'D', 'C'],
    lines: [
      'It is a long way down to morning',
      'when the streetlights know your shoes',
      'I have been talking to the pavement',
      'and it never has good news',
    ],
  },
  {
    title: 'Salt and Thunder',
    beatsPerMinute: 116,
    chords: ['Am', 'G', 'F', 'G'],
    lines: [
      'Salt and thunder, tell me who you love',
      'the gulls are writing letters up above',
      'I kept the storm inside a bottle',
      'now the bottle wants it back',
    ],
  },
  {
    title: 'The Orchard Keeps Its Own Time',
    beatsPerMinute: 70,
    chords: ['C', 'F', 'C', 'G'],
    lines: [
      'The orchard keeps its own time',
      'it will not hurry for a clock',
      'my father planted all these shadows',
      'and forgot to leave the lock',
    ],
  },
  {
    title: 'Postcard from Nowhere',
    beatsPerMinute: 120,
    chords: ['G', 'C', 'Am', 'D'],
    lines: [
      'Here is a postcard from nowhere',
      'the weather is fine and the stamps are a lie',
      'wish you were somewhere beside me',
      'wish I was better at saying goodbye',
    ],
  },
]

/**
 * One of these opens each spoken recording. Picking takes one random number however long the list
 * is, so a new remark may change the choice but not the draws after it.
 */
export const SPOKEN_REMARKS: readonly string[] = [
  'Okay, words for the first verse.',
  'Same verse again, a little slower.',
  'Note to self, this could be the chorus.',
  'New idea, capo on the third fret.',
  'Half asleep, but I want to keep this.',
]

/**
 * nameRecording adds a number from 2 to 31, as in "Harbour Road 17".
 */
export const PLACES: readonly string[] = [
  'Elm Street',
  'Harbour Road',
  'Old Mill Lane',
  'Café Übersee',
  'Home',
]

/**
 * Joined straight onto the title, so each brings its own space or comma.
 */
export const VERSIONS: readonly string[] = ['', ' (chorus idea)', ' slow', ', new ending', ' – bridge?', ' 2']
