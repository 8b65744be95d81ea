/*
 * Gives a worker two ways to run programs: `run` waits for one command and returns its output,
 * while `terminal` starts sessions that later calls read, feed or stop. Both judge a command
 * first, let `require` throw when it is blocked or still needs the user's approval, and only then
 * reach the processes through the shared `start`. That step also holds back commands other than
 * plain reads until the private copy has its own dependencies. Output of remote commands is masked
 * before it is handed on.
 */
import { basename } from 'node:path'
import { maskSecrets } from '../../../shared/redaction/scrub/shapes.ts'
import type { TaskResource } from '../../../shared/tasks/task.ts'
import { untilAborted } from '../../../shared/util/until-aborted.ts'
import {
  blockedCommandError,
  CommandPolicyHold,
  commandKey,
  terminalCallKey,
} from '../../safety/commands/approval.ts'
import type { PolicyContext } from '../../safety/commands/context.ts'
import type { CommandPolicy } from '../../safety/commands/policy.ts'
import type { TerminalCall } from '../../safety/commands/terminal-call.ts'
import type { CommandDecision } from '../../safety/commands/verdict.ts'
import type { Approvals } from '../contract/approvals.ts'
import type { TaskProcesses } from '../contract/task-processes.ts'
import type { RunTaskCommand } from '../contract/worker-setting.ts'
import type { WorkerTool } from '../contract/worker-tool.ts'
import { createSilence, SILENT_MS } from '../processes/silence.ts'
import { elapsedText } from '../worker/elapsed.ts'
import type { PrivateTexts } from './private-texts.ts'

const OUTPUT_CHARS = 24_000
const POLL_MS = 250
/** A worker may have run hundreds of commands. */
const LISTED_OUTPUT_CHARS = 200
const LAST_LINE_CHARS = 200
/** They only read, so they need not wait for a copy of the dependencies. Other git commands run the project's hooks. */
const READS = /^(?:rg|git (?:--no-pager )?(?:status|diff|log|show|grep|ls-files|blame|rev-parse))\b/
/** One yes to a machine covers whatever its files hold, so the worker gets their text without the keys. */
const READS_REMOTELY = /\b(?:ssh|scp)\b/i
/**
 * Decided by the command line, not by the output: "ssh" or "scp" as a word anywhere in the line
 * turns the masking on.
 */
const withoutKeys = (line: string, output: string): string =>
  READS_REMOTELY.test(line) ? maskSecrets(output, '[redacted]') : output

interface CommandsDeps {
  processes: TaskProcesses
  /** The private copy links the user's dependencies until this is called. */
  ownDependencies(): Promise<void>
  approvals: Approvals
  policy: Pick<CommandPolicy, 'classifyCommand' | 'terminalCallDecision'>
  context: PolicyContext
  /** Says what a worker should know about a failed command beside its output. */
  failureNotes(output: string, command: string, args: readonly string[]): Promise<string[]>
  privateTexts: Pick<PrivateTexts, 'check' | 'allow'>
}

