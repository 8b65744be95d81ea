/*
 * Picks the live agent tasks out of the full list, keeps one copy of each, sorts them and words
 * each as a column. The tone table decides twice: a status without a tone is filtered out before
 * sorting, and gives no column either.
 */
import type { BackgroundTask, BackgroundTaskStatus } from '../../../../shared/tasks/task.ts'
import { timeOf } from '../../tasks/model/lists.ts'
import { backgroundTaskLabel, backgroundTaskNowLine } from '../../tasks/model/status.ts'
import { backgroundTaskTitle } from '../../tasks/model/titles.ts'

type StripTone = 'waiting' | 'working' | 'paused'

const TONES: Partial<Record<BackgroundTaskStatus, StripTone>> = {
  waiting_for_input: 'waiting',
  running: 'working',
  queued: 'working',
  paused: 'paused',
}

/** What one agent at work shows of itself. */
export interface StripColumn {
  taskId: string
  title: string
  statusLabel: string
  tone: StripTone
  kind: 'browser' | 'terminal' | 'steps'
  /** One line of what it does now. */
  line: string
}

/**
 * A running browser wins over a terminal. A process that has stopped still counts as a terminal if
 * it left output.
 */
function kindOf({ resources = [] }: BackgroundTask): StripColumn['kind'] {
  if (resources.some(({ kind, status }) => kind === 'browser' && status === 'running')) return 'browser'
  const hasTerminal = resources.some(
    ({ kind, status, output }) => kind === 'process' && (status === 'running' || output),
  )
  return hasTerminal ? 'terminal' : 'steps'
}

function waitLine({ status, heldCommand, question = '' }: BackgroundTask): string {
  // An empty result lets the caller go on to its next source for the line.
  if (status !== 'waiting_for_input') return ''
  return heldCommand ? 'Wants to run a command' : question
}

function columnFor(task: BackgroundTask, tasks: readonly BackgroundTask[]): StripColumn | undefined {
  const tone = TONES[task.status]
  // Steps without a label are skipped, so this is the latest one that can be shown.
  const lastStep = task.steps.findLast(({ label }) => label)?.label
  return (
    tone && {
      taskId: task.id,
      title: task.crew?.label || backgroundTaskTitle(task),
      statusLabel: backgroundTaskLabel(task, tasks),
      tone,
      kind: kindOf(task),
      line:
        waitLine(task) ||
        (tone === 'working' && (task.activity || lastStep)) ||
        backgroundTaskNowLine(task, tasks),
    }
  )
}

/** The live agent tasks in the order of their start. The workers of a crew stand together, where its first one would. */
export function stripColumns(tasks: readonly BackgroundTask[]): StripColumn[] {
  const newest = new Map<string, BackgroundTask>()
  for (const task of tasks) {
    const isAgent = task.kind === 'agent-task' && !task.dismissedAt
    // The list may hold one id more than once. The copy updated last wins, and of two with equal
    // times the later in the list.
    if (isAgent && timeOf(task.updatedAt) >= timeOf(newest.get(task.id)?.updatedAt)) newest.set(task.id, task)
  }
  const rows = [...newest.values()].filter(({ status }) => TONES[status])
  const startOf = (task: BackgroundTask) => timeOf(task.createdAt)
  // An empty id means no crew. The check for it in placeOf keeps tasks without a crew from being
  // treated as one.
  const crewOf = ({ crew }: BackgroundTask) => crew?.crewId ?? ''
  // A worker takes the earliest start in its crew. With a1 at minute 1, a2 at minute 5 and a lone
  // task at minute 3, the places are 1, 1 and 3, so a2 stands before the lone task.
  const placeOf = (task: BackgroundTask) =>
    Math.min(
      ...rows.filter((row) => row === task || (crewOf(task) && crewOf(row) === crewOf(task))).map(startOf),
    )
  return rows
    .sort(
      (one, other) =>
        placeOf(one) - placeOf(other) ||
        crewOf(one).localeCompare(crewOf(other)) ||
        startOf(one) - startOf(other) ||
        one.id.localeCompare(other.id),
    )
    .flatMap((task) => columnFor(task, tasks) ?? [])
}
