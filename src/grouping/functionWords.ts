/** Grammar, and what people say while they think: these tell nothing about which song a line belongs to. */
export const FUNCTION_WORDS: ReadonlySet<string> = new Set(
  [
    'a an the and or but if so as than then that this these those there here of to in on at for with',
    'from by up out about into over i me my mine we us our you your he him his she her they them their',
    "it its i'm it's that's you're we're don't can't didn't doesn't isn't won't am is are was were be",
    'been being do does did have has had will would can could should must might shall may know mean',
    'like just really yeah yes no not okay ok oh um uh well thing things stuff gonna wanna got get kind',
    'sort actually right one',
  ].flatMap((line) => line.split(' ')),
)
