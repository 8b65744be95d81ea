/*
 * Turns the stored plans and the roadmap of a project into one list of timeline entries, then
 * counts, sums up and groups that list for display. Plans are matched to the project first, then
 * reduced to the latest copy of a row per key, and what remains gets its category from
 * classifyAction. Finished roadmap steps join as milestones before the whole is sorted. The
 * functions keep no state between calls, but grouping relies on a sorted list, because two of its
 * phases keep the order they are given.
 */
import type { PlanAction, ProjectPlan, ProjectPlanUpdate } from '../../../../../shared/ipc/project-plans.ts'
import type { ProjectRoadmap } from '../../../../../shared/roadmap/roadmap.ts'
import { oneLine } from '../../../../../shared/util/one-line.ts'
import { countOf } from '../../../../../shared/util/words.ts'

const MAX_MILESTONE_STEPS = 24
/** The kinds of an advisor's notes. */
const CTO_KINDS = ['decision', 'optimal-setup', 'best-practice', 'open-question']

export const CATEGORIES = ['cto', 'work', 'report', 'milestone'] as const
export type Category = (typeof CATEGORIES)[number]

export interface TimelineEntry {
  id: string
  /** An advisor's suggestion, finished work, a saved report, or a step or assessment of the roadmap. */
  category: Category
  badge: string
  state: 'Suggested' | 'Decided' | 'Completed' | 'Saved' | 'Done'
  status: 'open' | 'done'
  title: string
  summary?: string
  question?: string
  /** The ask that a suggestion came from. */
  context?: string
  /** The ask that explores a suggestion. */
  tryAsk?: string
  tryLabel?: string
  reportPath?: string
  /** The row of a project's plan that it was made from. */
  row?: Omit<ProjectPlanUpdate, 'ops'> & { key: string }
  /** In milliseconds; 0 when unknown. */
  timestamp: number
}

export interface TimelineProject {
  name: string
  repoKey: string
  path: string
}

/**
 * One match by path, repository or name is enough. A blank field of the target is skipped, so two
 * unknown values do not count as equal.
 */
function matchesProject(plan: ProjectPlan, target: TimelineProject): boolean {
  const path = target.path.trim()
  const repoKey = target.repoKey.trim()
  // Another folder can have the same name.
  const isElsewhere = path !== '' && plan.projectPath !== undefined && plan.projectPath !== path
  // Blanking the name turns off the last test below, while a plan from another folder can still
  // match by its repository.
  const name = isElsewhere ? '' : target.name.trim().toLowerCase()
  return (
    (path !== '' && (plan.projectPath === path || plan.projectId === `path:${path}`)) ||
    (repoKey !== '' && (plan.repoKey === repoKey || plan.projectId === `repo:${repoKey}`)) ||
    (name !== '' && (plan.projectName.trim().toLowerCase() === name || plan.projectId === `name:${name}`))
  )
}

/**
 * Leaves the key out for blank text instead of setting it to undefined, so the result can be
 * spread into an entry without adding an empty field.
 */
const optional = <Key extends string>(key: Key, text: string | undefined) =>
  (text?.trim() ? { [key]: oneLine(text) } : {}) as { [K in Key]?: string }

/** Returns null for a row that is not shown. */
export function classifyAction(plan: ProjectPlan, action: PlanAction): TimelineEntry | null {
  // The order of the tests matters: a row with a report path becomes a report even when an advisor
  // wrote it, and a row that fits none of the kinds is hidden.
  const { key, text, why, status, source, ctoKind = '', reportPath, doneEvidence } = action
  if (status === 'dropped') return null
  const { projectId, projectName, projectPath, repoKey } = plan
  const row = {
    projectId,
    projectName,
    ...(projectPath && { projectPath }),
    ...(repoKey && { repoKey }),
    key,
  }
  const id = action.id || key
  const timestamp = action.updatedAt || action.createdAt || 0
  // A report counts as done whatever the status of its row. Its time is that of creation first, so
  // a later change to the row does not move it up the list.
  if (reportPath || ctoKind === 'report')
    return {
      id: `report:${id}`,
      category: 'report',
      badge: 'Report',
      state: 'Saved',
      status: 'done',
      row,
      title: oneLine(text.replace(/^Review the report:\s*/, '')),
      ...optional('summary', why),
      ...(reportPath && { reportPath }),
      timestamp: action.createdAt || action.updatedAt || 0,
    }
  if (source === 'cto' || CTO_KINDS.includes(ctoKind)) {
    // Dropped rows are gone by now, so a status other than 'done' means that the suggestion still
    // waits.
    const isDecided = status === 'done'
    return {
      id: `cto:${id}`,
      category: 'cto',
      row,
      title: oneLine(text),
      timestamp,
      badge: oneLine(action.badge || 'CTO suggestion'),
      state: isDecided ? 'Decided' : 'Suggested',
      status: isDecided ? 'done' : 'open',
      ...optional('question', action.question),
      ...optional('context', why),
      ...(isDecided && optional('summary', doneEvidence)),
      ...(action.ask && { tryAsk: action.ask }),
      tryLabel: oneLine(action.tryLabel || 'Explore with Jarn'),
    }
  }
  if (source !== 'task' && ctoKind !== 'result') return null
  return {
    id: `work:${id}`,
    category: 'work',
    badge: 'Jarn work',
    state: 'Completed',
    status: 'done',
    row,
    title: oneLine(text),
    timestamp,
    ...optional('summary', why || doneEvidence),
  }
}

/**
 * Date.parse gives NaN for missing or malformed text. The 0 stands in for it, because a NaN would
 * break the sort.
 */
