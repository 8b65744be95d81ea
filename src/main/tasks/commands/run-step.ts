/*
 * Starts a command in the task's folder, follows its output and settles its step on the task
 * record. The step is recorded before the start, so even a command that can't start leaves a
 * failed one. Cancel, silence and too much output all go through `terminate`, and a started run is
 * settled only once the child's 'close' event has come. `end` then writes the final state and
 * throws on a failure; otherwise the caller gets the whole stdout, unredacted, while the step
 * holds redacted text.
 */
import type { ChildProcess } from 'node:child_process'
import { basename, isAbsolute } from 'node:path'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { BackgroundTask, BackgroundTaskStep } from '../../../shared/tasks/task.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { unrefTimer } from '../../../shared/util/unref-timer.ts'
import { installHint, MissingToolError } from '../../desktop/toolchain/install-hint.ts'
import { errorCode } from '../../storage/disk-full.ts'
import { JARN_STOPPED } from '../contract/pause.ts'
import { createSilence } from '../processes/silence.ts'
import type { Redact } from '../redact.ts'
import { stepEnvironment, type Variables } from './step-environment.ts'

const TIMEOUT_MS = 45_000
const CAPTURE_CHARS = 2_000_000
const DISPLAY_CHARS = 4000
const REFRESH_MS = 150
const LOOK_MS = 1000
const KILL_AFTER_MS = 750
const TAIL_CHARS = 1200
/** They are many and quick, so their steps are stored in batches. */
const QUICK = /^(?:git|rg)$/

export interface StepRunnerDeps {
  os: Pick<OperatingSystem, 'name' | 'spawn'>
  env: Variables
  childPath(path?: string): string
  /** Throws a `MissingToolError`. */
  resolveExecutable(command: string, path?: string): string
  /** What to start for the command. Windows runs launcher scripts through their program. Throws why it can't start. */
  resolveSpawn(
    command: string,
    args: readonly string[],
    env: Variables,
  ): { file: string; args: readonly string[]; env?: Variables }
  /** Ends a process and its children on Windows. */
  killTree(child: ChildProcess): void
}

interface StepSetting extends StepRunnerDeps {
  task: BackgroundTask
  signal: AbortSignal
  redact: Redact
  changed(task: BackgroundTask, durable?: boolean): void
}

/**
 * Quotes only for the record; the child gets the arguments without these quotes.
 */
const shown = (arg: string): string => (/\s/.test(arg) ? JSON.stringify(arg) : arg)

