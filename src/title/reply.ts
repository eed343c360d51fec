import { isMemoCategory, type MemoCategory } from '../shared/categories.ts'

/** The title of what has no words to name it by. */
export const UNTITLED_SKETCH = 'Untitled sketch'
/** The title of a memo at work that has no words to name it by. */
export const WORK_TITLE_FALLBACK = 'Untitled memo'

export const MAX_CLEAN_TITLE_CHARS = 200

export interface ParsedTitle {
  title: string
  category: MemoCategory | null
}

/** The first line of a title, without quotes around it. */
export function tidyTitle(raw: string) {
  const unquoted = raw.trim().replace(/^["'“”]+|["'“”]+$/g, '')
  const line = unquoted.split('\n', 1)[0]?.trim()
  return !line || line.length > MAX_CLEAN_TITLE_CHARS ? UNTITLED_SKETCH : line
}

/** Whether a text has words with which models tell of a recording instead of naming it. Songs look at the moon, too. */
export const mayBeNarration = (text: string) => /looking\sat|i can identify|recurring themes/i.test(text)

/** The title in what a model answered. One that may tell of the recording instead of naming it is none. */
export function cleanTitle(raw: string) {
  const title = tidyTitle(raw)
  return mayBeNarration(title) ? UNTITLED_SKETCH : title
}

const withoutFence = (reply: string) =>
  reply
    .trim()
    .replace(/^```(?:json)?\s*/i, '')
    .replace(/\s*```$/, '')

/** The answer as it was asked for, whatever the model wrote around it. */
function readObject(text: string): ParsedTitle | null {
  try {
    const { title, category }: Record<string, unknown> = JSON.parse(/\{.*\}/s.exec(text)?.[0] ?? '')
    if (typeof title !== 'string' || !title.trim()) return null
    return { title: cleanTitle(title), category: isMemoCategory(category) ? category : null }
  } catch {
    return null
  }
}

/** An answer that ran into the token limit ends anywhere, mostly within its title. */
const BEGUN_TITLE = /"title"\s*:\s*"((?:[^"\\]|\\.)*)/
const OBJECT_START = /\{\s*["}]/

/** The text that a JSON string stands for, when it may have been cut off within an escape, or between the two of an emoji. */
function unescaped(text: string) {
  const whole = text.replace(/(\\ud[89ab][\da-f]{2})?(\\u[\da-f]{0,3})?$/i, '')
  try {
    return String(JSON.parse(`"${whole}"`))
  } catch {
    return whole.replace(/\\(.)/g, '$1')
  }
}

/** The title and category in whatever the model answered. */
export function parseTitleInferenceResponse(reply: string): ParsedTitle {
  const text = withoutFence(reply)
  const answer = readObject(text)
  if (answer) return answer
  const begunTitle = BEGUN_TITLE.exec(text)?.[1]
  const bareTitle = OBJECT_START.test(text) ? '' : text
  return { title: cleanTitle(begunTitle === undefined ? bareTitle : unescaped(begunTitle)), category: null }
}