const timeOf = (iso: string | null | undefined) => Date.parse(iso ?? '') || 0
const byId = (a: TimelineEntry, b: TimelineEntry) => a.id.localeCompare(b.id)
const newestFirst = (a: TimelineEntry, b: TimelineEntry) => b.timestamp - a.timestamp

/**
 * Sorts before it cuts, so the 24 latest steps stay. These entries have no row, which is why their
 * status cannot be changed from the timeline.
 */
function milestonesOf({ phases, generated_at, project_summary }: ProjectRoadmap): TimelineEntry[] {
  const common = { category: 'milestone', badge: 'Milestone', state: 'Done', status: 'done' } as const
  const steps = phases
    .flatMap((phase) =>
      phase.steps
        .filter(({ status }) => status === 'done')
        .map((step) => ({
          ...common,
          id: `milestone:${phase.id}:${step.id}`,
          title: oneLine(step.title),
          ...optional('summary', phase.evidence.filter((line) => line.trim()).join(' · ')),
          timestamp: timeOf(step.done_at ?? generated_at),
        })),
    )
    .sort((a, b) => newestFirst(a, b) || byId(a, b))
    .slice(0, MAX_MILESTONE_STEPS)
  // The assessment is added after the cut, so a long roadmap can give 25 entries.
  if (!generated_at) return steps
  return [
    ...steps,
    {
      ...common,
      id: 'milestone:assessed',
      title: 'Roadmap assessed',
      timestamp: timeOf(generated_at),
      ...optional('summary', project_summary),
    },
  ]
}

/** What has happened on a project, the newest first. */
export function buildProjectTimeline(
  plans: readonly ProjectPlan[],
  project: TimelineProject,
  roadmap: ProjectRoadmap | null,
): TimelineEntry[] {
  // Keyed by the row's key, because several plans of the same project can hold a copy of one row.
  const latest = new Map<string, { plan: ProjectPlan; action: PlanAction; at: number }>()
  for (const plan of plans.filter((each) => matchesProject(each, project))) {
    for (const action of plan.actions) {
      const at = action.updatedAt || action.createdAt || 0
      // On equal times the later plan wins. The comparison also lets in a row without a time, as 0
      // >= 0. With copies of one row at 5 and 3, the one at 5 stays in either order.
      if (at >= (latest.get(action.key)?.at ?? 0)) latest.set(action.key, { plan, action, at })
    }
  }
  // Classifying after the latest copy is chosen lets a newer dropped copy hide an older open one.
  // The empty array removes rows that came back as null.
  const entries = [...latest.values()].flatMap(({ plan, action }) => classifyAction(plan, action) ?? [])
  // For equal times an open entry comes before a done one, and the id settles the rest, so the
  // order does not depend on that of the plans.
  return [...entries, ...(roadmap ? milestonesOf(roadmap) : [])].sort(
    (a, b) => newestFirst(a, b) || Number(a.status === 'done') - Number(b.status === 'done') || byId(a, b),
  )
}

export type TimelineCounts = Record<Category | 'all', number>

export function timelineCounts(entries: readonly TimelineEntry[]): TimelineCounts {
  const counts = { all: entries.length, cto: 0, work: 0, report: 0, milestone: 0 }
  for (const { category } of entries) counts[category]++
  return counts
}

/** "2 CTO decisions · 1 Jarn result" */
export function timelineSummary(entries: readonly TimelineEntry[]): string {
  // Milestones are named when there is nothing else to count: 2 decisions and 5 milestones give
  // the decisions alone, 5 milestones by themselves give the milestones.
  const { cto, work, report, milestone } = timelineCounts(entries)
  const parts = [
    cto > 0 && countOf(cto, 'CTO decision'),
    work > 0 && countOf(work, 'Jarn result'),
    report > 0 && countOf(report, 'report'),
  ].filter(Boolean)
  return parts.join(' · ') || (milestone > 0 ? countOf(milestone, 'milestone') : '')
}

export const PHASE_ORDER = ['Plan', 'Decide', 'Build', 'Check'] as const
type TimelinePhase = (typeof PHASE_ORDER)[number]

export interface TimelineGroup {
  phase: TimelinePhase
  entries: TimelineEntry[]
}

const PLANNING = /\b(?:roadmap assessed|architecture plan|define the first version)\b/i

/**
 * Work and reports both fall under Build. A milestone belongs to Plan by its id or by the wording
 * of its title, and otherwise to Check.
 */
function phaseForEntry({ id, category, title }: TimelineEntry): TimelinePhase {
  if (category === 'cto') return 'Decide'
  if (category !== 'milestone') return 'Build'
  return id === 'milestone:assessed' || id.startsWith('milestone:plan:') || PLANNING.test(title)
    ? 'Plan'
    : 'Check'
}

/** Lists suggestions that wait for the user before those that are decided. */
export function groupTimelineByPhase(entries: readonly TimelineEntry[]): TimelineGroup[] {
  // Map.groupBy makes new arrays, so the sorts below work in place without touching the caller's
  // list. Plan and Check keep the order they came in.
  const groups = Map.groupBy(entries, phaseForEntry)
  groups
    .get('Decide')
    ?.sort(
      (a, b) => Number(a.status === 'done') - Number(b.status === 'done') || newestFirst(a, b) || byId(a, b),
    )
  // At equal times the category decides by alphabet, which puts a report before work.
  groups.get('Build')?.sort((a, b) => newestFirst(a, b) || a.category.localeCompare(b.category) || byId(a, b))
  // Follows PHASE_ORDER rather than the order in which groups were made, and leaves out a phase
  // without entries.
  return PHASE_ORDER.flatMap((phase) => {
    const own = groups.get(phase)
    return own ? { phase, entries: own } : []
  })
}
