import { mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { cli as runCli } from '../../test/cli.ts'
import { useStandIns } from '../../test/standIns.ts'
import { withTempFolder } from '../filesystem/tempFolder.ts'

test.each([
  ['music', 'com.pellucrane.watcher'],
  ['pro', 'com.pellucrane.pro.watcher'],
])("%s: the watcher's agent is installed, told of and removed", (product, label) =>
  withTempFolder('pellucrane-test-', async (home) => {
    const mac = useStandIns()
    // Just Library is made here, so installing has to create LaunchAgents itself.
    mkdirSync(join(home, 'Library'))
    const cli = async (command: string) => {
      const { out, ...rest } = await runCli([command], { HOME: home, PELLUCRANE_APP: product })
      // Every command must end with status 0 and nothing on standard error, even the status asked
      // for while launchctl refuses. The output ends in a line break, hence the empty last item in
      // the lists below.
      expect(rest).toEqual({ code: 0, err: '' })
      return out.split('\n')
    }
    const path = join(home, 'Library', 'LaunchAgents', `${label}.plist`)

    // Another node is found by name now. The program told to the user must still be the one that
    // runs the command.
    const node = mac.replace('node', 'echo another one')
    expect(await cli('watch:install')).toEqual([
      `Installed LaunchAgent at ${path}`,
      'Loaded: yes',
      `Allow this program in System Settings → Privacy & Security → Full Disk Access: ${process.execPath}`,
      '',
    ])
    rmSync(node)
    // Else the agent of one product would work for the other.
    expect(readFileSync(path, 'utf8')).toContain(`<key>PELLUCRANE_APP</key>\n    <string>${product}</string>`)
    const facts = [`Label: ${label}`, `Plist: ${path}`]
    // The rest of what launchctl tells is left out, and the user's number in its first line may be
    // any.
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
