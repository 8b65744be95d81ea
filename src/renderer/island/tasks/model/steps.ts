/*
 * Builds the rows that show the progress of a task: its latest steps, its plan, and a single line
 * of current work. Recorded steps pass through stepLine for their words and STEP_ROW_STATUS for
 * their status, then neighbours are merged, a row for the present moment may follow, and the list
 * is cut to its end. A task without steps gets a note instead, or no view when there is nothing to
 * say.
 */
import type { BackgroundTask, TaskStepStatus } from '../../../../shared/tasks/task.ts'
import { countOf } from '../../../../shared/util/words.ts'
import type { AgentPlanRow } from '../../tiles/agent-plan.tsx'
import { backgroundTaskActive } from './lists.ts'
import { stepLine } from './step-words.ts'
import { backgroundTaskWaitLine } from './waiting.ts'

export const SHOWN_STEPS = 8

export interface TaskStepsView {
  title: string
  counter: string
  rows: AgentPlanRow[]
  note?: string
}

const STEP_ROW_STATUS: Record<TaskStepStatus, string> = {
  queued: 'queued',
  running: 'running',
  completed: 'done',
  failed: 'failed',
  canceled: 'skipped',
}

function noteOf(task: BackgroundTask, tasks: readonly BackgroundTask[], now: number): string | undefined {
  const waits = backgroundTaskWaitLine(task, tasks, now)
  if (waits) return `${waits}. Its steps show here once it starts.`
  return task.status === 'queued' || task.status === 'running'
    ? "Starting. Steps aren't known yet, they show here as it works."
    : undefined
}

/** The row for what happens right now, when no step says it. */
function lastRow({ status, activity }: BackgroundTask, rows: readonly AgentPlanRow[]): AgentPlanRow[] {
  // A step that is still running already tells what happens now, so no extra row is added beside
  // it.
  if (status === 'running' && !rows.some((row) => row.status === 'running'))
    return [{ id: 'now', label: activity || 'Working on the next step', status: 'running' }]
  return status === 'waiting_for_input' ? [{ id: 'now', label: 'Waiting for you', status: 'needs_you' }] : []
}

/** The latest steps. Repeated ones share a row. A coding agent shows its steps in its own terminal. */
export function backgroundTaskStepsView(
  task: BackgroundTask,
  limit = SHOWN_STEPS,
  tasks: readonly BackgroundTask[] = [],
  now = Date.now(),
): TaskStepsView | undefined {
  if (task.provider === 'claude' || task.provider === 'codex') return undefined
  const steps = task.steps.filter(({ label }) => label)
  if (steps.length === 0) {
    const note = noteOf(task, tasks, now)
    return note ? { title: 'Steps', counter: '', rows: [], note } : undefined
  }
  // Only neighbours with the same words and status merge: read, read, test, read gives three rows,
  // the first with "(2)".
  const runs: { label: string; status: string; count: number }[] = []
  for (const step of steps) {
    const [label, status] = [stepLine(step), STEP_ROW_STATUS[step.status]]
    const last = runs.at(-1)
    if (last?.label === label && last.status === status) last.count++
    else runs.push({ label, status, count: 1 })
  }
  // Ids are given before the cut below, so a row keeps its id when older ones drop out of view.
  const rows = runs.map(({ label, status, count }, index) => ({
    id: String(index),
    label: count > 1 ? `${label} (${count})` : label,
    status,
  }))
  // The counter covers steps that were merged or cut off as well. The "now" row takes one of the
  // places, leaving seven of eight for steps. A limit of 0 still shows one row, because slice(-0)
  // would return them all.
  return {
    title: backgroundTaskActive(task) ? 'Steps so far' : 'Steps',
    counter: `${steps.filter(({ status }) => status === 'completed').length} done`,
    rows: [...rows, ...lastRow(task, rows)].slice(-Math.max(1, limit)),
  }
}

function activePlanStatus(status: BackgroundTask['status']): string {
  if (status === 'waiting_for_input') return 'needs_you'
  if (status === 'failed' || status === 'canceled') return 'failed'
  // While the task is paused, its active plan step is shown as queued, not as running.
  return status === 'paused' ? 'queued' : 'running'
}

export function backgroundTaskPlanRows({ planSteps, status }: BackgroundTask): AgentPlanRow[] | undefined {
  if (!planSteps?.length) return undefined
  return planSteps.map((step, index) => ({
    id: `plan-${index}`,
    label: step.text,
    ...(step.doneWhen && { detail: step.doneWhen }),
    status: step.status === 'active' ? activePlanStatus(status) : step.status === 'done' ? 'done' : 'queued',
  }))
}

/** What a running task does, below its plan. */
export function backgroundTaskWorkingLine(
  task: BackgroundTask,
): { line: string; actions: number } | undefined {
  if (task.status !== 'running') return undefined
  // Moves within the plan are skipped, as the plan above shows them already; they still count
  // among the actions.
  const step = task.steps.findLast(
    ({ label, command }) => label && command !== 'plan_step' && !/^plan step$/i.test(label),
  )
  return { line: task.activity || (step ? stepLine(step) : 'Starting'), actions: task.steps.length }
}

export const actionsLine = (count: number) => countOf(count, 'action')
