/*
 * Turns the services of the app into one plan for the day. briefOf hands them as sources to the
 * gathering of evidence, which puts a time limit on the slow ones, and makes a brief of the
 * result. planDay words that brief as a spoken line and a card, while openItems takes just its
 * items. The two differ in their focus and in the guard that decides which folders may be read. No
 * plan is kept between calls, so each call reads its sources anew.
 */
import { openFoldersOf } from '../../../shared/coding/open-folders.ts'
import type { PlanCard } from '../../../shared/daily/plan/plan-card.ts'
import { NO_FOCUS, type PlanDayFocus, planDayFocus } from '../../../shared/daily/plan/plan-day-ask.ts'
import { asMemoryRecords, isCurrent, isStatement } from '../../../shared/memory/item.ts'
import type { ProjectRoadmap } from '../../../shared/roadmap/roadmap.ts'
import { activeUserTasks, openUserGoals } from '../../../shared/user-model/views.ts'
import type { ReadCalendar } from '../../connectors/local/calendar/read-calendar.ts'
import type { ReadReminders } from '../../connectors/local/calendar/read-reminders.ts'
import type { Terminals } from '../../desktop/terminals/install.ts'
import type { TaskMailbox } from '../../mailbox/task-mailbox.ts'
import type { Memory } from '../../memory/install.ts'
import type { Projects } from '../../projects/install.ts'
import type { ProjectKnowledge } from '../../projects/install-knowledge.ts'
import type { PlanStore } from '../../projects/plans/plan-store.ts'
import type { BlockedFolders } from '../../safety/blocked-folders/blocked-folders.ts'
import type { BackgroundTaskManager } from '../../tasks/contract/task-manager.ts'
import { buildPlanBrief, type PlanBrief } from './brief.ts'
import { gatherPlanDayEvidence, type PlanDayCalendar, type SavedAims } from './evidence.ts'
import { goalInMemory } from './project-goal.ts'
import { gatherPlanDayProjects } from './projects/gather-projects.ts'
import { summarizeRepo } from './projects/project-summary.ts'
import { planDayCard, planDaySpoken } from './texts.ts'

/**
 * Tested on remembered statements alone, since the goals of the user model are goals already. "The
 * user wants to launch the shop" passes, and so does "The main goal is to learn Italian"; "wants
 * to learn Italian" does not, because "learn" is not among the verbs.
 */
const GOAL_RE =
  /\b(?:goals?|aims? (?:is|to)|(?:wants?|hopes?|plans?) to (?:launch|ship|release|finish|publish|reach|build))\b/i
/** The other tasks mirror Jarn's own work, which the plan reads itself. */
const OWN_TASKS: readonly string[] = ['stated', 'reflection', 'activity']

interface DayPlanDeps {
  homeFolder: string
  terminals: Pick<Terminals, 'getActiveWorkContext'>
  projects: Pick<Projects, 'registered' | 'guarded' | 'opened' | 'git'>
  projectKnowledge: Pick<ProjectKnowledge, 'records' | 'pullRequests'>
  blockedFolders: Pick<BlockedFolders, 'isBlockedPath'>
  /** Absent where the system has no calendar. */
  readCalendar?: ReadCalendar
  /** The reminders belong to the calendar, with which the user disconnects them. */
  readReminders?: ReadReminders
  isCalendarDisconnected(): boolean
  memory: Pick<Memory, 'scope' | 'snapshot' | 'userModel'>
  mailbox: Pick<TaskMailbox, 'openQuestions'>
  /**
   * Passed on as a bare function and called on another object, so it must not depend on its own
   * "this".
   */
  tasks: BackgroundTaskManager['list']
  getPlans(): Pick<PlanStore, 'list'> | null
  roadmaps(): readonly ProjectRoadmap[]
}

export interface PlanAnswer {
  /** What is said of the plan, at most 24 words. */
  spoken: string
  card: PlanCard
}

export type DayPlan = ReturnType<typeof createDayPlan>

