import { type ChildProcess, spawn } from 'node:child_process'
import { relaunchArguments } from '../../src/platform/relaunch-arguments.ts'

/** How long a Jarn that was asked to end may take. */
const END_TIMEOUT_MS = 2000

export interface JarnLauncher {
  /** Starts another Jarn, whether one runs or not. Returns its process id. */
  launch(args?: string[]): number
  /** Relaunches it after its process has exited, with the same arguments except a link. */
  relaunchAfter(pid: number): void
  runs(): boolean
  /** Asks every Jarn to end. */
  quit(): void
  /** Asks every Jarn to end, and ends those that don't. */
  end(): Promise<void>
  /** Ends all of them at once. */
  kill(): void
}

export interface JarnOptions {
  /** A line for the shell, to which a launch adds its arguments. */
  command: string | undefined
  environment: NodeJS.ProcessEnv
}

export function createJarnLauncher({ command, environment }: JarnOptions): JarnLauncher {
  const running = new Map<number, { process: ChildProcess; relaunch: boolean }>()
  let ending = false

  function launch(args: string[] = []): number {
    if (!command) throw new Error('This practice Mac was started without a command for Jarn (--jarn).')
    // "exec" replaces the shell, so that Jarn has the child's process id.
    const child = spawn('/bin/sh', ['-c', `exec ${command} "$@"`, 'jarn', ...args], {
      stdio: ['ignore', 'inherit', 'inherit'],
      env: environment,
      detached: true,
    })
    const { pid } = child
    if (pid === undefined) throw new Error('Jarn could not be started.')
    const entry = { process: child, relaunch: false }
    running.set(pid, entry)
    child.once('exit', () => {
      running.delete(pid)
      if (entry.relaunch) launch(relaunchArguments(args))
      else if (running.size === 0 && !ending)
        console.log('Jarn has ended, and the practice Mac runs on: "npm start" opens Jarn again.')
    })
    return pid
  }

  function signal(name: NodeJS.Signals) {
    for (const pid of running.keys()) {
      try {
        process.kill(-pid, name)
      } catch {
        // It has ended already.
      }
    }
  }

  return {
    launch,
    relaunchAfter(pid) {
      const entry = running.get(pid)
      if (!entry) throw new Error('Only a Jarn that this Mac has started can be started again.')
      entry.relaunch = true
    },
    runs: () => running.size > 0,
    quit: () => signal('SIGTERM'),
    async end() {
      ending = true
      const ended = [...running.values()].map((entry) => {
        entry.relaunch = false
        return new Promise((resolve) => entry.process.once('exit', resolve))
      })
      signal('SIGTERM')
      const late = setTimeout(() => signal('SIGKILL'), END_TIMEOUT_MS)
      await Promise.all(ended)
      clearTimeout(late)
    },
    kill: () => signal('SIGKILL'),
  }
}
