/** A note that nobody takes for a shopping list. */
export const LYRIC_NOTE = `Lantern on the River
I left a lantern on the river
so the water knows your name
every boat that ever carried us
is coming home the same

I left a lantern on the river
and I never came to see
if you ever found the water
or the water came for me`
