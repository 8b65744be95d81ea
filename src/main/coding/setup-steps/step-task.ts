/*
 * Turns one setup step into a background browser task and follows that task until it ends. The
 * goal text is built from the step and its session, and collected values come back through a
 * callback given at the start. The runner then listens to task updates, reports whether the user
 * is needed, and settles on completion, deletion or a time limit. A shared trigger string marks
 * these tasks so that unfinished ones can be found and cancelled later.
 */
import { type AgentSession, codingAgentName } from '../../../shared/coding/live-work.ts'
import type { SetupStep } from '../../../shared/coding/setup-steps.ts'
import { wrapUntrusted } from '../../../shared/safety/untrusted.ts'
import type { BackgroundTaskStartInput } from '../../../shared/tasks/start-input.ts'
import { isFinished } from '../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import type { StepContext, StepResult } from './run-steps.ts'

/**
 * Thirty minutes, including the time a task spends waiting for the user.
 */
const STEP_MAX_MS = 30 * 60_000
const TRIGGER = 'setup_steps'
const STEP_GOAL_PREFIX = 'Do one setup step in the browser for the user.'
const RULES =
  'Do only this step. Look at the page before you act. Enter keys and passwords only on the site of that service. When the site needs a sign-in, ask the user with ask_user and wait. Never enter a card, pay, delete, publish, send email or change DNS records unless the step is exactly that, and then ask the user first.'

/** The part of the task manager that runs the steps. */
export interface StepTasks {
  start(
    input: BackgroundTaskStartInput,
    options: { setupValues: { names: readonly string[]; take(values: Record<string, string>): void } },
  ): Promise<BackgroundTask>
  list(): BackgroundTask[]
  subscribe(listener: (tasks: readonly BackgroundTask[]) => void): () => void
  cancel(id: string): boolean
}

/** The step's words come from the agent, so they are fenced. */
export function stepGoal(step: SetupStep, session: Pick<AgentSession, 'agent' | 'projectName'>): string {
  // A step that produces KEY adds a request for a final line beginning "JARN_VALUE KEY="; without
  // a produced value, neither that request nor a name to collect is passed on.
  const { service, action, url, produces } = step
  const project = session.projectName || 'in this folder'
  return [
    STEP_GOAL_PREFIX,
    `${codingAgentName(session)} asked the user to do by hand for their project ${project}: ${wrapUntrusted('setup step', `${action} (in ${service})`)}`,
    url ? `Start at ${url}.` : "Start at that service's dashboard.",
    RULES,
    ...(produces
      ? [
          `The step produces the value ${produces.name}. End your final answer with exactly one line "JARN_VALUE ${produces.name}=<the value>". Write the value nowhere else. If you could not get it, leave the line out and say so.`,
        ]
      : []),
  ].join(' ')
}

interface StepTaskDeps {
  tasks: StepTasks
  defaultBrowser(): string
}

/** Returns the function that does one step as a background task in the user's browser. */
export const createStepRunner =
  ({ tasks, defaultBrowser }: StepTaskDeps) =>
  async (step: SetupStep, { session, onStatus }: StepContext): Promise<StepResult> => {
    // The result returns this same object, so values must be taken before the task is seen to end.
    const values: Record<string, string> = {}
    const { id } = await tasks.start(
      {
        kind: 'agent-task',
        projectPath: '',
        goal: stepGoal(step, session),
        title: step.label ?? step.action,
        trigger: TRIGGER,
        handoff: { app: defaultBrowser() || 'Safari', ...(step.url && { url: step.url }), busy: false },
      },
      {
        setupValues: {
          names: step.produces ? [step.produces.name] : [],
          take: (collected) => void Object.assign(values, collected),
        },
      },
    )
    // The first resolve wins, so a late update or the timer cannot change the outcome.
    const ended = Promise.withResolvers<boolean>()
    const look = (all: readonly BackgroundTask[]) => {
      const task = all.find((each) => each.id === id)
      // The user can delete a task that waits or is paused.
      if (!task || task.dismissedAt) return ended.resolve(false)
      // A task that finished in any state but "completed" gives ok: false.
      if (isFinished(task)) return ended.resolve(task.status === 'completed')
      onStatus(task.status === 'waiting_for_input' || task.status === 'paused' ? 'needs_you' : 'running', id)
    }
    const stopFollowing = tasks.subscribe(look)
    // Resolving here as well ends the step even if cancelling publishes no update.
    const timer = setTimeout(() => {
      tasks.cancel(id)
      ended.resolve(false)
    }, STEP_MAX_MS)
    timer.unref()
    try {
      // The task may have changed before the subscription, so its present state is checked once
      // instead of waiting for the next update.
      look(tasks.list())
      return { ok: await ended.promise, values }
    } finally {
      clearTimeout(timer)
      stopFollowing()
    }
  }

/** A run does not go on after a restart or under another account. Returns how many tasks it has left open. */
export function cancelLeftSteps(tasks: Pick<StepTasks, 'list' | 'cancel'>): number {
  // The trigger keeps other background tasks out of the cancelling.
  const left = tasks.list().filter((task) => task.trigger === TRIGGER && !isFinished(task))
  for (const { id } of left) tasks.cancel(id)
  return left.length
}
