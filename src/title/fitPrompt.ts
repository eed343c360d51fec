import { wordSegmenter } from '../shared/words.ts'
import type { TitleModelRequest } from './titleBackend.ts'

/** The question with as many words of its text as fit. What stands around the text is needed to answer at all. */
export function fitPrompt(
  { userPrompt, text }: Pick<TitleModelRequest, 'userPrompt' | 'text'>,
  fits: (prompt: string) => boolean,
) {
  if (fits(userPrompt)) return userPrompt
  const start = userPrompt.lastIndexOf(text)
  const segments = wordSegmenter.segment(text)
  const cutAt = (length: number) => {
    const end = segments.containing(length)?.index || length
    const beginning = text.slice(0, end).trimEnd()
    return userPrompt.slice(0, start) + beginning + userPrompt.slice(start + text.length)
  }
  let fitting = 0
  let tooLong = text.length
  while (tooLong - fitting > 1) {
    const length = Math.floor((fitting + tooLong) / 2)
    if (fits(cutAt(length))) fitting = length
    else tooLong = length
  }
  if (fitting === 0) throw new Error('The question is too long for the title model.')
  return cutAt(fitting)
}
