import { mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'
import { useStandIns } from '../../test/standIns.ts'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { runChild } from '../runtime/runChild.ts'

const main = fileURLToPath(new URL('../../dist/src/cli/main.js', import.meta.url))

test.each([
  ['music', 'com.pellucrane.watcher'],
  ['pro', 'com.pellucrane.pro.watcher'],
])("%s: the watcher's agent is installed, told of and removed", (product, label) =>
  withTempFolder('pellucrane-test-', async (home) => {
    const mac = useStandIns()
    mkdirSync(join(home, 'Library'))
    const cli = async (command: string) => {
      const env = { ...process.env, HOME: home, PELLUCRANE_APP: product }
      const { code, stdout, stderr } = await runChild(process.execPath, [main, command], { env })
      expect(stderr).toBe('')
      expect(code).toBe(0)
      return stdout.toString().split('\n')
    }
    const path = join(home, 'Library', 'LaunchAgents', `${label}.plist`)

    expect(await cli('watch:install')).toEqual([`Installed LaunchAgent at ${path}`, 'Loaded: yes', ''])
    // Else the agent of one product would work for the other.
    expect(readFileSync(path, 'utf8')).toContain(`<key>PELLUCRANE_APP</key>\n    <string>${product}</string>`)
    const facts = [`Label: ${label}`, `Plist: ${path}`]
    expect((await cli('watch:status')).slice(0, 6)).toEqual([
      ...facts,
      'Installed: yes',
      'Loaded: yes',
      '---',
      expect.stringMatching(`^gui/\\d+/${label} = {$`),
    ])
    expect(await cli('watch:uninstall')).toEqual(['LaunchAgent removed.', ''])
    mac.refuse('launchctl', 'Bad request.\n')
    expect(await cli('watch:status')).toEqual([
      ...facts,
      'Installed: no',
      'Loaded: no',
      '---',
      'Bad request.',
      '',
    ])
  }),
)
