import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const FRAMES = 1001
const BANDS = 64

/**
 * Writes the three files of an audio embedding model into this folder. A sound's vector is its spectrum over the whole
 * time, without its loudness, so like sounds get like vectors whatever their level, and silence gets nothing but zeros.
 */
export function writeEmbeddingModel(folder: string) {
  mkdirSync(join(folder, 'onnx'), { recursive: true })
  writeFileSync(join(folder, 'onnx', 'audio_model.onnx'), MODEL)
  writeFileSync(join(folder, 'config.json'), JSON.stringify({ model_type: 'clap' }))
  writeFileSync(
    join(folder, 'preprocessor_config.json'),
    JSON.stringify({
      feature_extractor_type: 'ClapFeatureExtractor',
      processor_class: 'ClapProcessor',
      sampling_rate: 48_000,
      nb_max_samples: 480_000,
      truncation: 'rand_trunc',
      padding: 'repeatpad',
      feature_size: BANDS,
      hop_length: 480,
      fft_window_size: 1024,
      nb_frequency_bins: 513,
      frequency_min: 50,
      frequency_max: 14_000,
    }),
  )
}

// The file is a nest of numbered fields, each a whole number or a length and that many bytes.
function varint(value: number): Buffer {
  return value < 0x80
    ? Buffer.from([value])
    : Buffer.concat([Buffer.from([(value & 0x7f) | 0x80]), varint(value >>> 7)])
}
const number = (field: number, value: number) => Buffer.concat([varint(field << 3), varint(value)])
function message(field: number, ...parts: (Buffer | string)[]) {
  const content = Buffer.concat(parts.map((part) => Buffer.from(part)))
  return Buffer.concat([varint((field << 3) | 2), varint(content.length), content])
}

const FLOAT = 1
const tensor = (field: number, name: string, sizes: number[]) =>
  message(
    field,
    message(1, name),
    message(2, message(1, number(1, FLOAT), message(2, ...sizes.map((size) => message(1, number(1, size)))))),
  )

const node = (operation: string, inputs: string[], output: string, ...attributes: Buffer[]) =>
  message(
    1,
    ...inputs.map((input) => message(1, input)),
    message(2, output),
    message(4, operation),
    ...attributes,
  )

const [INTEGER, INTEGERS] = [2, 7]
const mean = (input: string, output: string, axes: number[], keepAxes: boolean) =>
  node(
    'ReduceMean',
    [input],
    output,
    message(5, message(1, 'axes'), ...axes.map((axis) => number(8, axis)), number(20, INTEGERS)),
    message(5, message(1, 'keepdims'), number(3, Number(keepAxes)), number(20, INTEGER)),
  )

const MODEL = Buffer.concat([
  number(1, 7),
  message(
    7,
    mean('input_features', 'spectrum', [1, 2], false),
    mean('spectrum', 'loudness', [1], true),
    node('Sub', ['spectrum', 'loudness'], 'audio_embeds'),
    message(2, 'spectrum without loudness'),
    tensor(11, 'input_features', [1, 1, FRAMES, BANDS]),
    tensor(12, 'audio_embeds', [1, BANDS]),
  ),
  message(8, number(2, 13)),
])
