import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll } from 'vitest'

// The home folder is fixed when its constants are first used, so each test file gets one of its own before it loads anything.
const home = mkdtempSync(join(tmpdir(), 'pellucrane-test-home-'))
process.env.PELLUCRANE_HOME = home
process.env.PELLUCRANE_PRODUCTION = '0'
delete process.env.PELLUCRANE_APP

afterAll(() => rmSync(home, { recursive: true, force: true }))