/** Plans the user's day from their projects, open work, goals and appointments. */
export function createDayPlan(deps: DayPlanDeps) {
  const { homeFolder, terminals, projects, projectKnowledge, blockedFolders, readCalendar, memory } = deps
  const { records, pullRequests } = projectKnowledge

  // An empty list alone could mean a free day, so the state tells whether the calendar was read.
  // Events marked as off are dropped.
  async function calendar(from: number, to: number): Promise<PlanDayCalendar> {
    if (!readCalendar || deps.isCalendarDisconnected()) return { events: [], state: 'none' }
    const read = await readCalendar(from, to)
    if (!read.ok) return { events: [], state: 'failed' }
    return { events: read.events.filter(({ isOff }) => !isOff), state: 'read' }
  }

  async function aims(): Promise<SavedAims> {
    // Without a scope, neither the snapshot nor the user model is read.
    if ((await memory.scope()) === null) return { goals: [], toDos: [] }
    const [{ items }, model] = await Promise.all([memory.snapshot(), memory.userModel.get()])
    const remembered = asMemoryRecords(items).filter(
      (item) => isStatement(item) && isCurrent(item) && GOAL_RE.test(item.text),
    )
    // Goals of the user model come before those in memory. The two are not compared here, so one
    // goal can stand in both. Empty project fields are left out rather than set.
    return {
      goals: [
        ...openUserGoals(model).map(({ text, projectId, confirmed, source }) => ({
          text,
          stated: confirmed || source === 'stated',
          ...(projectId && { projectId }),
        })),
        ...remembered.map(({ text, entities: { project, projectId }, source }) => ({
          text: goalInMemory(text),
          stated: source === 'explicit',
          ...(project && { project }),
          ...(projectId && { projectId }),
        })),
      ],
      toDos: activeUserTasks(model)
        .filter(({ source }) => OWN_TASKS.includes(source))
        .map((task) => ({ ...task, stated: task.confirmed || task.source === 'stated' })),
    }
  }

  // Null means that no repository was found or the listing failed; an empty list means that the
  // user has no open pull request there.
  async function readPullRequests(root: string) {
    const repo = await pullRequests.repositoryOf(root)
    const found = repo ? await pullRequests.list(repo, 'open', '@me') : undefined
    return found?.ok ? found.prs : null
  }

  // The time of the evidence goes along with the brief, so the spoken line is worded for the
  // moment from which the evidence was judged, even when reading took seconds.
  async function briefOf(
    focus: PlanDayFocus,
    guarded: Projects['opened'],
  ): Promise<PlanBrief & { now: number }> {
    const evidence = await gatherPlanDayEvidence(
      {
        calendar,
        // A system without reminders and a disconnected calendar both give an empty list, not a
        // failure.
        reminders: async (before) =>
          deps.isCalendarDisconnected() ? [] : ((await deps.readReminders?.(before)) ?? []),
        aims,
        pullRequests: readPullRequests,
        roadmaps: deps.roadmaps,
        tasks: deps.tasks,
        projects: () =>
          gatherPlanDayProjects({
            homeFolder,
            guarded,
            isBlockedPath: blockedFolders.isBlockedPath,
            workContextPaths: async () => openFoldersOf(await terminals.getActiveWorkContext()),
            // A project can be in both lists, and records without a folder add nothing.
            knownPaths: () => [
              ...records.list().flatMap(({ folder }) => folder ?? []),
              ...projects.registered().map(({ projectPath }) => projectPath),
            ],
            read: (repository, now) => summarizeRepo(projects.git.reads, repository, now),
          }),
        openQuestions: () => deps.mailbox.openQuestions(),
        // Without a plan store, the day is planned from the other sources.
        plans: () => deps.getPlans()?.list() ?? [],
      },
      { withPullRequests: focus.prs || focus.ci },
    )
    return { ...buildPlanBrief(evidence, focus), now: evidence.now }
  }

  return {
    async planDay(ask: string): Promise<PlanAnswer> {
      const brief = await briefOf(planDayFocus(ask), projects.guarded)
      const spoken = planDaySpoken(brief, brief.now)
      return { spoken, card: planDayCard(brief, spoken) }
    },
    /** What there is to do, without an ask of the user: no folder is read that would raise a system prompt. */
    openItems: async () => (await briefOf(NO_FOCUS, projects.opened)).items,
  }
}
