/** Finds out from a worker's conversation how its own builds, tests and other checks ended. */
import type { WorkerMessage } from '../../../../shared/backend/protocol/worker-turn.ts'
import { asObject, parseJson } from '../../../../shared/util/json.ts'
import { stepKey } from '../calls/call-keys.ts'
import { type CheckKind, checkKindOf, hidesFailure } from '../calls/check-commands.ts'
import { type ToolUse, textOfBlocks, toolUsesOf } from '../turns/messages.ts'

export interface CheckRun {
  /** The id of the call that saw the end of the run. */
  id: string
  kind: CheckKind
  command: string
  exitCode: number
}

const EXIT = /^Exit (\d+): /
/** How the result of a call that took long comes later. */
const LATE = /^Result of the earlier \w+ call \(([^)\n]+)\)(, which failed)?:\n/gm
const NO_RESULT = /^(?:Still running after|Held before it ran)/

/** Undefined when the call didn't see a command end. */
function exitCodeOf({ name, input }: ToolUse, output: string, failed: boolean): number | undefined {
  if (name === 'run_command') {
    if (failed) return Number(EXIT.exec(output)?.[1] ?? Number.NaN)
    return NO_RESULT.test(output) ? undefined : 0
  }
  if (name !== 'terminal' || input.action !== 'read') return undefined
  const { status, exitCode } = asObject(parseJson(output)) ?? {}
  return status === 'stopped' && typeof exitCode === 'number' ? exitCode : undefined
}

/** The latest run of each kind of check, if it failed. */
export function failedChecks(messages: readonly WorkerMessage[]): CheckRun[] {
  const calls = new Map<string, ToolUse>()
  const latest = new Map<CheckKind, CheckRun>()

  function settle(id: string, output: string, failed: boolean): void {
    const call = calls.get(id)
    const command = call && stepKey({ ...call, output, failed })
    const kind = command && checkKindOf(command)
    const exitCode = call && exitCodeOf(call, output, failed)
    if (exitCode === 0 && hidesFailure(command ?? '', call?.name === 'run_command')) return
    if (kind && exitCode !== undefined && !Number.isNaN(exitCode))
      latest.set(kind, { id, kind, command, exitCode })
  }

  for (const message of messages) {
    for (const call of toolUsesOf(message)) calls.set(call.id, call)
    if (message.role !== 'user') continue
    const blocks =
      typeof message.content === 'string' ? [{ type: 'text', text: message.content }] : message.content
    for (const block of blocks) {
      if (block.type === 'tool_result')
        settle(String(block.tool_use_id), textOfBlocks(block.content), block.is_error === true)
      const text = textOfBlocks([block])
      for (const { 0: head, 1: id = '', 2: failed, index } of text.matchAll(LATE))
        settle(id, text.slice(index + head.length), failed !== undefined)
    }
  }
  return [...latest.values()].filter(({ exitCode }) => exitCode !== 0)
}
