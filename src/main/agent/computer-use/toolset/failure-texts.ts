import { TASK_FOCUS_REFUSAL_PREFIX } from '../../../desktop/focus/task-focus-verdict.ts'
import { mayHaveArrived } from './may-have-arrived.ts'

export const STOPPED_TEXT = 'Not executed: the user stopped the task.'
export const ACTION_FAILED_TEXT = 'The action failed. Take a screenshot and try a different way.'
const MAYBE_ACTED_TEXT =
  'maybe-acted: the app has not answered yet, so the action may have happened. Take a screenshot and look before you try again.'

/** What the toolset reads of an executor's answer. */
export interface ExecOutcome {
  ok: boolean
  error?: string
  screenshot?: string
  width?: number
  height?: number
  x?: number
  y?: number
  systemDialog?: unknown
  selfDismissed?: unknown
  danger?: string
  focusChanged?: boolean
  voided?: { reason?: string }
  captureRequired?: boolean
}

const staleVoidLine = (reason = 'changed') =>
  `Not executed: the screen changed at the target since the screenshot (${reason}). Take a screenshot and aim again.`

/** Tells the model why an action did not run and what to do next. */
export function execFailureText(outcome: Omit<ExecOutcome, 'ok'>): string {
  const { error = '', danger } = outcome
  if (outcome.systemDialog)
    return 'Not executed: a macOS system dialog is on screen; only the user may answer it.'
  if (outcome.selfDismissed)
    return 'Not executed: your previous action opened a system panel; it was closed with Escape. Continue another way without reopening it.'
  // These say what is wrong with the command, or how to send it. The general sentence would not be true.
  if (danger === 'terminal' && /^terminal-input-refused: [a-z-]+: /.test(error))
    return `Not executed: ${error}`
  if (danger === 'terminal') return 'Not executed: typing into a terminal is not part of this task.'
  if (danger === 'publish')
    return 'Not executed: that control publishes, so the user confirms it first. Leave the draft in place.'
  if (danger)
    return 'Blocked by the safety gate: that control spends money or deletes something, so the user has to press it themselves.'
  // The front has not changed: the task may not type there, and the error says where it may.
  if (error.startsWith(TASK_FOCUS_REFUSAL_PREFIX)) return error
  if (outcome.focusChanged) return 'Not executed: the front window changed before this action ran.'
  if (outcome.voided) return staleVoidLine(outcome.voided.reason)
  if (outcome.captureRequired) {
    return error.startsWith('layout-shifted')
      ? `Not executed: ${error}`
      : 'Not executed: the previous action opened a new window. Take a screenshot and plan again.'
  }
  if (error === 'no-capture') return 'Not executed: take a screenshot first.'
  if (error === 'empty') return 'Not executed: the text is empty.'
  // A refusal such as "secure-field: …" or "gate-deny P4 …" must reach the model, or it would try another way.
  if (/^(?:gate-deny |[a-z-]+: )/.test(error)) return error
  return mayHaveArrived({ error }) ? MAYBE_ACTED_TEXT : ACTION_FAILED_TEXT
}
