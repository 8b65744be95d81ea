/*
 * Presents a crew as a record shaped like a background task. `crewTasksOf` sends the crews through
 * `crewTaskOf`, which finds the open question first, because both the status and the summary
 * depend on it. The record's id is the crew's id behind a prefix, and `crewIdOf` takes that prefix
 * off again to lead back to the crew. The record is computed from the crew on each call, so a
 * change belongs in the crew, not in the record.
 */
import { taskDisplayTitle } from '../asks/display-title.ts'
import type { BackgroundTask, BackgroundTaskStatus } from '../tasks/task.ts'
import { listWords } from '../util/words.ts'
import type { CrewRun } from './crew.ts'
import { isCrewActive } from './crew.ts'

const ID_PREFIX = 'crew-'
/**
 * `crewChoicesOf` recognises the budget question by comparing this exact text, so a task with any
 * other wording gets no choices.
 */
export const BUDGET_QUESTION = 'The Jarns are close to their spending safety net. Should they keep going?'

/** The crew that a task-shaped record stands for. */
export const crewIdOf = (taskId: string): string | undefined =>
  taskId.startsWith(ID_PREFIX) ? taskId.slice(ID_PREFIX.length) : undefined

export const asksForBudget = (crew: CrewRun): boolean =>
  isCrewActive(crew) && crew.budgetAsk !== undefined && !crew.budgetAsk.answered

function questionOf(crew: CrewRun): string | undefined {
  // The budget question hides the workers' questions until it is answered.
  if (asksForBudget(crew)) return BUDGET_QUESTION
  const asking = crew.workers.filter(({ state }) => state === 'waiting_for_input')
  const [first, ...others] = asking
  // A worker can still be marked as waiting after its crew has ended; that no longer counts as a
  // question.
  if (!first || !isCrewActive(crew)) return undefined
  return others.length === 0 && first.progress
    ? `${first.label} asks: ${first.progress}`
    : `${listWords(asking.map(({ label }) => label))} ${others.length === 0 ? 'has a question' : 'have questions'} for you. Answer on the crew row.`
}

function statusOf({ status }: CrewRun, question: string | undefined): BackgroundTaskStatus {
  // A crew that is `running` while one worker asks becomes `waiting_for_input`. A crew that is
  // `waiting_for_input` without an open question becomes `running`.
  if (question) return 'waiting_for_input'
  if (status === 'partial') return 'completed'
  return status === 'planning' || status === 'synthesizing' || status === 'waiting_for_input'
    ? 'running'
    : status
}

function activityOf({ status, workers }: CrewRun): string {
  if (status === 'planning') return 'Planning how to split the work'
  if (status === 'synthesizing') return 'Writing the answer'
  const working = workers.filter(({ state }) => state === 'running').map(({ label }) => label)
  return working.length > 0 ? `${listWords(working)} ${working.length === 1 ? 'is' : 'are'} working` : ''
}

/**
 * A stored outcome wins over the fixed sentences, whatever the status. An active crew without one
 * gives undefined, so the summary falls back to the activity.
 */
function resultOf({ status, outcome, error }: CrewRun): string | undefined {
  if (outcome) return outcome
  switch (status) {
    case 'failed':
      return error ? `The Jarns could not finish: ${error}` : 'The Jarns could not finish.'
    case 'canceled':
      return 'The Jarns stopped.'
    case 'completed':
    case 'partial':
      return 'The Jarns are done.'
    default:
      return undefined
  }
}

/** The answers that the user can choose from. */
export const crewChoicesOf = ({ question }: Pick<BackgroundTask, 'question'>): string[] =>
  question === BUDGET_QUESTION ? ['Keep going', 'Stop'] : []

/** The crew as one background task, for everything that speaks of tasks. Null when one real task does its work. */
function crewTaskOf(crew: CrewRun): BackgroundTask | null {
  if (crew.taskId) return null
  const { id, goal, projectPath, projectName, createdAt, updatedAt, spokenOutcome, changes } = crew
  const question = questionOf(crew)
  const activity = isCrewActive(crew) ? activityOf(crew) : ''
  const result = resultOf(crew)
  // Spreading undefined, false or an empty string adds no key, so optional fields that do not
  // apply are absent from the record.
  return {
    id: ID_PREFIX + id,
    kind: 'agent-task',
    provider: 'jarn',
    projectPath,
    projectName,
    title: taskDisplayTitle(goal),
    goal,
    status: statusOf(crew, question),
    summary: question ?? result ?? activity,
    steps: [],
    createdAt,
    updatedAt,
    ...(spokenOutcome && { spokenSummary: spokenOutcome }),
    ...(crew.status === 'failed' && result && { error: result }),
    ...(crew.status === 'partial' && { outcome: 'partial' as const }),
    ...(changes &&
      changes.files > 0 &&
      !isCrewActive(crew) && {
        workspaceChanges: true,
        applied: changes.state === 'applied',
      }),
    ...(question && { question }),
    ...(activity && { activity }),
    ...(crew.dismissedAt && { dismissedAt: crew.dismissedAt }),
  }
}

export const crewTasksOf = (crews: readonly CrewRun[]): BackgroundTask[] =>
  crews.flatMap((crew) => crewTaskOf(crew) ?? [])
