/*
 * Turns a start request into the record of a queued task, or finds a task that the request can be
 * added to instead. The two exported functions don't call each other: taskToJoin only reads the
 * list it is given, while newTask checks the input, makes a folder if no project was chosen, and
 * returns a record that the caller has to store. Both take the current time as an argument, so one
 * request can be judged and stamped with the same clock value.
 */
import { randomUUID } from 'node:crypto'
import { mkdirSync, statSync } from 'node:fs'
import { basename, isAbsolute, join, normalize } from 'node:path'
import { taskDisplayTitle } from '../../../shared/asks/display-title.ts'
import { validateBudget } from '../../../shared/tasks/budget.ts'
import { crewLinkOf } from '../../../shared/tasks/crew-link.ts'
import { lastSeenFirst } from '../../../shared/tasks/last-seen.ts'
import { providerName } from '../../../shared/tasks/provider-name.ts'
import { sameBackgroundGoal } from '../../../shared/tasks/same-goal.ts'
import { taskStanding } from '../../../shared/tasks/standing.ts'
import type { BackgroundTaskStartInput } from '../../../shared/tasks/start-input.ts'
import { isCommandLineAgent } from '../../../shared/tasks/states.ts'
import type { BackgroundTask, TaskPlanStep } from '../../../shared/tasks/task.ts'
import { diskPreflightForTask } from '../../storage/disk-pressure.ts'

/** People repeat an ask when nothing seems to happen. */
const FOLLOW_UP_JOIN_MS = 2 * 60_000

/**
 * A missing path makes statSync throw, so it gives false just as a plain file does.
 */
const isFolder = (path: string): boolean => {
  try {
    return statSync(path).isDirectory()
  } catch {
    return false
  }
}

interface NewTaskOptions {
  /** Holds a folder for each task. */
  folder: string
  account?: string
  memoryScope?: string
  parsePlan(goal: string): TaskPlanStep[]
  assertNotBlocked(path: string): void
  now: number
}

/** Makes the record of a new task. Throws one sentence for the user. */
export function newTask(input: BackgroundTaskStartInput, options: NewTaskOptions): BackgroundTask {
  const {
    kind,
    goal,
    said,
    title,
    trigger,
    provider = 'jarn',
    surface,
    askId,
    job,
    handoff,
    window,
    sources,
    deliver,
    skillSelection,
  } = input
  const { folder, account, memoryScope, parsePlan, assertNotBlocked, now } = options
  // This and the checks below come before the folder is made, so a refused start leaves nothing on
  // disk.
  const crew = input.crew && crewLinkOf(input.crew)
  const budget = validateBudget(input.budget)
  const isAgent = isCommandLineAgent({ kind, provider })
  // A coding agent can be told in its terminal.
  if (!goal.trim() && !isAgent) throw new Error('Tell me what the task is.')
  // An empty path must skip normalize, which would turn it into '.', and then count as a chosen
  // project.
  const given = input.projectPath && normalize(input.projectPath)
  if (!given && isAgent) throw new Error('Choose a project folder for this CLI task.')
  if (given) assertNotBlocked(given)
  // A relative path is refused even if it exists, since it would depend on the working directory
  // of the process.
  if (given && !(isAbsolute(given) && isFolder(given)))
    throw new Error(`I can't find the folder ${given}. Choose a project folder for this task.`)
  const refusal = diskPreflightForTask(given || undefined, goal)?.refuse
  if (refusal) throw new Error(refusal)

  const id = randomUUID()
  const projectPath = given || join(folder, id, 'files')
  if (!given) mkdirSync(projectPath, { recursive: true, mode: 0o700 })
  const planSteps = parsePlan(goal)
  const at = new Date(now).toISOString()
  // Optional fields are left out, not set to undefined. A surface is set only if no project was
  // given, and taskToJoin relies on that to tell a task's own folder from a project.
  return {
    id,
    kind,
    provider,
    projectPath,
    projectName: given ? basename(given) : '',
    title: taskDisplayTitle(title || goal || providerName({ provider })),
    goal,
    status: 'queued',
    summary: 'Queued',
    steps: [],
    createdAt: at,
    updatedAt: at,
    ...(!given && { surface: surface ?? 'web' }),
    ...(kind === 'agent-task' && { budget }),
    ...(trigger && { trigger }),
    ...(said && { said }),
    ...(askId && { askId }),
    ...(job && { job }),
    ...(crew && { crew }),
    ...(account && { account }),
    ...(memoryScope && { memoryScope }),
    ...(planSteps.length > 0 && { planSteps }),
    ...(handoff && { handoff }),
    ...(window && { window }),
    ...(sources && sources.length > 0 && { sources }),
    ...(deliver && { deliver }),
    ...(skillSelection && { skills: skillSelection.skills }),
  }
}

/**
 * Paused tasks and those that wait for an answer don't count.
 */
const isAtWork = ({ status }: BackgroundTask): boolean => status === 'queued' || status === 'running'

/**
 * Compares by JSON text: undefined equals null, and the order of keys and items matters.
 */
const isSame = (a: unknown, b: unknown): boolean => JSON.stringify(a ?? null) === JSON.stringify(b ?? null)

/** Work whose changes are still only in its own copy, in which it can go on. */
const waitsForApply = (task: BackgroundTask): boolean =>
  task.status === 'completed' &&
  taskStanding(task) === 'unapplied' &&
  !(task.workspacePruned || task.dismissedAt)

/**
 * The task that a request can be added to: a running one that has the same goal and loses nothing, or the work that it
 * continues.
 */
export function taskToJoin(
  tasks: readonly BackgroundTask[],
  input: BackgroundTaskStartInput,
  now: number,
  /** Whether a setup step waits for values of this task. */
  collectsValues: (id: string) => boolean,
): BackgroundTask | undefined {
  const { kind, goal, provider = 'jarn', projectPath, crew, handoff, window, sources = [], deliver } = input
  // The goals of two jobs differ in few words.
  if (
    kind !== 'agent-task' ||
    isCommandLineAgent({ kind, provider }) ||
    crew ||
    input.job ||
    handoff ||
    window
  )
    return undefined
  const path = projectPath && normalize(projectPath)
  // A continuing request skips the checks of age, sources, delivery and goal. Others must match in
  // all four: the same goal after 90 seconds joins, but at exactly 120,000 ms it starts a new
  // task.
  const isCandidate = (task: BackgroundTask): boolean => {
    // The age is negative if the clock was set back, and NaN for an unreadable date. Both fail the
    // range check below.
    const age = now - Date.parse(task.createdAt)
    return (
      task.kind === kind &&
      task.provider === provider &&
      (isAtWork(task) || (!!input.continues && waitsForApply(task))) &&
      (task.surface ? '' : task.projectPath) === path &&
      !(task.crew || task.job || task.handoff || task.window || collectsValues(task.id)) &&
      (input.continues ||
        (age >= 0 &&
          age < FOLLOW_UP_JOIN_MS &&
          isSame(task.sources ?? [], sources) &&
          isSame(task.deliver, deliver) &&
          sameBackgroundGoal(task.goal, goal)))
    )
  }
  const found = tasks.filter(isCandidate)
  // Work in progress wins over finished work. ISO times sort correctly as text, so comparing b
  // with a puts the newest first.
  const [newest] = found.filter(isAtWork).toSorted((a, b) => b.createdAt.localeCompare(a.createdAt))
  return newest ?? lastSeenFirst(found)[0]
}
