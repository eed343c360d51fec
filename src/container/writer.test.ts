/*
 * Checks on a real temporary folder that ContainerWriter writes only where its device may and
 * never recreates a root that has vanished, and that ContainerPaths builds sortable names and
 * refuses ids that would leave their folder.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { ContainerPaths, formatSeq16 } from './paths.ts'
import { ContainerWriter, OwnershipError } from './writer.ts'

const MAC = 'mac:1'

test('a device writes its own places and no others', () =>
  withTempFolder('pellucrane-test-', (root) => {
    const writer = new ContainerWriter(root, MAC)
    const own = [
      'manifest.json',
      'devices/mac:1/ops/1.ndjson',
      'requests/mac:1/a.json',
      '\\audio\\mac:1\\a.m4a',
    ]
    // Each file holds its own path as given, so reading the last one back shows that the
    // backslashes became folders.
    for (const path of own) writer.writeFile(path, path)
    expect(readFileSync(join(root, 'audio/mac:1/a.m4a'), 'utf8')).toBe(own[3])

    // `mac:10` begins like `mac:1` and is told apart only by the slash after the id. The two paths
    // with `..` start in the device's own folder and are refused for that segment, the second once
    // its backslashes are turned.
    const foreign = [
      'devices/phone-1/info.json',
      'devices/mac:10/info.json',
      'devices/mac:1/../phone-1/info.json',
      'devices/mac:1\\..\\..\\..\\a',
      'audio/a.m4a',
      'notes.txt',
      'a/manifest.json',
    ]
    for (const path of foreign) expect(() => writer.writeFile(path, ''), path).toThrow(OwnershipError)
    // A refused path leaves no folder behind, since ownership is checked before anything is
    // written.
    expect(readdirSync(root).sort()).toEqual(['audio', 'devices', 'manifest.json', 'requests'])
    expect(readdirSync(join(root, 'devices'))).toEqual([MAC])
  }))

test('a folder that was moved away during a pass is not made anew', () =>
  withTempFolder('pellucrane-test-', (folder) => {
    const root = join(folder, 'Shared')
    mkdirSync(root)
    const writer = new ContainerWriter(root, MAC)
    // Moved after the writer was made, because the root is looked for at each write.
    renameSync(root, join(folder, 'Elsewhere'))
    expect(() => writer.writeFile('devices/mac:1/info.json', '{}')).toThrow('is gone')
    expect(existsSync(root)).toBe(false)
  }))

test('chunks sort as their numbers do, and every name stays one plain name', () => {
  const paths = new ContainerPaths('/shared')
  expect(paths.deviceOpChunk(MAC, 501)).toBe('/shared/devices/mac:1/ops/0000000000000501.ndjson')
  expect(paths.relativeFromRoot(paths.audioMeta(MAC, 'phone:a'))).toBe('audio/mac:1/phone-a.meta.json')
  for (const seq of [-1, 1.5, Number.NaN])
    expect(() => formatSeq16(seq)).toThrow(`Invalid seq for seq16: ${seq}`)
  for (const id of ['', '.', '..', '../x', 'a\\b', 'a\0']) {
    expect(() => paths.deviceInfo(id), id).toThrow()
    expect(() => paths.audioFile(MAC, id), id).toThrow()
    expect(() => paths.requestFile(MAC, id), id).toThrow()
  }
})
