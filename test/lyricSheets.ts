/** Songs as people keep them in Notes, below their titles, with every sign where it belongs. */
export const LYRIC_SHEETS: Record<string, string> = {
  'Paper Lanterns': `[Intro]
Am   F   C   G

Am              F
You hung the paper lanterns low
C                 G
(let it go, let it go)

Am              F
And I was counting every one
C                 G      C(add9)
Until the night was done`,

  'Four in the Morning': `St. Mary's, 4 a.m., and nobody home.
Dr. Lee said wait. Mrs. Lee said run! Who do you ask, when you ask alone?

It's 5 p.m. in Tokyo, it's raining in Rome, and I never learned how to telephone, to telephone
No. 9 is the last bus...what a way to go`,

  Interlude: `Dm7   G7   Cmaj7   A7
Dm7   G7   Cmaj7

Nothing left to say
    so we play

Dm7   G7   Cmaj7`,

  'ضوء الميناء': `يا ضوءَ الميناءِ البعيد، خُذني
إلى بيتٍ بلا باب؟

(وعُد، وعُد)
ليلٌ. بحرٌ. وأنا.`,

  'Emoji Heart': `🎸 one, two, 👩‍🎤 three!
❤️‍🔥 burn it down. 🔥 burn it down

🌊🌊🌊
you & me <3 "forever"`,

  'Tabs from the Web': `G\tD\tEm\tC
Every road I ever took
G\tD\tC
brought me back to you

\tEm\tC
oh, you`,

  'Long Verses': `[Verse 1]
I packed the car, I locked the door, I left the key beneath the stone, I told the dog I'd be back soon. I lied.


[Chorus x2]
  Oh - oh - oh
  (oh - oh - oh)
      holding on


[Verse 2]
You called, I know.`,

  'Café de la Gare': `Ça va, l'été ? Non. Pas du tout…
À cinq heures, le train s'en va ; moi, je reste.

« Reste », dit-elle.
Zoe\u0308 rit. Jose\u0301 aussi.`,

  夜の駅: `終電が行ってしまった。君の声だけ残して。

改札の灯りが消えて、
　僕はまだここにいる！`,

  'Set List Scribble': `- v1: whisper it
- v2: same, but LOUDER!!
* bridge (half time)

F#m7b5 / B7 / Em
1, 2, 3, 4...
ok. ok! ok?`,
}
