/*
 * Starts an external program and gathers what it prints and how it ended into one result. Each
 * call first primes the login path, then builds the environment, resolves the file and spawns it
 * with both output streams piped. The timer, the abort signal and the output limit all lead to the
 * same kill function, and the result then comes through the child's close event, as it does for a
 * normal end.
 */
import type { ChildProcess } from 'node:child_process'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { unrefTimer } from '../../../../shared/util/unref-timer.ts'
import { resolveCommandSpawn } from '../../../desktop/toolchain/spawn/resolve-spawn.ts'
import type { Toolchain } from '../../../desktop/toolchain/toolchain.ts'

/**
 * Counted for stdout and stderr apart, so one run can keep up to twice this much.
 */
const OUTPUT_MAX_BYTES = 4 * 1024 * 1024

interface CommandRun {
  ok: boolean
  /**
   * All of stdout and then all of stderr, not in the order in which they were printed.
   */
  out: string
  /** Absent when the program did not start, or was stopped. */
  code?: number
}

/**
 * Runs a program without a shell, with everything that it starts, until it ends, its time is up or the signal ends it.
 * Never rejects.
 */
export type RunCommand = (
  program: string,
  args: readonly string[],
  options: {
    cwd?: string
    timeoutMs: number
    signal?: AbortSignal
    environment?: Record<string, string>
    onOutput?(): void
  },
) => Promise<CommandRun>

interface RunnerDeps {
  os: Pick<OperatingSystem, 'name' | 'spawn'>
  toolchain: Pick<Toolchain, 'primeLoginPath' | 'backgroundEnvironment' | 'resolveExecutable'>
}

export function createRunCommand({ os, toolchain }: RunnerDeps): RunCommand {
  const isWindows = os.name === 'win32'

  /** A build tool ends only when the programs that it has started end too. */
  function end(child: ChildProcess): void {
    // Without a pid the child has not started, so the kill waits for the spawn event. If the start
    // fails, that event does not come and there is nothing to kill.
    const { pid } = child
    if (!pid) {
      child.once('spawn', () => end(child))
      return
    }
    try {
      // Here /t takes the child processes along. Elsewhere the negative pid means the process
      // group, which exists because the child is spawned detached.
      if (isWindows) os.spawn('taskkill', ['/pid', String(pid), '/t', '/f'], { stdio: 'ignore' })
      else process.kill(-pid, 'SIGKILL')
    } catch {
      // It has ended meanwhile.
    }
  }

  return async (program, args, { cwd, timeoutMs, signal, environment: given, onOutput }) => {
    await toolchain.primeLoginPath()
    // Checked after the wait, because a signal that has already aborted would not call the
    // listener added below.
    if (signal?.aborted) return { ok: false, out: '' }
    // The caller's values come last, so they can override CI and FORCE_COLOR.
    const environment = { ...toolchain.backgroundEnvironment(), CI: '1', FORCE_COLOR: '0', ...given }
    return new Promise((resolve) => {
      const missing = { ok: false, out: `${program}: command not found (ENOENT)` }
      try {
        const file = isWindows ? program : toolchain.resolveExecutable(program)
        const target = resolveCommandSpawn(file, args, os.name, environment)
        const child = os.spawn(target.file, target.args, {
          cwd,
          env: environment,
          stdio: ['ignore', 'pipe', 'pipe'],
          detached: !isWindows,
        })
        const outputs = [child.stdout, child.stderr].map((stream) => {
          const output = { text: '', bytes: 0 }
          stream?.setEncoding('utf8').on('data', (text: string) => {
            onOutput?.()
            output.bytes += Buffer.byteLength(text)
            // The chunk that crosses the limit is dropped, and so are later ones; the text before
            // it is kept.
            if (output.bytes > OUTPUT_MAX_BYTES) end(child)
            else output.text += text
          })
          return output
        })
        const timer = setTimeout(end, timeoutMs, child)
        unrefTimer(timer)
        const stop = () => end(child)
        signal?.addEventListener('abort', stop)
        // The code is null when a signal ended the child; ok is then false and code is left out.
        const settle = (code: number | null) => {
          clearTimeout(timer)
          signal?.removeEventListener('abort', stop)
          const out = outputs.map(({ text }) => text).join('')
          resolve({ ok: code === 0, out, ...(code !== null && { code }) })
        }
        child.on('error', () => resolve(missing))
        // Unlike exit, close waits until the streams have ended, so no output is lost. After an
        // error it changes nothing, since a promise settles once.
        child.on('close', settle)
      } catch {
        resolve(missing)
      }
    })
  }
}
