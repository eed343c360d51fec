/** Notes as people write them, which a songwriter's Notes is full of. The title is the first line. */

/** Nobody would call these anything else. */
export const LYRICS = {
  'a finished song': `Salt on the Window
I left the porch light burning
In case you lost your way
The tide came in without you
And I had nothing left to say

There's salt on the window, love
There's rain in the hall
I'm holding the door for you
In case you come at all

You said the sea was patient
I said that I could be
Now every boat that rounds the point
Is somebody else to me

There's salt on the window, love
There's rain in the hall
I'm holding the door for you
In case you come at all`,

  'a verse without a chorus': `we drove out past the water tower
with your feet up on the dash
you were singing something stupid
and I wished that it would last`,

  'a chord sheet': `Paper Boats
Capo 2

G        D
Paper boats on the river
Em       C
None of them coming home
G        D
I wrote your name on the biggest one
C        G
And I let it go alone`,

  'chords in brackets': `[Verse 1]
[Am]Ten miles of [F]bad road
[C]Nothing on the [G]radio
[Am]You asleep be[F]side me
[C]And so far to [G]go`,

  'a draft with its production notes': `Neon Sunday (demo 3)
bpm 92, key of A minor

v1
neon sunday, empty street
I can hear my own two feet
no one here to tell me no
no one here to watch me go

chorus
oh, neon sunday
(double this, pan wide)
take me home the long way

https://example.com/reference-mix`,

  'a poem': `November

The field has put away its green.
A crow considers the wire.
Somewhere a gate that no one shut
keeps asking the wind for more.

I count the fence posts home again
and lose one every year.`,
}

/** For the language model, or the user, to decide. */
export const UNSURE = {
  'three lines of an idea': `hook idea
don't call me when you're lonely
call me when you're not`,

  'a song in Spanish': `La luz del faro
Me dejaste la puerta abierta
y el café sin terminar
la luna se quedó despierta
esperándote en el mar

Y vuelve, vuelve la luz del faro
y vuelve, vuelve tu voz
que yo no tengo más que este barco
y el barco no tiene adiós`,

  'a to-do list in short lines': `Monday
call the bank about the card
send the invoice to Marcus
pick up the kids at four
book a table for Friday
water the plants`,

  'song titles to write one day': `Titles
The Year of the Dog
Somebody's Daughter
Half a Moon
Leaving Is a Language
Cheap Wine, Good Friends`,
}

/**
 * Notes that aren't lyrics, many of which share a trait with them, so no single trait can settle
 * the matter. The shopping list has short lines under a title, and the set list names songs whose
 * words stand in the groups above. The chords alone differ from the chord sheet in having no sung
 * line between them. The two letters are both prose, but one has its sentences cut into lines as
 * short as those of a verse. The last entry has only line breaks and a space, so whatever reads it
 * must cope with a note without a title or a word.
 */
export const NO_LYRICS = {
  'chords alone': `Bridge thing
Am F C G
Am F C E7
Dm Am E Am`,

  'a shopping list': `Shopping
milk
eggs
bread
olive oil
toilet paper
cat food`,

  'a list with ticks': `Before the tour
☐ new strings for the Tele
☐ call the van place
☑ print the set lists
☐ ask Mum about the dog
☐ pay the rehearsal room`,

  'a recipe': `Grandma's lentil soup
2 cups red lentils
1 onion
3 carrots
1 tsp cumin
1.5 l stock

Fry the onion in oil until it is soft, then add the carrots and the cumin and stir for a minute or two.
Add the lentils and the stock and let it all simmer for about twenty-five minutes.
Blend half of it and season with lemon.`,

  'a set list': `Set list Harbour Bar
Salt on the Window
Paper Boats
Neon Sunday
Ten Miles
Slow Train (capo 3)
Bleib noch
Encore: November`,

  'a letter': `Hi Jonas,

thanks for the mixes, I listened to them on the train this morning and I think the second one is nearly there. The vocal still sits a little too far back in the verses, and I would love to hear the snare without the plate reverb.

Could you send me the stems before Thursday? We are meeting the label on Friday and I would like to have something to play them.

All the best
Ida`,

  'a letter that came with its lines broken': `Hi Ida
I listened to your recordings again yesterday evening,
and the second version is certainly my favourite of them.
Could you perhaps record another one without the drummer?
Afterwards we should discuss everything with the producer.`,

  'a journal page': `Couldn't sleep again. I keep thinking about what she said at the station and whether I should have answered differently, or at all.

Walked to the river at six. There was mist on it and a man fishing, and neither of us said anything, which was exactly what I needed.`,

  'minutes of a meeting': `Band meeting 12 March
Present: Ida, Tom, Rosa
- Tom books the studio for the first week of April
- Rosa asks her brother about the van
- we drop two songs from the set
- next meeting on the 26th`,

  'an address': `Studio Nord
Anna Berg
14 Harbour Street
Bristol BS1 5TY
0117 496 0123`,

  'a receipt': `Strings 2 x €12.50
Cable €18.00
Picks €4.50
Total €47.50`,

  passwords: `wifi rehearsal room
network: loud-box
pass: 7hG-22kl-99
code for the door 4471#`,

  'a number of a friend': `Leo drums
+49 151 23456789`,

  nothing: '\n \n',
}

/** Not lyrics, though written like them. */
export const LOOKS_LIKE_LYRICS = {
  'lines of a talk': `What I want to say at the wedding
I met you both on the same night
You were arguing about a record
I thought, these two will never last
I have never been so wrong
Please raise your glasses`,
}

/** Lyrics that the detector misses: one line tells nothing, long lines are prose to it, and it knows English words alone. */
export const MISSED_LYRICS = {
  'a single line': `I only miss you when the kettle sings`,

  'a rap': `I came up from the bottom of the basement stairs, no railing, no light, just a prayer
My mother worked nights and my father worked her nerves, I wrote every word that I never got to share
They told me keep your head down, kid, I kept my head in the air
Now I'm looking at the city like the city was a dare
And I'm never coming back there, no, I'm never coming back there`,

  'a song in German': `Bleib noch
Bleib noch ein bisschen hier bei mir
der Regen geht gleich vorbei
ich hab noch Kaffee, hab noch Zeit
und im Kalender ist alles frei

Bleib noch, bleib noch
die Stadt kann warten
bleib noch, bleib noch
im Hintergarten`,

  'a song in Japanese': `夜の駅
終電が行ってしまった
君の声だけ残して
改札の灯りが消えて
僕はまだここにいる`,
}
