/*
 * Turns a background task into the texts shown for a worker: the current line of its row, and the
 * report for the lead once it has ended. A report on a task that did not complete also gets the
 * trail of its completed steps. The functions keep no state.
 */
import { isFinished } from '../../../shared/tasks/states.ts'
import type { BackgroundTask, BackgroundTaskStep } from '../../../shared/tasks/task.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { asObject, parseJson, textOr } from '../../../shared/util/json.ts'
import { oneLine } from '../../../shared/util/one-line.ts'

export const PROGRESS_MAX = 300
const REPORT_MAX = 12_000
const STEP_NAME_MAX = 160
const STEPS_SHOWN = 8

/**
 * A terminal step is named by the title in its JSON output, other steps by their label. A stopped
 * terminal without an exit code reads "(exit ?)".
 */
function nameOf({ command, output, label }: BackgroundTaskStep): string {
  const terminal = command === 'terminal' ? asObject(parseJson(output)) : null
  const title = textOr(terminal?.title, '')
  if (!title) return label
  return terminal!.status === 'stopped'
    ? `${title} (exit ${terminal!.exitCode ?? '?'})`
    : `${title} (started)`
}

/** Names the latest steps that a worker completed before it ended early. Empty when there are none. */
export function workerTrail(steps: readonly BackgroundTaskStep[], count = STEPS_SHOWN): string {
  const names = steps
    .filter(({ status }) => status === 'completed')
    .map((step) => cutCharsSafe(oneLine(nameOf(step)), STEP_NAME_MAX))
    .filter((name, index, all) => name && name !== all[index - 1])
  if (names.length === 0) return ''
  // With 12 names and a count of 3, the last 3 are shown and the note says "last 3 of 12".
  const shown = names.slice(-count)
  const note = shown.length < names.length ? ` (last ${shown.length} of ${names.length})` : ''
  return [`Before it ended, it had done${note}:`, ...shown.map((name) => `- ${name}`)].join('\n')
}

/** What the lead is told of a worker that has ended. */
export function reportOf(task: BackgroundTask, redact: (text: string) => string): string {
  const { summary, error, status, steps } = task
  const trail = status === 'completed' ? '' : workerTrail(steps)
  const text = [summary || error || status, trail].filter(Boolean).join('\n\n')
  // Redaction comes before the cut, which could otherwise leave half a secret that redact no
  // longer recognises.
  return cutCharsSafe(redact(text), REPORT_MAX)
}

/** The current line of a worker's row. */
export function progressOf(task: BackgroundTask): string {
  const { question, steps, summary, activity, recovery } = task
  // A needed recovery outranks even an open question, as the user has to act on it first.
  if (recovery?.required) {
    const step = recovery.calls.at(-1)?.label
    return `It was cut off in a step${step ? ` (${step})` : ''}. Open it, check the result, then resume it.`
  }
  const working = isFinished(task) ? '' : activity || steps.at(-1)?.label
  return cutCharsSafe(question || working || summary, PROGRESS_MAX)
}
