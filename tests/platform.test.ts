/*
 * Runs the same platform checks against three hosts: the practice Chromium, a fake of Electron
 * and, where it is installed, Electron itself. Each call passes a function that starts the host
 * with the entry it is given and returns the child process.
 */
import { spawn } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, it } from 'vitest'
import { startOnFakeElectron } from '../practice/electron/start.ts'
import { describePlatform } from '../src/platform/contract/describe-platform.testing.ts'

const project = join(import.meta.dirname, '..')

// The command for Jarn is passed as one string, so both paths are quoted in case they contain
// spaces.
describePlatform('the chromium host', 'chromium', ({ entry, folder, environment }) =>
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

describePlatform(
  'the electron host on a fake of Electron',
  'electron',
  async ({ entry, folder, environment }) => {
    const { child } = await startOnFakeElectron({
      system: 'darwin',
      folder,
      application: project,
      entry,
      environment,
    })
    // Forwards the errors by hand to this process, where the other two hosts inherit the stream.
    child.stderr!.pipe(process.stderr)
    return child
  },
)

// The package has no executable until "install-electron" has fetched it.
const electron = join(project, 'node_modules/electron')
const program = existsSync(join(electron, 'path.txt'))
  ? join(electron, 'dist', readFileSync(join(electron, 'path.txt'), 'utf8'))
  : undefined

// The path file can exist without the program it names, so both are checked.
if (program && existsSync(program)) {
  describePlatform('the electron host', 'electron', ({ entry, environment }) =>
    spawn(program, [entry], { env: environment, stdio: ['ignore', 'inherit', 'inherit'] }),
  )
} else {
  describe('the electron host', () => {
    it.skip("is not checked here: Electron's program is not installed", () => {})
  })
}
