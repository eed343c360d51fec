import { writeFileSync } from 'node:fs'
import { float16, float32, int32 } from './bytes.ts'

/** Times in seconds from the start of the sound, kept to the nearest 0.02 s. */
export interface SpokenLine {
  from: number
  to: number
  text: string
}

// The special tokens lie at the same places in every multilingual model; the time marks fill the end of the list.
const TOKENS = 51_865
const END_OF_TEXT = 50_257
const START = 50_258
const ENGLISH = 50_259
const TRANSCRIBE = 50_359
const FIRST_TIME_MARK = 50_364
const LAST_TIME_MARK = TOKENS - 1
const timeMark = (seconds: number) => FIRST_TIME_MARK + Math.round(seconds * 50)

const WIDTH = 32
const HIDDEN = 4 * WIDTH
const WINDOW = 1500
const TEXT_WINDOW = 448
const MELS = 80
const FREQUENCIES = 201

/**
 * Writes a model with which `whisper-cli` hears these lines at these times, whatever the sound, once in every 30
 * seconds of it. A line that starts after the sound has ended is not heard. The lines come in order and don't overlap.
 */
export function writeSpeechModel(path: string, script: readonly SpokenLine[]) {
  const lines = startingAtZero(script)
  // The program looks up the single space; every line is one word of the model, so that it can say any text twice.
  const words = [' ', ...lines.map(({ text }) => text && ` ${text}`)]
  const weights = transitionWeights(transitions(lines))
  writeFileSync(
    path,
    Buffer.concat([
      int32(0x67676d6c, TOKENS, WINDOW, WIDTH, 1, 1, TEXT_WINDOW, WIDTH, 1, 1, MELS, 1),
      int32(MELS, FREQUENCIES),
      Buffer.alloc(4 * MELS * FREQUENCIES),
      int32(words.length),
      ...words.flatMap((word) => [int32(Buffer.byteLength(word)), Buffer.from(word)]),
      ...TENSORS.map(([name, sizes, type]) => tensor(name, sizes, type, weights[name])),
    ]),
  )
}

/** The first time mark may lie one second in at most, so a later start, or none, follows on a line without words. */
function startingAtZero(script: readonly SpokenLine[]) {
  const first = script[0]?.from ?? 30
  return first > 0 ? [{ from: 0, to: first, text: '' }, ...script] : script
}

/**
 * Which tokens may follow which. Where a line begins as another ends, their mark is followed by itself and by the
 * next line; the program allows only the one after a line's end and only the other after a line's start.
 */
function transitions(lines: readonly SpokenLine[]) {
  const followers = new Map<number, number[]>([[START, [ENGLISH]]])
  const follow = (token: number, next: number) =>
    followers.set(token, [...(followers.get(token) ?? []), next])
  let last = TRANSCRIBE
  lines.forEach(({ from, to, text }, index) => {
    const [start, end] = [timeMark(from), timeMark(to)]
    if (end <= start || end > LAST_TIME_MARK || (index > 0 && start < last))
      throw new Error(
        `"${text}" must end after it starts, follow the line before it and lie within 30 seconds`,
      )
    follow(last, start)
    follow(start, index + 1)
    follow(index + 1, end)
    last = end
  })
  return follow(last, END_OF_TEXT)
}

/**
 * Each token of the script has a code of its own: 31 rows of 1 and -1 that are all at right angles to each other, and
 * their opposites. The hidden layer has one cell for each token, which takes its code away and puts those of its
 * followers there. Everything else in the model is zero, so the sound has no say.
 */
