/*
 * Keeps the processes of one task: it checks a command against the policy, starts it in a terminal
 * or on pipes, and records it in the ledger and in a map of rows. Output flows into the row's
 * ProcessOutput and reaches the listener as a delayed notice, while a change of status is reported
 * at once. A row is marked as stopped either by the exit of its process or by a stop, whichever
 * comes first, and this wakes those that wait for it. Rows stay in the map afterwards, so that
 * output can still be read and the ledger can end what a process left behind. After close or
 * closeNow the set starts nothing more.
 */
import { randomUUID } from 'node:crypto'
import { basename, join } from 'node:path'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { redactSecretShapes } from '../../../shared/redaction/scrub/shapes.ts'
import type { TaskResource } from '../../../shared/tasks/task.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { unrefTimer } from '../../../shared/util/unref-timer.ts'
import { resolveCommandSpawn } from '../../desktop/toolchain/spawn/resolve-spawn.ts'
import type { Toolchain } from '../../desktop/toolchain/toolchain.ts'
import { blockedCommandError, CommandPolicyHold, commandKey } from '../../safety/commands/approval.ts'
import type { PolicyContext } from '../../safety/commands/context.ts'
import type { CommandPolicy } from '../../safety/commands/policy.ts'
import { sshFailureHint } from '../../safety/commands/remote/connection.ts'
import { openedRemote } from '../../safety/commands/remote/ssh.ts'
import { programName, quoteArg } from '../../safety/commands/shell/word.ts'
import { typedLine } from '../../safety/commands/typed-line.ts'
import type { ProcessOptions, TaskProcesses } from '../contract/task-processes.ts'
import type { TaskProcessEntry } from './ledger/ledger-file.ts'
import type { ProcessLedger } from './ledger/process-ledger.ts'
import { createProcessOutput, type ProcessOutput } from './process-output.ts'
import { runningPrograms } from './running-programs.ts'
import { endOrSilence } from './silence.ts'
import { startInTerminal } from './start/in-terminal.ts'
import { startOnPipes } from './start/on-pipes.ts'
import type { StartedProcess, StartSetting } from './start/started-process.ts'

const LABEL_CHARS = 80
const INPUT_CHARS = 16_000
/** For input that no policy checks, such as what the user pastes into an agent's terminal. */
const PASTE_CHARS = 4_000_000
const LINES_CHARS = 50_000
const WAIT_MAX_MS = 120_000
/** A listener compares and stores the whole task. */
const OUTPUT_NOTICE_MS = 100
const ENDED = 'This task has ended, so it starts no more processes.'
const NOT_OWNED = 'This process does not belong to this task.'

interface TaskProcessesDeps {
  os: Pick<OperatingSystem, 'name' | 'run' | 'spawn'>
  toolchain: Pick<Toolchain, 'primeLoginPath' | 'backgroundEnvironment' | 'resolveExecutable'>
  policy: Pick<CommandPolicy, 'classifyCommand'>
  ledger: Pick<ProcessLedger, 'record' | 'exited' | 'stop' | 'stopNow'>
  /** The machine to which ssh connects with these arguments. */
  sshDestination(args: readonly string[]): string | undefined
}

interface ProcessesSetting {
  folder: string
  /** Without it, only the start and the end of an output are kept. */
  logsFolder?: string
  /** Without it, every command may run. */
  policy?: PolicyContext
  owner: { taskId: string; crewId?: string }
  onChange(): void
}

/** With what the view of a terminal needs. */
export interface BackgroundProcesses extends TaskProcesses {
  start(
    command: string,
    args: readonly string[],
    options?: ProcessOptions & { env?: Record<string, string | undefined> },
  ): Promise<TaskResource>
  input(id: string, text: string): void
  /** What a process printed since the call that returned `offset`. */
  readOutput(id: string, offset?: number): { output: string; offset: number; truncated: boolean }
  resize(id: string, cols: number, rows: number): void
}

