/** Sung for their sound. */
export const FILLER_TOKENS: ReadonlySet<string> = new Set(
  'yeah yea oh ooh woah whoa hey la na mm mmm hmm uh um ah ha do doo ba da'.split(' '),
)

/** A song is called by what follows them. */
export const LEADING_INTERJECTIONS: ReadonlySet<string> = new Set([
  ...FILLER_TOKENS,
  'and',
  'but',
  'so',
  'well',
  'now',
  'just',
])

/** Of Spanish, French and German, as far as they mean nothing else in English. */
const IDLE_ABROAD = [
  'de del el la los las en un una con por que y et du des le les une au dans avec pour und oder der das',
  'den dem ein eine mit für von zu auf',
].flatMap((line) => line.split(' '))

/** A title that ends in one of these sounds broken off. */
export const DANGLING_WORDS: ReadonlySet<string> = new Set([
  ...[
    'a an the and but or nor of to in on at for with my your his her its our their that this is are was',
    'were i you when if',
  ].flatMap((line) => line.split(' ')),
  ...IDLE_ABROAD,
])

/** No English line ends in these, so the speech model has cut off the one that does. */
export const CUT_OFF_WORDS: ReadonlySet<string> = new Set(
  'a an the and but or nor my your our their its'.split(' '),
)

/** Lines with these are no English ones, and may well end in "an" or "or": "Schau mich an", "Un cœur en or". */
export const FOREIGN_WORDS: ReadonlySet<string> = new Set([
  ...IDLE_ABROAD,
  ...'ich mich dich sich mir dir uns nicht noch je tu il elle ne sans'.split(' '),
])

/** Said over and over in any talk, so a phrase of nothing else is no hook. */
export const WEAK_CONTENT_WORDS: ReadonlySet<string> = new Set(
  [
    'i you he she it we they me him us them my your his her its our their myself yourself a an the and',
    'but or nor so if then than as of to in on at by for with from into onto out up down off over about',
    'is am are was were be been being do does did have has had will would can could shall should may',
    'might must go know think mean guess say said well now just like right okay ok really gonna wanna',
    'get got that this these those what why how when where not no yes',
  ].flatMap((line) => line.split(' ')),
)
