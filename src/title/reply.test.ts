/*
 * Checks how a model's reply is read, from the JSON it was asked for to bare text and answers cut
 * off midway. There is always a title, if need be the fallback, while a category comes only with a
 * complete answer that names a known one.
 */
import { expect, test } from 'vitest'
import { cleanTitle, parseTitleInferenceResponse } from './reply.ts'

const ANSWER = '{"title": "Harbour lights", "category": "Lyric"}'

test.each([
  ['as asked for', ANSWER],
  ['fenced', `\`\`\`JSON\n${ANSWER}\n\`\`\``],
  ['with talk around it', `Sure! ${ANSWER} Do you like it?`],
])('an answer %s', (_, reply) => {
  expect(parseTitleInferenceResponse(reply)).toEqual({ title: 'Harbour lights', category: 'Lyric' })
})

// The category is matched exactly, so "lyric" in small letters gives null. Cut-off answers keep
// the title as far as it can be read, without a broken escape at the end.
test.each([
  ['nothing', ' \n', 'Untitled sketch'],
  ['a bare title', 'Harbour lights\nfor the morning', 'Harbour lights'],
  ['a fenced bare title', '```\nHarbour lights\n```', 'Harbour lights'],
  ['a category of its own', '{"title": "Harbour lights", "category": "lyric"}', 'Harbour lights'],
  ['a title that was cut off', '{"title": "Say \\"stay\\" to the harb', 'Say "stay" to the harb'],
  ['a cut after the title', '{"title": "Harbour lights", "categ', 'Harbour lights'],
  ['a cut within an escape', '{"title": "Harbour lights\\', 'Harbour lights'],
  ['an escaped letter', '{"title": "It\\u2019s late \\u00', 'It’s late'],
  ['half an escaped emoji', '{"title": "Harbour \\ud83d', 'Harbour'],
  ['a blank title', '{"title": " ", "category": "Lyric"}', 'Untitled sketch'],
  ['no title', '{"category": "Lyric"}', 'Untitled sketch'],
  ['a title that is no text', '{"title": 7, "category": "Lyric"}', 'Untitled sketch'],
  ['a cut before the title began', 'Here it is: {"title": "', 'Untitled sketch'],
])('%s makes a title without a category', (_, reply, title) => {
  expect(parseTitleInferenceResponse(reply)).toEqual({ title, category: null })
})

// Quotes go only as a pair around the whole, so the apostrophe of "walkin'" stays. Over 200
// characters, a title is dropped, not shortened, and so is a model's talk about its task.
test.each([
  [' “Harbour lights” ', 'Harbour lights'],
  ["'Keep on walkin'", 'Keep on walkin'],
  ['‘Harbour’ lights\r\nand more', '‘Harbour’ lights'],
  ['"\'"', 'Untitled sketch'],
  ['x'.repeat(200), 'x'.repeat(200)],
  ['x'.repeat(201), 'Untitled sketch'],
  ['In this take I can identify a guitar', 'Untitled sketch'],
  ['Okay, looking at the words', 'Untitled sketch'],
  ['I am Looking At a lyric', 'Untitled sketch'],
])('%j is cleaned', (raw, title) => {
  expect(cleanTitle(raw)).toBe(title)
})
