import { execFile, spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'

/** The person has "installed" it once this folder exists. */
export const hasFirefox = (home: string): boolean => existsSync(join(home, 'Applications/Firefox.app'))

/** Starts the machine's real Firefox, hidden. It ends with the Mac. */
export function startFirefox(home: string, args: readonly string[]): void {
  const child = spawn('firefox-esr', ['--headless', '--no-remote', ...args], {
    stdio: 'ignore',
    env: { ...process.env, HOME: home },
  })
  const end = () => void child.kill('SIGKILL')
  process.once('exit', end)
  child.once('exit', () => process.off('exit', end))
  child.once('error', ({ message }) => console.warn(`Firefox could not be started: ${message}`))
}

/** Quits it while it still starts, too. */
export async function quitFirefox(home: string): Promise<void> {
  // Fails when none runs.
  await promisify(execFile)('pkill', ['-KILL', '-f', '--', `--profile ${home}/`]).catch(() => {})
}
