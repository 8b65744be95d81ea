import type { PlanDayFocus } from '../../../shared/daily/plan/plan-day-ask.ts'
import { normText } from '../../../shared/util/norm-text.ts'
import { countOf } from '../../../shared/util/words.ts'
import { agoPhrase, spokenSubject } from '../../projects/git/latest-commit-lines.ts'
import type { PlanDayEvent, PlanDayEvidence } from './evidence.ts'
import {
  meetingItem,
  type PlanItem,
  projectItems,
  questionItem,
  reminderItem,
  SOON_SCORE,
  taskItem,
  toDoItem,
} from './items.ts'
import { goalFor, isAbout, type ProjectGoal } from './project-goal.ts'
import type { ProjectSummary } from './projects/project-summary.ts'

export interface BriefProject {
  projectName: string
  /** Where the project stands, in one text. */
  standing: string
  open: string[]
  goal?: ProjectGoal
  next?: PlanItem
}

/** What the texts of the plan are written from. */
export interface PlanBrief {
  /** What to do first comes first. */
  items: PlanItem[]
  /** Only work that was left behind is open. */
  onlyStale: boolean
  /** Too little is known for a plan. */
  thin: boolean
  /** A sentence about what the ask singled out, or empty. */
  focusNote: string
  /** The project to start with comes first. */
  projects: BriefProject[]
  /** Goals of no listed project. */
  savedGoals: string[]
  events: readonly PlanDayEvent[]
  /** What could not be read, in whole sentences. */
  gaps: string[]
  hasCalendar: boolean
}

const STALE_PENALTY = 50

/** The projects that an ask means by a name: "shop" is "shop-api" only when there is no "shop". */
function projectsNamed(name: string, projects: readonly ProjectSummary[]): readonly ProjectSummary[] {
  const wanted = normText(name.split('/').at(-1)!)
  if (!wanted) return []
  const same = projects.filter(({ projectName }) => normText(projectName) === wanted)
  const similar = projects.filter(({ projectName }) => ` ${normText(projectName)} `.includes(` ${wanted} `))
  return same.length > 0 ? same : similar
}

function focusBoost(item: PlanItem, { prs, ci, deploys }: PlanDayFocus, isNamed: boolean): number {
  const isPr = item.key.startsWith('pr:')
  return (
    (prs && isPr ? 30 : 0) +
    (ci && isPr && item.text.includes('failing check') ? 30 : 0) +
    (deploys && (isPr || item.key === 'unpushed') ? 15 : 0) +
    (isNamed ? 20 : 0)
  )
}

function focusNoteOf(
  { prs }: PlanDayEvidence,
  items: readonly PlanItem[],
  focus: PlanDayFocus,
  [named]: readonly ProjectSummary[],
): string {
  const wantsPrs = focus.prs || focus.ci
  if (wantsPrs && !prs) return "I couldn't read your pull requests."
  if (wantsPrs && prs) {
    const open = [...prs.values()].flat()
    const failing = open.filter(({ checks }) => checks.some(({ bucket }) => bucket === 'fail'))
    return focus.ci
      ? `${failing.length || 'No'} open pull request${failing.length === 1 ? ' has' : 's have'} a failing check.`
      : `You have ${open.length === 0 ? 'no open pull requests' : countOf(open.length, 'open pull request')}.`
  }
  if (!named) return focus.project && `I found no recent work in ${focus.project}.`
  const hasWork = items.some(({ projectId }) => projectId === named.projectId)
  return hasWork ? '' : `Nothing is open in ${named.projectName}.`
}

function standingOf(project: ProjectSummary, now: number): string {
  const { branch, behind, upstream, lastCommitAt, lastSubject, statusSkipped } = project
  if (lastCommitAt === 0) return 'No commits yet'
  const subject = lastSubject && `: ${spokenSubject(lastSubject)}`
  return [
    branch ? `On ${branch}` : 'On no branch',
    `last commit ${agoPhrase(lastCommitAt, now)}${subject}`,
    behind > 0 && `${countOf(behind, 'commit')} behind ${upstream}`,
    statusSkipped && 'changed files not checked',
  ]
    .filter(Boolean)
    .join(', ')
}

const otherWork = ({ activeBranches, otherCheckouts }: ProjectSummary): string[] => [
  ...otherCheckouts.map(({ name, branch }) => `Work in the folder ${name}${branch && `, on ${branch}`}`),
  ...activeBranches.map((branch) => `Work on the branch ${branch}`),
]

