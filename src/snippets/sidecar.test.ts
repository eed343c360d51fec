/*
 * Checks that an id which would lead out of the folder, or which isn't a snippet's, reads as null,
 * can't be written and removes nothing, while a proper id gives back what was stored.
 */
import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { readSnippetSidecar, removeSnippetSidecar, writeSnippetSidecar } from './sidecar.ts'

const facts = { title: 'clip', createdAt: null, durationSeconds: 2 }

test('an id from outside reaches no file elsewhere', () =>
  withTempFolder('pellucrane-clip-sidecars-', (home) => {
    const folder = join(home, 'snippets')
    // So that the way through it exists.
    mkdirSync(join(folder, 'snip-'), { recursive: true })
    const elsewhere = join(home, 'x.meta.json')
    writeFileSync(elsewhere, JSON.stringify(facts))
    // Inside the folder the first id would resolve to snip-/../../x.meta.json, which is the file
    // elsewhere.
    for (const id of ['snip:/../../x', '../x', 'take:0a']) {
      expect(readSnippetSidecar(folder, id)).toBeNull()
      expect(() => writeSnippetSidecar(folder, id, facts)).toThrow('No snippet can have the id')
      removeSnippetSidecar(folder, id)
    }
    expect(existsSync(elsewhere)).toBe(true)
    expect(readdirSync(folder)).toEqual(['snip-'])
    writeSnippetSidecar(folder, 'snip:0a', facts)
    expect(readSnippetSidecar(folder, 'snip:0a')).toEqual(facts)
  }))
