import { spawn } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, it } from 'vitest'
import { describePlatform } from '../src/platform/contract/describe-platform.testing.ts'

const project = join(import.meta.dirname, '..')

describePlatform('chromium', ({ entry, folder, environment }) =>
  spawn(
    process.execPath,
    [
      join(project, 'practice/start.ts'),
      '--folder',
      join(folder, 'practice'),
      '--headless',
      '--service-port',
      '0',
      '--jarn',
      `"${process.execPath}" "${entry}"`,
    ],
    { env: environment, stdio: ['ignore', 'inherit', 'inherit'] },
  ),
)

// The package has no executable until "install-electron" has fetched it.
const electron = join(project, 'node_modules/electron')
const program = existsSync(join(electron, 'path.txt'))
  ? join(electron, 'dist', readFileSync(join(electron, 'path.txt'), 'utf8'))
  : undefined

if (program && existsSync(program)) {
  describePlatform('electron', ({ entry, environment }) =>
    spawn(program, [entry], { env: environment, stdio: ['ignore', 'inherit', 'inherit'] }),
  )
} else {
  describe('the electron host', () => {
    it.skip("is not checked here: Electron's program is not installed", () => {})
  })
}
