/*
 * Runs one tool call and turns what comes of it into a `CallResult`. After authorisation, a call
 * either becomes a question or passes the gate and, for services, the address check before its
 * tool runs. A held command becomes a question and other errors become failed results, unless the
 * run was aborted. The output is then masked, reported and recorded, and fenced last if its tool
 * reads untrusted text. All calls of one executor share `isAsking`, so at most one question is
 * put, whether by `ask_user` or for a held command.
 */
import { wrapUntrusted } from '../../../../shared/safety/untrusted.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { untilAborted } from '../../../../shared/util/until-aborted.ts'
import {
  type CommandPolicyHold,
  commandApprovalQuestion,
  isCommandPolicyError,
  terminalCallKey,
} from '../../../safety/commands/approval.ts'
import type { TerminalCall } from '../../../safety/commands/terminal-call.ts'
import { grantHost } from '../../../safety/commands/verdict.ts'
import type { Approvals } from '../../contract/approvals.ts'
import type { WorkerCheckpoint } from '../../contract/checkpoint.ts'
import type { ToolCall, ToolOutput, WorkerTool } from '../../contract/worker-tool.ts'
import { askUserParts } from '../finish/question-parts.ts'
import type { BackgroundWorkerOptions } from '../options.ts'
import { type ToolUse, textOfBlocks } from '../turns/messages.ts'
import { activityLine } from './activity-line.ts'

/**
 * A question just put has `asked` without `failed`; a call turned away because of an earlier
 * question has both.
 */
export interface CallResult {
  output: ToolOutput
  failed: boolean
  /** The call became a question to the user. */
  asked: boolean
}

export const AFTER_QUESTION = 'Not run: the user was asked first. Decide again when their reply is there.'
const ASKED =
  'The user was asked. Stop this turn: their reply comes in a later message, and the task goes on then.'
const DETAIL_MAX = 1024
const DETAIL_URL_MAX = 300

/** What these tools read may be written by anybody. */
const UNTRUSTED: Record<string, string> = { browser: 'web page', window: 'window' }

/** Added to a failure, because models tend to repeat a failed call. */
const OTHER_WAYS: Record<string, string> = {
  run_command:
    'The same command fails the same way. Read the error, mend its cause, or take another way to the goal.',
  terminal:
    'The same command fails the same way. Read the error, mend its cause, or take another way to the goal.',
  read_file: 'Find the right path with `search` or `list_files`.',
  list_files: 'Find the right path with `search`, or list the folder above.',
  write_file: 'Read the file again before you change it.',
  window: 'Change that window with no other tool.',
}
const ANOTHER_WAY = 'Take another way to the goal instead of repeating this call.'

interface ExecutorDeps {
  options: BackgroundWorkerOptions
  approvals: Approvals
  beforeChange(): Promise<void>
  /** Keeps the command until the user has replied. */
  hold(command: NonNullable<WorkerCheckpoint['awaitingCommand']>): void
}

/**
 * Blocks other than text pass through unchanged, and the given output is not modified.
 */
const mapText = (output: ToolOutput, change: (text: string) => string): ToolOutput =>
  typeof output === 'string'
    ? change(output)
    : output.map((block) => (block.type === 'text' ? { ...block, text: change(block.text) } : block))

/**
 * A path comes first, whatever the tool. Of the tools in `UNTRUSTED` only the action and a web
 * address are kept: `insert_text` in a window is recorded as `insert_text`, without the text
 * typed.
 */
function detailOf({ name, input }: ToolUse): string {
  if (typeof input.path === 'string') return input.path.slice(0, DETAIL_MAX)
  if (name === 'run_command' || name === 'terminal') {
    const args = Array.isArray(input.args) ? input.args : []
    return [input.command, ...args]
      .filter((word) => typeof word === 'string')
      .join(' ')
      .slice(0, DETAIL_MAX)
  }
  const action = textOr(input.action, '')
  if (!Object.hasOwn(UNTRUSTED, name) || !/^[a-z_]{1,20}$/.test(action)) return ''
  const url = textOr(input.url, '')
  return /^https?:\/\//.test(url) ? `${action} ${url.slice(0, DETAIL_URL_MAX)}` : action
}

