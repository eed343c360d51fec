/*
 * Hands `parseComponents` missing, broken and half-usable evidence, and expects an empty list or
 * just the readable fields of the readable components, never an error.
 */
import { expect, test } from 'vitest'
import { parseComponents } from './components.ts'

test.each([
  [null, []],
  ['{', []],
  ['[]', []],
  ['{"components":{"label":"Guitar"}}', []],
  ['{"components":[null,"Guitar",{"label":7},{"label":"Drums","confidence":"high"}]}', [{ label: 'Drums' }]],
  [
    '{"components":[{"id":"x","label":"Guitar","confidence":0.5,"frameFraction":0}]}',
    [{ label: 'Guitar', confidence: 0.5, frameFraction: 0 }],
  ],
])('%s', (evidence, components) => {
  expect(parseComponents(evidence)).toEqual(components)
})