const gapsOf = ({ calendar, unreadProjects }: PlanDayEvidence): string[] => [
  ...(calendar.state === 'failed'
    ? ["I couldn't read your calendar, so today's appointments may be missing."]
    : []),
  ...(unreadProjects > 0
    ? [`${countOf(unreadProjects, 'project')} took too long to read and may be missing.`]
    : []),
]

/**
 * A roadmap, an advisor and the user may name the same work, which is listed once. Two questions with the same text
 * are both listed.
 */
function withoutRepeats(items: readonly PlanItem[]): PlanItem[] {
  const nameOf = ({ projectId, key, text, blocking }: PlanItem) =>
    `${projectId}: ${blocking ? key : normText(text)}`
  const names = items.map(nameOf)
  return items.filter((_, index) => names.indexOf(names[index]!) === index)
}

/** Decides what the day's plan says: what comes first, and where each project stands. */
export function buildPlanBrief(evidence: PlanDayEvidence, focus: PlanDayFocus): PlanBrief {
  const { now, projects, plans, aims, calendar } = evidence
  const planOf = ({ projectId, root, repoSlug }: ProjectSummary) =>
    plans.find(
      (plan) =>
        plan.projectId === projectId ||
        plan.projectPath === root ||
        (repoSlug !== '' && plan.repoKey === repoSlug),
    )

  /** An item about a listed project belongs to it. */
  const inProject = (item: PlanItem, about: (project: ProjectSummary) => boolean): PlanItem => {
    const { projectId = '', projectName = '' } = projects.find(about) ?? {}
    return { ...item, projectId, projectName }
  }
  const inTasks = new Set(evidence.tasks.map(({ title }) => normText(title)))
  const toDos = aims.toDos.filter(({ text }) => !inTasks.has(normText(text)))
  const named = projectsNamed(focus.project, projects)
  const isNamed = ({ projectId }: PlanItem) => named.some((project) => project.projectId === projectId)
  const coming = calendar.events.find(({ start, busy }) => busy && start > now)
  const ranked = [
    ...evidence.tasks.map((task) => inProject(taskItem(task, now), ({ root }) => root === task.projectPath)),
    ...evidence.questions.map(questionItem),
    ...evidence.reminders.map((reminder) => reminderItem(reminder, now)),
    ...toDos.map((toDo) => inProject(toDoItem(toDo), (project) => isAbout(project, toDo))),
    ...projects.flatMap((project) => projectItems(project, planOf(project), evidence)),
    ...(coming ? [meetingItem(coming, now)] : []),
  ].map((item) => ({
    ...item,
    score: item.score + focusBoost(item, focus, isNamed(item)) - (item.stale ? STALE_PENALTY : 0),
  }))
  /** Only an appointment that is about to start comes before the project that the user wants to work on. */
  const leads = (item: PlanItem) => isNamed(item) || item.score >= SOON_SCORE
  const items = withoutRepeats(
    ranked.sort((a, b) => Number(leads(b)) - Number(leads(a)) || b.score - a.score),
  )

  const shown = projects.map((project): BriefProject & { rank: number } => {
    const own = items.filter(({ projectId }) => projectId === project.projectId)
    const goal = goalFor(project, planOf(project), aims.goals, now)
    return {
      projectName: project.projectName,
      standing: standingOf(project, now),
      open: [...own.map(({ text }) => text.replace(/\.$/, '')), ...otherWork(project)],
      ...(goal && { goal }),
      ...(own[0] && { next: own[0] }),
      rank: own[0] ? items.length - items.indexOf(own[0]) : 0,
    }
  })
  const otherGoals = aims.goals.filter((goal) => !projects.some((project) => isAbout(project, goal)))
  const savedGoals = [...new Map(otherGoals.map(({ text }) => [normText(text), text])).values()]
  return {
    items,
    onlyStale: items.length > 0 && items.every(({ stale }) => stale),
    thin: items.length + projects.length + savedGoals.length + calendar.events.length === 0,
    focusNote: focusNoteOf(evidence, items, focus, named),
    projects: shown.sort((a, b) => b.rank - a.rank),
    savedGoals,
    events: calendar.events,
    gaps: gapsOf(evidence),
    hasCalendar: calendar.state === 'read',
  }
}
