import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { connectToFirefox, type RunInFirefox } from './marionette.ts'

/** A free port, and elements for every page. */
const SETTINGS = { 'marionette.port': 0, 'accessibility.force_disabled': -1 }

const NEW_TAB = `Services.wm.getMostRecentWindow('navigator:browser').openTrustedLinkIn(args[0], 'tab')`

/** The machine's real Firefox, hidden. */
export interface Firefox {
  /** The person has "installed" it once its folder exists. */
  isInstalled(): boolean
  /** Undefined while it doesn't run. */
  pid(): number | undefined
  /** Starts it, or opens the pages in the running one. It ends with the Mac. */
  open(args: readonly string[]): Promise<void>
  /** Resolves once it has ended. */
  quit(): Promise<void>
  run: RunInFirefox
}

export function createFirefox(home: string): Firefox {
  const folder = join(home, 'Library/Application Support/Firefox')
  let child: ChildProcess | undefined
  let connection: Promise<RunInFirefox> | undefined

  /** The person's own profile, as Firefox finds it on a Mac. */
  function profile(): string {
    const list = join(folder, 'profiles.ini')
    return join(folder, /^Path=(.+)$/m.exec(existsSync(list) ? readFileSync(list, 'utf8') : '')?.[1] ?? 'own')
  }
  const portFile = () => join(profile(), 'MarionetteActivePort')

  function start(args: readonly string[]): void {
    // A program that controls Firefox over its debugging port allows no second session.
    const isControlled = args.includes('--remote-debugging-port')
    const own = ['--marionette', '--remote-allow-system-access', '--profile', profile()]
    mkdirSync(profile(), { recursive: true })
    rmSync(portFile(), { force: true })
    const started = spawn(
      'firefox-esr',
      ['--headless', '--no-remote', ...(isControlled ? [] : own), ...args],
      {
        stdio: 'ignore',
        env: {
          ...process.env,
          HOME: home,
          MOZ_MARIONETTE_PREF_STATE_ACROSS_RESTARTS: JSON.stringify(SETTINGS),
        },
      },
    )
    child = started
    connection = undefined
    const end = () => void started.kill('SIGKILL')
    process.once('exit', end)
    started.once('exit', () => {
      process.off('exit', end)
      if (child === started) child = undefined
    })
    started.once('error', ({ message }) => console.warn(`Firefox could not be started: ${message}`))
  }

  async function run<Result>(script: string, args: readonly unknown[]): Promise<Result> {
    if (!child || !existsSync(portFile())) throw new Error('app-not-responding')
    connection ??= connectToFirefox(Number(readFileSync(portFile(), 'utf8')))
    return (await connection)<Result>(script, args)
  }

  return {
    isInstalled: () => existsSync(join(home, 'Applications/Firefox.app')),
    pid: () => child?.pid,
    async open(args) {
      if (!child) start(args)
      else for (const address of args) await run(NEW_TAB, [address])
    },
    async quit() {
      if (!child) return
      const ended = once(child, 'exit')
      child.kill('SIGKILL')
      await ended
    },
    run,
  }
}
