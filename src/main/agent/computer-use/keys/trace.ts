import type { Halt } from './deps.ts'
import type { KeysAction } from './grammar/records.ts'
import type { ExpectResult } from './read-back.ts'

interface KeysTraceEntry {
  /** The action's index. */
  i: number
  op: string
  ok: boolean
  detail?: string
  /** Where the focus was afterwards. */
  focused?: string
  expect?: ExpectResult
}

export interface KeysRunResult {
  trace: KeysTraceEntry[]
  stopped?: Halt & { at: number }
  downloadedPath?: string
  /** The label of what the last act pressed. Typing and keys have none. */
  pressed?: string
}

function traceLine(
  { i, op, ok, detail, focused, expect }: KeysTraceEntry,
  action: KeysAction | undefined,
): string {
  const state = expect?.pass === null ? 'unread' : expect?.pass ? 'ok' : 'failed'
  return [
    `${i + 1}. ${op}`,
    action && ('key' in action ? action.key : 'dialog_file' in action && action.dialog_file),
    !ok && '✗',
    detail && `(${detail})`,
    focused && `→ ${focused}`,
    expect && `[${state}: ${expect.observed}]`,
  ]
    .filter(Boolean)
    .join(' ')
}

/** What the planner is told of a keys step. */
export function traceText(
  { trace, downloadedPath, stopped }: KeysRunResult,
  actions: readonly KeysAction[],
): string {
  return [
    ...trace.map((entry) => traceLine(entry, actions[entry.i])),
    downloadedPath && `downloaded: ${downloadedPath}`,
    stopped && `stopped at ${stopped.at + 1} (${stopped.reason}): ${stopped.observed}`,
  ]
    .filter(Boolean)
    .join('\n')
}
