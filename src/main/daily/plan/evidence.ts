import type { ProjectPlan } from '../../../shared/ipc/project-plans.ts'
import type { MailboxMessage } from '../../../shared/mailbox/messages.ts'
import type { ProjectNames } from '../../../shared/memory/project.ts'
import type { ProjectRoadmap } from '../../../shared/roadmap/roadmap.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import type { LocalEvent } from '../../connectors/local/calendar/event-rows.ts'
import type { Reminder } from '../../connectors/local/calendar/read-reminders.ts'
import type { PrSummary } from '../../projects/github/pull-request.ts'
import type { PlanDayProjects } from './projects/gather-projects.ts'
import type { ProjectSummary } from './projects/project-summary.ts'

const WEEK_MS = 7 * 86_400_000
const TASKS_MAX = 10
const QUESTIONS_MAX = 5
const EVENTS_MAX = 20
const REMINDERS_MAX = 10
const PR_PROJECTS_MAX = 5
const PLAN_DAY_BUDGETS = { projects: 6500, calendar: 3000, reminders: 3000, memory: 2000, prs: 6000 }

export type PlanDayTask = Pick<BackgroundTask, 'id' | 'title' | 'projectPath' | 'updatedAt' | 'question'> & {
  status: 'paused' | 'failed' | 'waiting_for_input'
}
export type PlanDayEvent = Pick<
  LocalEvent,
  'title' | 'start' | 'end' | 'allDay' | 'busy' | 'attendees' | 'video'
>

export interface PlanDayCalendar {
  events: readonly PlanDayEvent[]
  /** "none" where the system has no calendar or the user has disconnected it. After "failed", the day may hold more than is known. */
  state: 'read' | 'failed' | 'none'
}

export interface SavedGoal extends ProjectNames {
  text: string
  /** The user stated or confirmed it. */
  stated: boolean
}

export interface SavedToDo extends SavedGoal {
  id: string
}

/** What the user wants to reach and has to do, as Jarn remembers it. */
export interface SavedAims {
  goals: readonly SavedGoal[]
  toDos: readonly SavedToDo[]
}

/** Everything that a plan for the day is made from. */
export interface PlanDayEvidence {
  now: number
  projects: readonly ProjectSummary[]
  /** How many projects took too long to read. */
  unreadProjects: number
  /** The user's open pull requests by project id. Absent when they were not asked for or could not be read. */
  prs?: ReadonlyMap<string, readonly PrSummary[]>
  /** Background tasks that wait for the user. */
  tasks: readonly PlanDayTask[]
  /** Questions of work other than background tasks. */
  questions: readonly Pick<MailboxMessage, 'id' | 'taskId' | 'text'>[]
  plans: readonly ProjectPlan[]
  roadmaps: readonly ProjectRoadmap[]
  aims: SavedAims
  calendar: PlanDayCalendar
  /** The open ones that are due today come first, and then those of the last days. */
  reminders: readonly Reminder[]
}

interface PlanDaySources {
  projects(): Promise<PlanDayProjects>
  calendar(from: number, to: number): Promise<PlanDayCalendar>
  /** The open reminders that are due before this time. */
  reminders(before: number): Promise<readonly Reminder[]>
  aims(): Promise<SavedAims>
  tasks(): readonly BackgroundTask[]
  openQuestions(): readonly MailboxMessage[]
  plans(): readonly ProjectPlan[]
  roadmaps(): readonly ProjectRoadmap[]
  /** Null when they can't be read. */
  pullRequests(root: string): Promise<readonly PrSummary[] | null>
  now?(): number
}

/** Resolves with the fallback when a source fails or takes too long. */
const timedSource = <Value>(
  name: string,
  work: () => Promise<Value>,
  limitMs: number,
  fallback: Value,
): Promise<Value> =>
  settledWithin(
    async () => {
      try {
        return await work()
      } catch (error) {
        console.warn(`[jarn-plan] the ${name} could not be read:`, error)
        return fallback
      }
    },
    limitMs,
    fallback,
    () => console.warn(`[jarn-plan] the ${name} took longer than ${limitMs} ms`),
  )

const isWaiting = (task: BackgroundTask): task is BackgroundTask & PlanDayTask =>
  ['paused', 'failed', 'waiting_for_input'].includes(task.status)

/** The start of the day, and of the next one: a day with a change of clocks has 23 or 25 hours. */
function dayOf(now: number): [from: number, to: number] {
  const from = new Date(now)
  from.setHours(0, 0, 0, 0)
  const to = new Date(from)
  to.setDate(to.getDate() + 1)
  return [from.getTime(), to.getTime()]
}

/** Gathers what a plan for the day is made from. Never rejects: what can't be read in time is left out. */
export async function gatherPlanDayEvidence(
  sources: PlanDaySources,
  { withPullRequests = false } = {},
): Promise<PlanDayEvidence> {
  const now = (sources.now ?? Date.now)()
  const [dayStart, dayEnd] = dayOf(now)
  const noProjects: PlanDayProjects = { projects: [], scanned: 0, timedOut: 0 }
  const unread: PlanDayCalendar = { events: [], state: 'failed' }
  const [{ projects, timedOut }, calendar, reminders, aims] = await Promise.all([
    timedSource('projects', sources.projects, PLAN_DAY_BUDGETS.projects, noProjects),
    timedSource('calendar', () => sources.calendar(dayStart, dayEnd), PLAN_DAY_BUDGETS.calendar, unread),
    timedSource('reminders', () => sources.reminders(dayEnd), PLAN_DAY_BUDGETS.reminders, []),
    timedSource('memory', sources.aims, PLAN_DAY_BUDGETS.memory, { goals: [], toDos: [] }),
  ])

  async function readPullRequests() {
    const lists = await Promise.all(
      projects.slice(0, PR_PROJECTS_MAX).map(async ({ projectId, root, repoSlug }) => {
        const prs = repoSlug ? await sources.pullRequests(root).catch(() => null) : null
        return prs ? ([[projectId, prs]] as const) : []
      }),
    )
    const known = lists.flat()
    return known.length > 0 ? new Map(known) : undefined
  }
  const prs = withPullRequests
    ? await timedSource('pull requests', readPullRequests, PLAN_DAY_BUDGETS.prs, undefined)
    : undefined

  return {
    now,
    projects,
    unreadProjects: timedOut,
    ...(prs && { prs }),
    tasks: sources
      .tasks()
      .filter(isWaiting)
      .filter(({ updatedAt }) => now - Date.parse(updatedAt) <= WEEK_MS)
      .slice(0, TASKS_MAX),
    questions: sources
      .openQuestions()
      .filter(({ taskId, text }) => text.trim() && !taskId.startsWith('background:'))
      .slice(0, QUESTIONS_MAX),
    plans: sources.plans(),
    roadmaps: sources.roadmaps(),
    aims,
    calendar: {
      ...calendar,
      events: calendar.events.filter(({ end }) => end > now).slice(0, EVENTS_MAX),
    },
    reminders: [
      ...reminders.filter(({ due }) => due >= dayStart),
      ...reminders.filter(({ due }) => due < dayStart && now - due <= WEEK_MS).reverse(),
    ].slice(0, REMINDERS_MAX),
  }
}