/** Returns the function that runs one tool call. It rejects only when the run must end. */
export function createExecutor({ options, approvals, beforeChange, hold }: ExecutorDeps) {
  const { signal, tools, connected, question, record, maskSecrets = (text) => text } = options

  /** The run ends after a question. A second one would replace it and take its reply. */
  let isAsking = false
  const afterQuestion = (): CallResult => ({ output: AFTER_QUESTION, failed: true, asked: true })

  function ask(call: ToolUse): CallResult {
    const { question: text, context } = askUserParts(textOr(call.input.question, ''))
    // Checked before `isAsking` is set, so a call without a question does not use up the one that
    // the run may put.
    if (!text) return { output: 'ask_user needs a question.', failed: true, asked: false }
    if (isAsking) return afterQuestion()
    isAsking = true
    question!(text, call.input.signIn === true)
    record?.({ tool: 'ask_user', output: context ?? text, failed: false, detail: '' })
    return { output: ASKED, failed: false, asked: true }
  }

  /** Turns a command that the policy holds into a question. */
  function askForCommand(error: unknown, call: ToolUse): CallResult {
    if (isAsking) return afterQuestion()
    isAsking = true
    // Some holds bring their own key, as those for window keys do. For the others it is derived
    // from the call's input.
    const { decision, key: onceKey = terminalCallKey(call.input as unknown as TerminalCall) } =
      error as Partial<CommandPolicyHold> & Pick<CommandPolicyHold, 'decision'>
    const { command, reason, verdict, grant = '' } = decision
    // A grant goes before the key of this one call. With `??`, the default for a missing grant
    // would be taken as the key.
    const key = grant || onceKey
    const host = grantHost(grant)
    // The command is kept before the question goes out, so it is in place when the reply comes.
    hold({ key, command, reason })
    options.held?.({
      key,
      command,
      reason,
      verdict: verdict === 'refuse' ? 'refuse' : 'ask',
      ...(host && { host }),
    })
    question!(commandApprovalQuestion(decision))
    return {
      output: `Held before it ran: \`${command}\` ${reason}. Jarn asked the user for the go-ahead; stop this turn. If they approve, run exactly this command again.`,
      failed: false,
      asked: true,
    }
  }

  const failure = (call: ToolUse, message: string): CallResult => {
    // Advice after a message such as `{"error":"x"}` would make it unreadable as JSON, so it is
    // left out there, and in crew turns too.
    const isPlain = !/^\s*[[{]/.test(message) && !options.crewTurn
    const advice = OTHER_WAYS[call.name] ?? ANOTHER_WAY
    return { output: isPlain ? `${message}\n${advice}` : message, failed: true, asked: false }
  }

  return async function execute(
    call: ToolUse,
    describeRun: ToolCall['describeRun'] = () => {},
  ): Promise<CallResult> {
    // Stands outside the `try`, so a rejection here ends the run instead of becoming a failed
    // result.
    if (options.authorize) await untilAborted(options.authorize(), signal)
    signal.throwIfAborted()
    const { name, input } = call
    // Both ways to a question require `question` to be there, which is why it is called with `!`
    // above.
    if (name === 'ask_user' && question) return ask(call)

    const service = connected?.tool(name)
    // A connected service wins over a task tool of the same name. `hasOwn` keeps names such as
    // `constructor` from finding something inherited.
    const tool: WorkerTool | undefined = service ?? (Object.hasOwn(tools, name) ? tools[name] : undefined)
    let recorded = false
    let result: CallResult
    try {
      if (!tool) throw new Error(`There is no tool called "${name}" in this task.`)
      // What the gate throws is handled like a tool's own error. It runs before the activity line,
      // so a call it stops is never shown as under way.
      options.gate?.(name, input)
      const line = activityLine(call)
      if (line) options.activity?.(line)
      // The card of a write shows what it sends.
      if ((service || name === 'call_tool') && tool.isReadOnly(input)) await options.holdAddresses?.(input)
      const output = await tool.run(input, {
        signal,
        approvals,
        beforeChange,
        markRecorded() {
          recorded = true
        },
        describeRun: (state) => describeRun(() => maskSecrets(state())),
      })
      result = { output, failed: false, asked: false }
    } catch (error) {
      // After an abort the error is most likely its consequence, so the abort is thrown on and the
      // model gets no result that looks like a failed tool.
      signal.throwIfAborted()
      result =
        isCommandPolicyError(error) && question ? askForCommand(error, call) : failure(call, messageOf(error))
    }

    // Skipped when the tool says it masks this input's output itself. Failure texts are masked
    // too, since they may quote what the tool saw.
    if (!tool?.masksSecrets?.(input)) result.output = mapText(result.output, maskSecrets)
    // `call_tool` only passes a call on, so reports and records carry the inner name, such as
    // `reader_fetch`.
    const effective = name === 'call_tool' ? textOr(input.name, name) : name
    if (connected && name !== 'find_tools' && !connected.tool(effective)) connected.sawUntrusted()
    const output = textOfBlocks(result.output)
    options.read?.(effective, output)
    // A tool that has called `markRecorded` made its own record, and a second one would show the
    // call twice.
    if (!recorded) {
      record?.({ tool: effective, output, failed: result.failed, detail: detailOf(call) })
    }
    // Only now, because the task's card reads the plain output.
    const source = Object.hasOwn(UNTRUSTED, name) && UNTRUSTED[name]
    // Failures and questions stay outside the fence, because they carry instructions that the
    // model should follow, such as to stop the turn.
    if (source && !result.failed && !result.asked)
      result.output = mapText(result.output, (text) => wrapUntrusted(source, text))
    return result
  }
}
export type Execute = ReturnType<typeof createExecutor>