/**
 * status turns to stopped as soon as a stop is requested, while process and exitCode change only
 * when the exit is reported. Between the two, a stopped row still has its process.
 */
interface Row {
  id: string
  title: string
  status: TaskResource['status']
  /**
   * Undefined until the exit is reported, then null if a signal ended the process.
   */
  exitCode?: number | null
  output: ProcessOutput
  /** Missing once it has ended, so that a row keeps no more than its output. */
  process?: StartedProcess
  /**
   * Kept after the exit, because stopping by this entry also reaches what the process left
   * running.
   */
  recorded: TaskProcessEntry
  /** What was typed since the last Return, and the lines before it. */
  typed: string
  lines: string
  remote?: string
  typedRemote?: string
  /**
   * finish() leaves a retained process running, but waits for an ordered one to end or fall
   * silent.
   */
  retained: boolean
  ordered: boolean
  /** Resolves when the process has ended or was stopped. */
  ended: PromiseWithResolvers<void>
}

/**
 * Both ends are included. Fractions and NaN fail the integer test.
 */
const isWithin = (value: number, least: number, most: number) =>
  Number.isInteger(value) && value >= least && value <= most

/** Returns the function that makes the set of one task's processes. */
export function createProcessSets({ os, toolchain, policy, ledger, sshDestination }: TaskProcessesDeps) {
  return function createTaskProcesses(setting: ProcessesSetting): BackgroundProcesses {
    const { folder, logsFolder, owner, onChange } = setting
    const rows = new Map<string, Row>()
    // Never set back to false. A start checks it twice, before its first await and after its last.
    let isClosed = false
    let notice: NodeJS.Timeout | undefined

    // Dropping the pending timer keeps the listener from being told a second time about output
    // that this call already covers.
    function changed(): void {
      clearTimeout(notice)
      notice = undefined
      onChange()
    }

    function outputChanged(): void {
      // Only the first output starts the timer and later output joins it, so a program that prints
      // without pause still causes a notice about every 100 ms.
      notice ??= setTimeout(changed, OUTPUT_NOTICE_MS)
      unrefTimer(notice)
    }

    function rowOf(id: string): Row {
      const row = rows.get(id)
      if (!row) throw new Error(NOT_OWNED)
      return row
    }

    const resourceOf = ({ id, title, status, exitCode, output }: Row): TaskResource => ({
      id,
      kind: 'process',
      title,
      status,
      output: output.tail,
      ...(exitCode !== undefined && { exitCode }),
    })

    function requireAllowed(command: string, args: readonly string[]): void {
      if (!setting.policy) return
      const decision = policy.classifyCommand(command, args, setting.policy)
      if (decision.blocked) throw blockedCommandError(decision)
      // Unlike a blocked command, a held one can be started again with approved set, which skips
      // this check.
      if (decision.verdict !== 'allow') throw new CommandPolicyHold(decision, commandKey(command, args))
    }

    async function startProcess(command: string, isTerminal: boolean, start: StartSetting) {
      // Relative paths are looked up from the working folder.
      if (os.name !== 'win32' && basename(command) === command)
        toolchain.resolveExecutable(command, start.env.PATH)
      if (!isTerminal) return startOnPipes(os, start)
      // A program that falls back to pipes has no resize, so a later resize() is refused although
      // a terminal was requested.
      return startInTerminal(start).catch((error) => {
        console.warn('[jarn-background] a terminal could not start, so the program gets pipes:', error)
        return startOnPipes(os, start)
      })
    }

    /** Marks the rows as stopped. Returns how many ran. */
    function markStopped(stopped: Iterable<Row>): number {
      // Rows that have already stopped are left out, so a second stop neither counts them nor
      // notifies the listener again.
      const running = [...stopped].filter(({ status }) => status === 'running')
      for (const row of running) {
        row.status = 'stopped'
        row.ended.resolve()
      }
      if (running.length > 0) changed()
      return running.length
    }

    /** Also ends what a process left running when it exited. */
    async function stopRows(stopped: readonly Row[]): Promise<number> {
      const count = markStopped(stopped)
      await ledger.stop(stopped.map(({ recorded }) => recorded))
      return count
    }

    return {
      async start(
        command,
        args,
        { pty = false, retain = false, approved = false, ordered = false, hasInput = true, env } = {},
      ) {
        // Without this check, a call after close() would still launch the program before the later
        // check ends it.
        if (isClosed) throw new Error(ENDED)
        if (!approved) requireAllowed(command, args)
        await toolchain.primeLoginPath()
        // A given environment replaces the default one completely; the two are not merged.
        const given = env ?? toolchain.backgroundEnvironment()
        const target = resolveCommandSpawn(command, args, os.name, given)
        const id = randomUUID()
        const title = [command, ...args.map(quoteArg)].join(' ')
        const output = createProcessOutput(logsFolder && join(logsFolder, `${id}.log`))
        const remote = programName(command) === 'ssh' ? sshDestination(args) : undefined
        // A short program can exit before its row exists. The promise holds the code until the
        // handler below is attached.
        const exit = Promise.withResolvers<number | null>()
        const started = await startProcess(command, pty, {
          target,
          cwd: folder,
          env: given,
          hasInput,
          onOutput(text) {
            output.append(text)
            outputChanged()
          },
          onExit: exit.resolve,
        })
        // The ledger gets a redacted label, while the row keeps the full title.
        const recorded = ledger.record({
          pid: started.pid,
          cwd: folder,
          label: oneLine(redactSecretShapes(title), LABEL_CHARS),
          retained: retain,
          ...owner,
        })
        const row: Row = {
          id,
          title,
          status: 'running',
          output,
          process: started,
          recorded,
          typed: '',
          lines: '',
          remote,
          retained: retain,
          ordered,
          ended: Promise.withResolvers(),
        }
        rows.set(id, row)
        // One that hangs no longer keeps the task open.
        if (ordered)
          void endOrSilence(row.ended.promise, () => output.printed).then(() => {
            // Only the claim on the task ends here; the process itself is not stopped.
            row.ordered = false
          })
        void exit.promise.then((exitCode) => {
          // Neither 0 nor null leads to a hint, so a session that ended well or by a signal gets
          // none.
          const hint = exitCode && remote ? sshFailureHint(output.tail, remote, os.name) : ''
          if (hint) output.append(`\n${hint}\n`)
          // Has to come after the hint, because the capture file takes nothing more once it is
          // completed.
          output.end()
          row.exitCode = exitCode
          row.status = 'stopped'
          row.process = undefined
          ledger.exited(recorded)
          row.ended.resolve()
          changed()
        })
        // The set may have closed during the awaits above, when this row was not in the map yet
        // and close() could not stop it.
        if (isClosed) {
          await stopRows([row])
          throw new Error(ENDED)
        }
        changed()
        return resourceOf(row)
      },

      async read(id, waitMs = 0) {
        const row = rowOf(id)
        if (waitMs > 0 && row.status === 'running') {
          const late = Promise.withResolvers<void>()
          const timer = setTimeout(late.resolve, Math.min(waitMs, WAIT_MAX_MS))
          unrefTimer(timer)
          // Running out of time is no error: the caller then gets the output so far, with the
          // status still running.
          await Promise.race([row.ended.promise, late.promise])
          clearTimeout(timer)
        }
        return resourceOf(row)
      },

      readOutput: (id, offset = 0) => rowOf(id).output.since(offset),
      bounded: (id, limit) => rowOf(id).output.bounded(limit),
      printed: (id) => rowOf(id).output.printed,

      resize(id, cols, lines) {
        const row = rows.get(id)
        // An unknown id gets the same message as a stopped process or one on pipes.
        if (row?.status !== 'running' || !row.process?.resize)
          throw new Error('Choose a running interactive terminal owned by this task.')
        if (!isWithin(cols, 2, 500) || !isWithin(lines, 1, 300))
          throw new Error('Invalid terminal dimensions.')
        row.process.resize(cols, lines)
      },

      input(id, text) {
        const row = rows.get(id)
        if (row?.status !== 'running' || !row.process)
          throw new Error('Choose a running process owned by this task.')
        // Called below without its object, so an implementation of write must not depend on this.
        const { write } = row.process
        if (!write) throw new Error('This command reads no input. Start it in a terminal to type into it.')
        const most = setting.policy ? INPUT_CHARS : PASTE_CHARS
        if (typeof text !== 'string' || text.length > most || text.includes('\0'))
          throw new Error('Input is too large or invalid.')
        // Nothing is tracked without a policy, so pending and code stay empty and typedRemote
        // stays undefined for such a process.
        if (!setting.policy) {
          write(text)
          return
        }
        const { line, pending } = typedLine(row.typed, text)
        // Checked before the write, so a refused piece neither reaches the program nor changes the
        // pending line. With 9000 characters pending, another 9000 without a Return make 18,000
        // and are refused.
        if (pending.length > INPUT_CHARS)
          throw new Error(
            'This line is too long to check before it runs. Send a Return or Ctrl-U first, or write the command into a script file.',
          )
        write(text)
        row.typed = pending
        // The line ends with its pending part, which is cut off here. For the line "ls\rcd" with
        // "cd" pending, 5 - 2 = 3 characters remain and become "ls\n".
        const submitted = line.slice(0, line.length - pending.length).replaceAll('\r', '\n')
        // Only the last 50,000 characters are kept, so the oldest line may have lost its start.
        row.lines = (row.lines + submitted).slice(-LINES_CHARS)
        // A line that opens no connection keeps the earlier destination. Even a typed "exit" does
        // not clear it, so the value says where the shell may be, not where it is.
        row.typedRemote = openedRemote(submitted) ?? row.typedRemote
      },

      async stop(id) {
        const row = rowOf(id)
        // A row that has already stopped is left as it is, whereas stopAll and close hand every
        // row to the ledger.
        if (row.status === 'running') await stopRows([row])
      },

      list: () => [...rows.values()].map(resourceOf),
      // The pids come from the ledger entries, because a row drops its process on exit while
      // children in the same group may live on.
      programs: () =>
        runningPrograms(
          os,
          [...rows.values()].map(({ recorded }) => recorded.pid),
        ),
      sessions: {
        // These lookups answer an unknown id with undefined or an empty string instead of
        // throwing.
        remote: (id) => rows.get(id)?.remote,
        typedRemote: (id) => rows.get(id)?.typedRemote,
        pending: (id) => rows.get(id)?.typed ?? '',
        code: (id) => rows.get(id)?.lines ?? '',
        started: (id) => rows.get(id)?.title,
      },
      hasKeptRunning: () =>
        [...rows.values()].some(
          ({ retained, ordered, status }) => (retained || ordered) && status === 'running',
        ),
      async finish() {
        const own = [...rows.values()].filter(({ retained }) => !retained)
        // An ordered process that has ended, or has lost the mark through silence, is not in this
        // list and is stopped at once with the others.
        const ordered = own.filter((row) => row.ordered && row.status === 'running')
        await stopRows(own.filter((row) => !ordered.includes(row)))
        await Promise.all(
          ordered.map(async (row) => {
            // Counts the silence anew, so a quiet program gets up to 20 minutes from here. The
            // stop that follows ends one that hangs, and whatever an ended one left running.
            await endOrSilence(row.ended.promise, () => row.output.printed)
            await stopRows([row])
          }),
        )
      },
      stopAll: () => stopRows([...rows.values()]),

      async close() {
        // Set before the await, so that no start can pass its checks while the others are being
        // stopped. Retained processes are stopped here too.
        isClosed = true
        await stopRows([...rows.values()])
      },

      closeNow() {
        isClosed = true
        // Nothing is awaited in this method, so the rows are marked and the ledger has been called
        // by the time it returns.
        markStopped(rows.values())
        ledger.stopNow([...rows.values()].map(({ recorded }) => recorded))
      },
    }
  }
}