/** Runs the commands of a task's worker, under the command policy and the user's approvals. */
export function createTaskCommands(deps: CommandsDeps) {
  const { processes, approvals, policy, context, privateTexts } = deps
  let owned: Promise<void> | undefined
  /** What the terminal's sessions run, by their ids. */
  const commands = new Map<string, readonly [command: string, args: readonly string[]]>()

  const start: TaskProcesses['start'] = async (command, args, options) => {
    // The folder of the program is dropped, so "/usr/bin/git status" is recognised as a read just
    // like "git status".
    const line = [basename(command), ...args].join(' ')
    if (!READS.test(line)) {
      // Commands that start together wait for the same promise, so the dependencies are prepared
      // once. A failure rejects those commands and clears the promise, so the next command tries
      // again.
      owned ??= deps.ownDependencies()
      await owned.catch((error) => {
        owned = undefined
        throw error
      })
    }
    return processes.start(command, args, options)
  }

  /** A harmless command, such as "curl", can still carry what the worker has read to another computer. */
  async function holdPrivateText(decision: CommandDecision, key: string): Promise<void> {
    const held = await privateTexts.check(decision.command)
    if (!held) return
    const reason = `would send text to ${held.place} that was read on this computer`
    // The allowing verdict is turned into a question, under the same key that an approval is
    // looked up by. Once approved, the command is passed to `allow` and goes ahead.
    if (!approvals.allows(key)) throw new CommandPolicyHold({ ...decision, verdict: 'ask', reason }, key)
    privateTexts.allow(decision.command)
  }

  /** Rejects unless the command may run now. Resolves to whether the user was asked for it. */
  async function require(decision: CommandDecision | undefined, key: string): Promise<boolean> {
    // No decision means that `run` was told the command is approved, or that the policy returned
    // none.
    if (!decision) return false
    if (decision.blocked) throw blockedCommandError(decision)
    if (decision.verdict === 'allow') {
      await holdPrivateText(decision, key)
      return false
    }
    if (!approvals.allows(key, decision.grant)) throw new CommandPolicyHold(decision, key)
    return true
  }

  /** Only a command that would be asked about is worth a look at what runs. */
  async function judged(
    judge: (context: PolicyContext) => CommandDecision | undefined,
  ): Promise<CommandDecision | undefined> {
    const decision = judge(context)
    if (!decision || decision.verdict === 'allow' || decision.blocked) return decision
    // The second judgement replaces the first and may differ from it, because it also knows the
    // programs.
    return judge({ ...context, programs: await processes.programs() })
  }

  const run: RunTaskCommand = async (command, args, { signal, approved, describeRun }) => {
    const decision = approved
      ? undefined
      : await judged((where) => policy.classifyCommand(command, args, where))
    const ordered = await require(decision, commandKey(command, args))
    // The judging above can take a while, so a task that was stopped meanwhile must not start the
    // command.
    signal.throwIfAborted()
    const { id } = await start(command, args, { approved: true, ordered, hasInput: false })
    const line = [command, ...args].join(' ')
    const silence = createSilence()
    let silentMs = 0
    // The callback reads `silentMs` and the output when it is called, so it describes the current
    // state. Masking comes before the cut to 200 characters, which could otherwise split a key and
    // hide it from the mask.
    describeRun?.(() => {
      const last = withoutKeys(line, processes.bounded(id)).trimEnd().split('\n').at(-1)
      const printed = last
        ? `it last printed ${JSON.stringify(last.slice(-LAST_LINE_CHARS))}`
        : 'it has printed nothing'
      return `session ${id} of \`terminal\`, ${printed}, silent for ${elapsedText(silentMs)}`
    })
    // Nobody awaits this call, so its rejection is swallowed here instead of going unhandled.
    const stop = () => void processes.stop(id).catch(() => {})
    // The signal may have fired while `start` was pending, and a listener added after that is not
    // called.
    if (signal.aborted) stop()
    signal.addEventListener('abort', stop, { once: true })
    try {
      for (;;) {
        if (signal.aborted) throw new Error('Interrupted')
        const { status, exitCode } = await untilAborted(processes.read(id, POLL_MS), signal)
        if (status === 'running') {
          silentMs = silence(processes.printed(id))
          // Stopping does not leave the loop: polling goes on until the process is no longer
          // running, so its last output is still collected. `silentMs` keeps its value and selects
          // the error about silence below.
          if (silentMs >= SILENT_MS) stop()
          continue
        }
        const output = withoutKeys(line, processes.bounded(id, OUTPUT_CHARS))
        if (silentMs >= SILENT_MS)
          throw new Error(
            `Exit null: ${output}\nJarn ended this command, because it had printed nothing for ${elapsedText(SILENT_MS)}. Start a server, or anything else that keeps running, in \`terminal\`.`,
          )
        // Only exit code 0 returns the output. Any other end throws with the output in the
        // message, so the worker still sees what was printed.
        if (exitCode === 0) return output
        throw new Error(`Exit ${exitCode ?? null}: ${output}`)
      }
    } finally {
      // The signal can outlive this command, and a later abort should not try to stop a session
      // that has ended.
      signal.removeEventListener('abort', stop)
    }
  }

  // A session can turn remote through typed input while its title shows no sign of it. The word
  // "ssh" then stands in for the title, so that `withoutKeys` masks the output.
  const shown = <Row extends TaskResource>(row: Row): Row => ({
    ...row,
    ...(row.output && {
      output: withoutKeys(processes.sessions.typedRemote?.(row.id) ? 'ssh' : row.title, row.output),
    }),
  })

  async function read(sessionId: string, waitMs: unknown) {
    const row = shown(await processes.read(sessionId, typeof waitMs === 'number' ? waitMs : 0))
    const ran = commands.get(sessionId)
    // Notes are added only to a session that `terminal` started and that ended with a code other
    // than 0. Commands of `run` are not in the map.
    if (row.status === 'running' || !row.exitCode || !ran) return row
    // The notes are an extra, so a failure to make them leaves the read intact.
    const notes = await deps.failureNotes(row.output ?? '', ...ran).catch(() => [])
    return notes.length > 0 ? { ...row, notes } : row
  }

  async function callTerminal(call: TerminalCall & { waitMs?: unknown; pty?: unknown; retain?: unknown }) {
    const { action, command = '', args = [], sessionId = '', text = '', waitMs } = call
    switch (action) {
      case 'start': {
        const decision = await judged((where) => policy.terminalCallDecision(call, where, processes.sessions))
        const ordered = await require(decision, terminalCallKey(call))
        const { pty, retain } = call
        const session = await start(command, args, {
          approved: true,
          ordered,
          pty: pty === true,
          retain: retain === true,
        })
        // Kept so that a later read can explain a failure with the exact command and arguments.
        commands.set(session.id, [command, args])
        return JSON.stringify(session)
      }
      case 'input':
        // Typed text can itself be a command, so it passes the same checks before delivery. The
        // answer is unused, because no process is started.
        await require(await judged((where) =>
          policy.terminalCallDecision(call, where, processes.sessions),
        ), terminalCallKey(call))
        await processes.input(sessionId, text)
        return 'Input delivered.'
      case 'read':
        return JSON.stringify(await read(sessionId, waitMs))
      case 'list':
        // Each output is masked in `shown` before it is cut to its last 200 characters, so the cut
        // cannot leave half a key unmasked.
        return JSON.stringify(
          processes
            .list()
            .map(shown)
            .map((row) => ({ ...row, output: row.output?.slice(-LISTED_OUTPUT_CHARS) })),
        )
      case 'stop':
        await processes.stop(sessionId)
        return 'Process stopped.'
      default:
        throw new Error('Unsupported terminal action.')
    }
  }

  const terminal: WorkerTool = {
    isReadOnly: ({ action }) => action === 'read' || action === 'list',
    run: (input) => callTerminal(terminalCallOf(input)),
  }
  return { run, terminal }
}

/** The model may send any JSON. */
function terminalCallOf(input: Record<string, unknown>) {
  // A value of the wrong type becomes undefined, and the defaults in `callTerminal` take over. A
  // missing action becomes an empty string and ends in the error for unsupported actions. Other
  // fields pass through as sent, which is why `pty` and `retain` are compared with true.
  const text = (value: unknown) => (typeof value === 'string' ? value : undefined)
  return {
    ...input,
    action: text(input.action) ?? '',
    command: text(input.command),
    args: Array.isArray(input.args) ? input.args.map(String) : undefined,
    sessionId: text(input.sessionId),
    text: text(input.text),
  }
}
