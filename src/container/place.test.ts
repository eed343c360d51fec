/*
 * Checks where the shared folder and a recording's audio are looked for, using real files. The
 * first two tests follow the choice of a container from settings, environment and macOS; the
 * others check which copy of the audio wins and that ids unfit for a path find nothing. What macOS
 * told lives in a module variable, so it's reset after each test, like the environment.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { WORKBENCH_AUDIO_DIR } from '../filesystem/paths.ts'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import {
  containerAudioRelativePath,
  defaultContainerPath,
  resolveAudioPreferLocal,
  resolveContainer,
  setResolvedICloudContainer,
} from './place.ts'

afterEach(() => {
  vi.unstubAllEnvs()
  setResolvedICloudContainer(null)
})

function put(path: string, content = 'sound') {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
}

test("the user's folder comes first, then the environment's, then what macOS told", () =>
  withTempFolder('pellucrane-test-', (folder) => {
    expect(defaultContainerPath()).toBe(
      join(homedir(), 'Library/Mobile Documents/iCloud~com~pellucrane/Documents'),
    )
    setResolvedICloudContainer(folder)
    // The told folder exists, but its `Documents`, the part that is shared, doesn't yet.
    expect(resolveContainer(null)).toEqual({ available: false, root: null, reason: 'missing' })
    mkdirSync(join(folder, 'Documents'))
    // Spaces trim down to nothing, so the choice falls through to the told folder.
    vi.stubEnv('PELLUCRANE_SYNC_CONTAINER_DEFAULT', '  ')
    expect(resolveContainer('')).toEqual({ available: true, root: join(folder, 'Documents') })
    vi.stubEnv('PELLUCRANE_SYNC_CONTAINER_DEFAULT', folder)
    expect(resolveContainer(null)).toEqual({ available: true, root: folder })
    expect(resolveContainer(` ${join(folder, 'Documents')} `).root).toBe(join(folder, 'Documents'))
  }))

test('Pro shares no folder until one is named, not even the one that macOS told', () =>
  withTempFolder('pellucrane-test-', async (folder) => {
    // The fresh import has an `iCloudContainer` of its own, so the folder must be told through
    // `pro`.
    vi.resetModules()
    vi.stubEnv('PELLUCRANE_APP', 'pro')
    const pro = await import('./place.ts')
    const root = join(folder, 'Documents')
    mkdirSync(root)
    pro.setResolvedICloudContainer(folder)
    expect(pro.defaultContainerPath()).toBe('')
    expect(pro.sharedContainerRoot({})).toBeNull()
    expect(pro.sharedContainerRoot({ syncContainerPath: root })).toBe(root)
    vi.stubEnv('PELLUCRANE_SYNC_CONTAINER_DEFAULT', folder)
    expect(pro.sharedContainerRoot({})).toBe(folder)
  }))

test("audio is looked for in the Mac's own copies first, and never in a file without bytes", () =>
  withTempFolder('pellucrane-test-', (root) => {
    // A finder reads each folder once, so a kept one would miss the files put later.
    const find = () => resolveAudioPreferLocal(root, 'phone-1', 'phone:a')
    expect(find()).toBeNull()
    put(join(root, 'audio/phone-1/phone-a.m4a'), '')
    put(join(root, 'audio/.DS_Store'))
    expect(find()).toBeNull()
    // From the least wanted place to the most wanted one.
    const places = [
      join(root, 'audio/mac:2/phone-a.m4a'),
      join(root, 'audio/phone-1/phone-a.m4a'),
      join(WORKBENCH_AUDIO_DIR, 'mac:2/phone-a.m4a'),
      join(WORKBENCH_AUDIO_DIR, 'phone-1/phone-a.m4a'),
    ]
    // Earlier files stay, so each find shows that the new place beats those before it. In the
    // first round the owner's file is still empty, and the copy under `mac:2` is taken instead.
    for (const place of places) {
      put(place)
      expect(find()).toBe(place)
    }
    // Without an owner, the first listed device that holds the file wins, so no exact path is
    // expected.
    expect(resolveAudioPreferLocal(root, null, 'phone:a')).not.toBeNull()
  }))

test('an id from another device reaches no file outside the audio folders', () =>
  withTempFolder('pellucrane-test-', (root) => {
    // These files exist so that an id let through could find one.
    put(join(root, 'private.m4a'))
    put(join(root, 'audio/phone-1/phone-a.m4a'))
    const ids: [string, string][] = [
      ['..', 'private'],
      ['phone-1', '../../private'],
      ['phone-1/../..', 'private'],
      ['phone-1', '..\\private'],
      ['', 'phone:a'],
      ['.', 'phone:a'],
      ['phone-1\0', 'phone:a'],
    ]
    for (const [owner, id] of ids) {
      expect(resolveAudioPreferLocal(root, owner, id), `${owner} ${id}`).toBeNull()
      expect(containerAudioRelativePath(owner, id)).toBeNull()
    }
    expect(containerAudioRelativePath('mac:2', 'phone:a')).toBe('audio/mac:2/phone-a.m4a')
  }))