function transitionWeights(followers: Map<number, number[]>): Record<string, Buffer> {
  const tokens = [...new Set([...followers].flatMap(([token, next]) => [token, ...next]))]
  if (tokens.length > 2 * (WIDTH - 1)) throw new Error('Too many lines for this model')
  const codes = new Map(tokens.map((token, index) => [token, codeOf(index)]))
  const codeFor = (token: number) => codes.get(token) ?? []

  const embedding = Buffer.alloc(2 * TOKENS * WIDTH)
  const recognise = new Float32Array(HIDDEN * WIDTH)
  const replace = new Float32Array(WIDTH * HIDDEN)
  const threshold = WIDTH / 2
  for (const [token, code] of codes) embedding.set(float16(code), 2 * token * WIDTH)
  ;[...followers].forEach(([token, next], cell) => {
    recognise.set(codeFor(token), cell * WIDTH)
    for (let place = 0; place < WIDTH; place++) {
      const sum = next.reduce((total, follower) => total + (codeFor(follower)[place] ?? 0), 0)
      replace[place * HIDDEN + cell] = (sum - (codeFor(token)[place] ?? 0)) / threshold
    }
  })
  return {
    'decoder.token_embedding.weight': embedding,
    'decoder.blocks.0.mlp.0.weight': float16(recognise),
    'decoder.blocks.0.mlp.0.bias': float32(new Float32Array(HIDDEN).fill(-threshold)),
    'decoder.blocks.0.mlp.2.weight': float16(replace),
    'decoder.blocks.0.mlp_ln.weight': float32(new Float32Array(WIDTH).fill(1)),
    'decoder.ln.weight': float32(new Float32Array(WIDTH).fill(1)),
  }
}

function codeOf(index: number) {
  const row = (index % (WIDTH - 1)) + 1
  const sign = index < WIDTH - 1 ? 1 : -1
  return Array.from({ length: WIDTH }, (_, place) => (oddBits(row & place) ? -sign : sign))
}

const oddBits = (number: number) => number.toString(2).replaceAll('0', '').length % 2 === 1

type TensorLayout = [name: string, sizes: number[], type: 'float32' | 'float16']

const attention = (name: string): TensorLayout[] => [
  [`${name}_ln.weight`, [WIDTH], 'float32'],
  [`${name}_ln.bias`, [WIDTH], 'float32'],
  [`${name}.query.weight`, [WIDTH, WIDTH], 'float16'],
  [`${name}.query.bias`, [WIDTH], 'float32'],
  [`${name}.key.weight`, [WIDTH, WIDTH], 'float16'],
  [`${name}.value.weight`, [WIDTH, WIDTH], 'float16'],
  [`${name}.value.bias`, [WIDTH], 'float32'],
  [`${name}.out.weight`, [WIDTH, WIDTH], 'float16'],
  [`${name}.out.bias`, [WIDTH], 'float32'],
]

const block = (name: string): TensorLayout[] => [
  [`${name}.mlp_ln.weight`, [WIDTH], 'float32'],
  [`${name}.mlp_ln.bias`, [WIDTH], 'float32'],
  [`${name}.mlp.0.weight`, [WIDTH, HIDDEN], 'float16'],
  [`${name}.mlp.0.bias`, [HIDDEN], 'float32'],
  [`${name}.mlp.2.weight`, [HIDDEN, WIDTH], 'float16'],
  [`${name}.mlp.2.bias`, [WIDTH], 'float32'],
  ...attention(`${name}.attn`),
]

const TENSORS: TensorLayout[] = [
  ['encoder.positional_embedding', [WIDTH, WINDOW], 'float32'],
  ['encoder.conv1.weight', [3, MELS, WIDTH], 'float16'],
  ['encoder.conv1.bias', [1, WIDTH], 'float32'],
  ['encoder.conv2.weight', [3, WIDTH, WIDTH], 'float16'],
  ['encoder.conv2.bias', [1, WIDTH], 'float32'],
  ['encoder.ln_post.weight', [WIDTH], 'float32'],
  ['encoder.ln_post.bias', [WIDTH], 'float32'],
  ...block('encoder.blocks.0'),
  ['decoder.positional_embedding', [WIDTH, TEXT_WINDOW], 'float32'],
  ['decoder.token_embedding.weight', [WIDTH, TOKENS], 'float16'],
  ['decoder.ln.weight', [WIDTH], 'float32'],
  ['decoder.ln.bias', [WIDTH], 'float32'],
  ...block('decoder.blocks.0'),
  ...attention('decoder.blocks.0.cross_attn'),
]

function tensor(name: string, sizes: number[], type: 'float32' | 'float16', data?: Buffer) {
  const length = sizes.reduce((product, size) => product * size, type === 'float32' ? 4 : 2)
  return Buffer.concat([
    int32(sizes.length, name.length, type === 'float32' ? 0 : 1, ...sizes),
    Buffer.from(name),
    data ?? Buffer.alloc(length),
  ])
}
