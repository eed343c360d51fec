/*
 * Takes one folder of edited setup words from build 1.0+a to build 2.0+b and checks the new copy,
 * the old one and the report in carried.json. Three texts are edited under the first build, and
 * two of them then change in the shipped words.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { readJsonFile, replaceJsonFile } from '../filesystem/jsonFile.ts'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { setupEditsCopy } from './setupEdits.ts'
import { readSetupWords, writeSetupText } from './setupWords.ts'

test('a newer build takes over the edits that it can show, and tells which it can’t', () =>
  withTempFolder('pellucrane-setup-edits-', (folder) => {
    const dir = join(folder, 'setup-edits')
    const shippedFile = join(folder, 'shipped.json')
    const shipped = readSetupWords()
    const { notes = {}, ready = {} } = shipped.sections
    // Writes `shipped` as it is at the moment of the call, so the changes for the newer build must
    // come between the two calls.
    const copyOf = (base: string) => {
      replaceJsonFile(shippedFile, shipped)
      return setupEditsCopy({ dir, shippedFile, base })
    }

    const old = copyOf('1.0+a')
    expect(writeSetupText('welcome', 'page', 'Hello', old)).toBeNull()
    expect(writeSetupText('notes', 'page', 'Edited\n[[notes]]', old)).toBeNull()
    expect(writeSetupText('ready', 'tips', 'Edited', old)).toBeNull()
    // `notes` and `ready` are the objects inside `shipped`, so setting them changes what the next
    // copyOf ships.
    notes.page = 'New\n[[notes]]'
    ready.tips = 'New {n}'
    const { sections } = readSetupWords(copyOf('2.0+b'))

    // The welcome edit carries over, the notes edit stays but is flagged because its shipped text
    // changed, and the tips edit gives way to the new text since it lacks {n}.
    expect([sections.welcome?.page, sections.notes?.page, sections.ready?.tips]).toEqual([
      'Hello',
      'Edited\n[[notes]]',
      'New {n}',
    ])
    expect(readSetupWords(join(dir, 'setup.1.0+a.json')).sections.ready?.tips).toBe('Edited')
    expect(readJsonFile(join(dir, 'carried.json'))).toEqual({
      from: '1.0+a',
      to: '2.0+b',
      carried: ['welcome/page'],
      flagged: [
        { text: 'notes/page', reason: 'changed', edited: 'Edited\n[[notes]]', shippedNow: 'New\n[[notes]]' },
        {
          text: 'ready/tips',
          reason: 'refused',
          edited: 'Edited',
          shippedNow: 'New {n}',
          problem: 'Keep its placeholders as they are: {n}',
        },
      ],
    })
  }))
