import { writeFileSync } from 'node:fs'
import { float32, int32 } from './bytes.ts'

const WIDTH = 32

// How the file tells the kinds of tokens apart.
const [NORMAL, UNKNOWN, CONTROL, BYTE] = [1, 2, 3, 6]

/**
 * Writes a model that answers in whatever JSON it is held to: wherever a text may stand, it gives the first of these
 * answers that is allowed there. With ['River', 'Lyric'] a title is "River" and its category "Lyric".
 */
export function writeTitleModel(path: string, answers: readonly string[]) {
  const texts = [...new Set(answers.map((answer) => JSON.stringify(answer).slice(1, -1)))]
  const tokens: [text: string, kind: number][] = [
    ['<unk>', UNKNOWN],
    ['<|im_start|>', CONTROL],
    ['<|im_end|>', CONTROL],
    // The runtime warns of a model that can't repeat this.
    ['some▁test▁text▁here', NORMAL],
  ]
  const firstByte = tokens.length
  for (let byte = 0; byte < 256; byte++)
    tokens.push([`<0x${byte.toString(16).toUpperCase().padStart(2, '0')}>`, BYTE])
  const firstAnswer = tokens.length
  for (const text of texts) tokens.push([text.replaceAll(' ', '▁'), NORMAL])

  // All the model knows is whether the last token was a quotation mark. After one comes an answer, after anything else
  // a quotation mark, and white space only where it must.
  const quote = firstByte + '"'.charCodeAt(0)
  const last = tokens.map((_, token) => (token === quote ? [1, 0] : [0, 1]))
  const next = tokens.map((_, token) => {
    if (token === quote) return [0, 1]
    if (token >= firstAnswer) return [tokens.length - token, 0]
    return ' \t\n'.includes(String.fromCharCode(token - firstByte)) ? [-1, -1] : [0, 0]
  })

  writeFileSync(
    path,
    ggufFile(
      [
        ['general.architecture', text('llama')],
        ['llama.context_length', integer(4096)],
        ['llama.embedding_length', integer(WIDTH)],
        ['llama.block_count', integer(1)],
        ['llama.feed_forward_length', integer(WIDTH)],
        ['llama.attention.head_count', integer(1)],
        ['llama.attention.layer_norm_rms_epsilon', fraction(1e-6)],
        // This tokenizer takes a run of unknown characters for one token, so no prompt is too long for the context.
        ['tokenizer.ggml.model', text('t5')],
        ['tokenizer.ggml.unknown_token_id', integer(0)],
        ['tokenizer.ggml.eos_token_id', integer(2)],
        ['tokenizer.ggml.add_space_prefix', no],
        [
          'tokenizer.ggml.tokens',
          list(
            8,
            tokens.map(([text]) => string(text)),
          ),
        ],
        [
          'tokenizer.ggml.token_type',
          list(
            5,
            tokens.map(([, kind]) => int32(kind)),
          ),
        ],
      ],
      [
        ['token_embd.weight', [WIDTH, tokens.length], rows(last)],
        ['output.weight', [WIDTH, tokens.length], rows(next)],
        ['output_norm.weight', [WIDTH], float32(new Float32Array(WIDTH).fill(1))],
        ...['attn_norm', 'ffn_norm'].map((name): Tensor => [`blk.0.${name}.weight`, [WIDTH]]),
        ...['attn_q', 'attn_k', 'attn_v', 'attn_output', 'ffn_gate', 'ffn_up', 'ffn_down'].map(
          (name): Tensor => [`blk.0.${name}.weight`, [WIDTH, WIDTH]],
        ),
      ],
    ),
  )
}

const rows = (values: number[][]) =>
  float32(values.flatMap((row) => [...row, ...new Array<number>(WIDTH - row.length).fill(0)]))

const int64 = (number: number) => int32(number, 0)
const string = (value: string) => Buffer.concat([int64(Buffer.byteLength(value)), Buffer.from(value)])

// A value stands after the number of its type.
const integer = (value: number) => int32(4, value)
const fraction = (value: number) => Buffer.concat([int32(6), float32([value])])
const no = Buffer.concat([int32(7), Buffer.alloc(1)])
const text = (value: string) => Buffer.concat([int32(8), string(value)])
const list = (type: number, items: Buffer[]) => Buffer.concat([int32(9, type), int64(items.length), ...items])

/** Without data it is all zeros. */
type Tensor = [name: string, sizes: number[], data?: Buffer]

function ggufFile(metadata: [key: string, value: Buffer][], tensors: Tensor[]) {
  let offset = 0
  const directory: Buffer[] = []
  const contents: Buffer[] = []
  for (const [name, sizes, data = Buffer.alloc(sizes.reduce((size, next) => size * next, 4))] of tensors) {
    directory.push(string(name), int32(sizes.length), ...sizes.map(int64), int32(0), int64(offset))
    contents.push(data)
    offset += data.length
  }
  const head = Buffer.concat([
    Buffer.from('GGUF'),
    int32(3),
    int64(tensors.length),
    int64(metadata.length),
    ...metadata.flatMap(([key, value]) => [string(key), value]),
    ...directory,
  ])
  // The data begins at a multiple of 32 bytes, and so does each tensor, since all their lengths are multiples too.
  return Buffer.concat([head, Buffer.alloc(-head.length & 31), ...contents])
}
