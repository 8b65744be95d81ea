import type { PlanDayFocus } from '../../../shared/daily/plan/plan-day-ask.ts'
import { normText } from '../../../shared/util/norm-text.ts'
import { countOf } from '../../../shared/util/words.ts'
import { agoPhrase, spokenSubject } from '../../projects/git/latest-commit-lines.ts'
import type { PlanDayEvent, PlanDayEvidence } from './evidence.ts'
import { meetingItem, type PlanItem, projectItems, questionItem, taskItem, toDoItem } from './items.ts'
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

const namesProject = (name: string, { projectName }: Pick<PlanItem, 'projectName'>): boolean =>
  name !== '' && normText(projectName).includes(normText(name.split('/').at(-1)!))

function focusBoost(item: PlanItem, { prs, ci, deploys, project }: PlanDayFocus): number {
  const isPr = item.key.startsWith('pr:')
  return (
    (prs && isPr ? 30 : 0) +
    (ci && isPr && item.text.includes('failing check') ? 30 : 0) +
    (deploys && (isPr || item.key === 'unpushed') ? 15 : 0) +
    (namesProject(project, item) ? 20 : 0)
  )
}

function focusNoteOf(
  { projects, prs }: PlanDayEvidence,
  items: readonly PlanItem[],
  focus: PlanDayFocus,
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
  const named = projects.find((project) => namesProject(focus.project, project))
  if (!named) return focus.project && `I found no recent work in ${focus.project}.`
  const hasWork = items.some(({ projectId }) => projectId === named.projectId)
  return hasWork ? '' : `Nothing is open in ${named.projectName}.`
}

function standingOf(project: ProjectSummary, now: number): string {
  const { branch, behind, upstream, lastCommitAt, lastSubject, statusSkipped } = project
  const subject = lastSubject && `: ${spokenSubject(lastSubject)}`
  return [
    branch ? `On ${branch}` : 'On no branch',
    lastCommitAt > 0 && `last commit ${agoPhrase(lastCommitAt, now)}${subject}`,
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
  const coming = calendar.events.find(({ start, busy }) => busy && start > now)
  const ranked = [
    ...evidence.tasks.map((task) => inProject(taskItem(task, now), ({ root }) => root === task.projectPath)),
    ...evidence.questions.map(questionItem),
    ...aims.toDos.map((toDo) => inProject(toDoItem(toDo), (project) => isAbout(project, toDo))),
    ...projects.flatMap((project) => projectItems(project, planOf(project), evidence)),
    ...(coming ? [meetingItem(coming, now)] : []),
  ].map((item) => ({
    ...item,
    score: item.score + focusBoost(item, focus) - (item.stale ? STALE_PENALTY : 0),
  }))
  const items = ranked.sort((a, b) => b.score - a.score)

  const shown = projects.map((project): BriefProject & { rank: number } => {
    const own = items.filter(({ projectId }) => projectId === project.projectId)
    const goal = goalFor(project, planOf(project), aims.goals, now)
    return {
      projectName: project.projectName,
      standing: standingOf(project, now),
      open: [...own.map(({ text }) => text.replace(/\.$/, '')), ...otherWork(project)],
      ...(goal && { goal }),
      ...(own[0] && { next: own[0] }),
      rank: own[0]?.score ?? 0,
    }
  })
  const savedGoals = aims.goals
    .filter((goal) => !projects.some((project) => isAbout(project, goal)))
    .map(({ text }) => text)
  return {
    items,
    onlyStale: items.length > 0 && items.every(({ stale }) => stale),
    thin: items.length + projects.length + savedGoals.length + calendar.events.length === 0,
    focusNote: focusNoteOf(evidence, items, focus),
    projects: shown.sort((a, b) => b.rank - a.rank),
    savedGoals,
    events: calendar.events,
    gaps: gapsOf(evidence),
    hasCalendar: calendar.state === 'read',
  }
}