/** Returns the function that runs one command as a step of the task, in the task's project. */
export function createStepRunner(setting: StepSetting) {
  const { os, task, signal, redact, changed } = setting

  /** Ends the command and what it started. When the application ends, no second signal would be sent. */
  function terminate(child: ChildProcess): void {
    const { pid } = child
    // A child without a pid can't be signaled, so this waits for 'spawn'. After a failed start
    // that event doesn't come, and there is nothing to end.
    if (!pid) {
      child.once('spawn', () => terminate(child))
      return
    }
    if (os.name === 'win32') {
      setting.killTree(child)
      return
    }
    const send = (name: NodeJS.Signals) => {
      try {
        // A negative pid addresses the whole process group, which exists because the child was
        // started `detached`. Signaling the child alone could leave its own children running.
        process.kill(-pid, name)
      } catch {
        // The group has ended.
      }
    }
    if (signal.reason === JARN_STOPPED) {
      send('SIGKILL')
      return
    }
    send('SIGTERM')
    unrefTimer(setTimeout(send, KILL_AFTER_MS, 'SIGKILL'))
  }

  /** A command ends when it has printed nothing for the time. */
  return async function runStep(
    label: string,
    command: string,
    args: readonly string[],
    timeoutMs = TIMEOUT_MS,
  ): Promise<string> {
    if (signal.aborted) throw new Error('Canceled')
    const step: BackgroundTaskStep = {
      label: redact(label),
      command: redact([command, ...args.map(shown)].join(' ')),
      status: 'running',
      output: '',
      exitCode: null,
    }
    const isDurable = !QUICK.test(basename(command))
    task.steps.push(step)
    task.summary = step.label
    changed(task, isDurable)

    function end(failure: string | undefined, output: string, exitCode: number | null): void {
      // A cancel wins over the failure that the kill itself causes.
      step.status = signal.aborted ? 'canceled' : failure ? 'failed' : 'completed'
      step.output = redact(output || (failure ?? '')).slice(-DISPLAY_CHARS)
      step.exitCode = exitCode
      changed(task, isDurable)
      if (failure) throw new Error(failure)
    }

    const env = stepEnvironment(command, setting.env, os.name, setting.childPath)
    let child: ChildProcess
    try {
      if (os.name !== 'win32' && !isAbsolute(command)) setting.resolveExecutable(command, env.PATH)
      const spawn = setting.resolveSpawn(command, args, env)
      child = os.spawn(spawn.file, spawn.args, {
        cwd: task.projectPath,
        env: { ...env, ...spawn.env },
        shell: false,
        detached: os.name !== 'win32',
        windowsHide: true,
        stdio: ['ignore', 'pipe', 'pipe'],
      })
    } catch (error) {
      end(messageOf(error), '', null)
      throw error
    }

    let captured = ''
    let display = ''
    let printed = 0
    let stopped: 'time' | 'output' | undefined
    let startError: unknown
    let refresh: NodeJS.Timeout | undefined
    const show = (text: string) => {
      printed += text.length
      display = (display + text).slice(-2 * DISPLAY_CHARS)
      // Output that arrives within 150 ms shares one refresh. Up to 8000 characters are redacted
      // before the cut to 4000, so the cut doesn't split a text before `redact` sees it.
      refresh ??= setTimeout(() => {
        refresh = undefined
        step.output = redact(display).slice(-DISPLAY_CHARS)
        changed(task, false)
      }, REFRESH_MS)
      unrefTimer(refresh)
    }
    child.stdout?.setEncoding('utf8').on('data', (text: string) => {
      // Only stdout is returned to the caller; stderr joins it in `display` for the step and the
      // error texts.
      captured += text
      show(text)
      if (captured.length <= CAPTURE_CHARS || stopped) return
      captured = captured.slice(0, CAPTURE_CHARS)
      stopped = 'output'
      terminate(child)
    })
    child.stderr?.setEncoding('utf8').on('data', show)
    // Node throws an 'error' event that has no listener. Here it is only kept, and 'close' still
    // follows a failed start.
    child.on('error', (error) => {
      startError = error
    })
    const silence = createSilence()
    // With the default of 45,000 ms it looks once a second, so a silent command may run about a
    // second longer; a limit of 100 ms is checked every 100 ms.
    const timer = setInterval(
      () => {
        if (stopped || silence(printed) < timeoutMs) return
        stopped = 'time'
        terminate(child)
      },
      Math.min(timeoutMs, LOOK_MS),
    )
    unrefTimer(timer)
    const cancel = () => terminate(child)
    signal.addEventListener('abort', cancel, { once: true })
    // 'close' waits for the output pipes to end too, so no late text is lost. A background child
    // that holds a pipe open delays it, so ending only the shell might not be enough.
    const { code, by } = await new Promise<{ code: number | null; by: NodeJS.Signals | null }>((resolve) =>
      child.on('close', (exitCode, exitSignal) => resolve({ code: exitCode, by: exitSignal })),
    )
    clearInterval(timer)
    clearTimeout(refresh)
    signal.removeEventListener('abort', cancel)

    const tail = () => redact(display).slice(-TAIL_CHARS)
    // The order matters: a killed command also ends with a signal, so the reason for the kill is
    // asked first.
    const failure = (): string | undefined => {
      if (signal.aborted) return 'Canceled'
      if (stopped === 'time') return `${label} timed out after ${Math.floor(timeoutMs / 1000)} seconds.`
      if (stopped === 'output') return `${label} exceeded the output limit.`
      if (errorCode(startError) === 'ENOENT') {
        const name = basename(command)
        return new MissingToolError(name, installHint(name)).message
      }
      if (startError) return `${command} could not start: ${messageOf(startError)}`
      if (code === 0) return undefined
      return by ? `${label} failed (signal ${by}): ${tail()}` : `${label} failed (exit ${code}): ${tail()}`
    }
    // After a failed start Node's code is no exit code of the command, so null is recorded.
    end(failure(), display, startError ? null : code)
    return captured
  }
}
