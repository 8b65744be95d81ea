import { asObject, textOr } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { Refusal } from '../../program/commands/command.ts'
import type { SourcesMac } from './sources-mac.ts'

/** Shorter than Jarn waits for the helper: a script would go on after the helper's end, and might still write. */
const SCRIPT_MS = 15_000

/** What the numbers at the end of a script's error mean. The text before them is in the user's language. */
const ERRORS = new Map([
  [-1743, 'access_off'],
  [-1728, 'not_found'],
])

/** Runs osascript and returns what it prints. Throws a `Refusal` when the script fails. */
export async function runOsascript(
  { runTool }: Pick<SourcesMac, 'runTool'>,
  args: readonly string[],
  timeoutMs = SCRIPT_MS,
): Promise<string> {
  return runTool('/usr/bin/osascript', args, timeoutMs).catch((error) => {
    const message = messageOf(error).trim()
    const word = ERRORS.get(Number(/\((-?\d+)\)$/.exec(message)?.[1]))
    throw word ? new Refusal(word) : new Refusal('failed', { detail: message })
  })
}

/** Runs an op of a script, and returns its reply. Throws a `Refusal` when it fails. */
export type RunScript = (script: string, op: string, input?: object, timeoutMs?: number) => Promise<unknown>

export const createRunScript =
  (mac: Pick<SourcesMac, 'runTool'>): RunScript =>
  async (script, op, input = {}, timeoutMs) => {
    const args = ['-l', 'JavaScript', '-e', script, op, JSON.stringify(input)]
    const reply = JSON.parse(await runOsascript(mac, args, timeoutMs))
    const { error, detail } = asObject(reply) ?? {}
    if (typeof error === 'string') throw new Refusal(error, textOr(detail, '') ? { detail } : {})
    return reply
  }
