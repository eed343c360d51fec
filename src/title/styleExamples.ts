import { shortLine } from '../shared/oneLine.ts'

/** A title that the user put in place of the machine's, with the words of that recording. */
export interface TitleStyleExample {
  machineTitle: string
  userTitle: string
  excerpt: string | null
}

/** Fewer show no style. */
export const MIN_TITLE_STYLE_EXAMPLES = 3
export const MAX_TITLE_STYLE_EXAMPLES = 6
export const MAX_TITLE_STYLE_EXAMPLES_CHARS = 600
const MAX_TITLE_CHARS = 80
const MAX_EXCERPT_CHARS = 40

export const TITLE_STYLE_EXAMPLES_HEADING = "This songwriter's own titles for other takes (match this style):"

/** Off unless a developer tries them. */
export const titleStyleExamplesEnabled = (env = process.env) =>
  ['1', 'true'].includes(env.PELLUCRANE_TITLE_STYLE_EXAMPLES?.trim().toLowerCase() ?? '')

function exampleLine({ machineTitle, userTitle, excerpt }: TitleStyleExample) {
  const titles = `- "${shortLine(machineTitle, MAX_TITLE_CHARS)}" → "${shortLine(userTitle, MAX_TITLE_CHARS)}"`
  const words = shortLine(excerpt ?? '', MAX_EXCERPT_CHARS)
  return words ? `${titles} (${words})` : titles
}

/** The part of a prompt that shows how the user likes titles to read; null when too few examples fit in it. */
export function formatTitleStyleExamples(examples: readonly TitleStyleExample[]) {
  let block = TITLE_STYLE_EXAMPLES_HEADING
  let count = 0
  for (const example of examples.slice(0, MAX_TITLE_STYLE_EXAMPLES)) {
    const longer = `${block}\n${exampleLine(example)}`
    if (longer.length > MAX_TITLE_STYLE_EXAMPLES_CHARS) break
    block = longer
    count++
  }
  return count < MIN_TITLE_STYLE_EXAMPLES ? null : block
}
