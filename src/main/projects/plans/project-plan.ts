/*
 * Defines the limits and the valid shape of a plan, both for a new one and for one read back from
 * disk. Reading builds on the empty plan, so both get the same version and the same cuts to id and
 * names. Malformed rows are left out one by one, so a bad goal doesn't cost the whole plan.
 */
import type { PlanAction, PlanGoal, PlanStatus, ProjectPlan } from '../../../shared/ipc/project-plans.ts'
import { asObject, numberOr, textOr } from '../../../shared/util/json.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { objectsOf, presentFields } from '../../../shared/util/present.ts'

const VERSION = 1
/**
 * The schema for page updates has the same limit, so ids from pages aren't cut. A cut id would no
 * longer equal the one that PlanStore looks up.
 */
const ID_CHARS = 600
const NAME_CHARS = 120
const REPO_CHARS = 200
const GOALS_MAX = 30
export const ACTIONS_MAX = 200
export const SUPPRESSED_MAX = 100

export const isPlanStatus = (status: unknown): status is PlanStatus =>
  status === 'open' || status === 'done' || status === 'dropped'

export const emptyPlan = (
  { projectId, projectName, projectPath, repoKey }: Partial<ProjectPlan> & { projectId: string },
  updatedAt: number,
): ProjectPlan => ({
  version: VERSION,
  projectId: projectId.slice(0, ID_CHARS),
  projectName: oneLine(projectName ?? '', NAME_CHARS),
  ...presentFields({ projectPath, repoKey: oneLine(repoKey ?? '', REPO_CHARS) }),
  goals: [],
  actions: [],
  suppressed: [],
  updatedAt,
})

/** A stored plan without its malformed rows; null when it names no project. */
export function storedPlan(value: unknown): ProjectPlan | null {
  const stored = asObject(value)
  const projectId = textOr(stored?.projectId, '')
  const projectName = textOr(stored?.projectName, undefined)
  if (!stored || !projectId || projectName === undefined) return null
  const hasTexts = (row: Record<string, unknown>, ...names: string[]) =>
    names.every((name) => typeof row[name] === 'string') && isPlanStatus(row.status)
  const rows = (list: unknown, ...names: string[]) =>
    objectsOf(list).filter((row) => hasTexts(row, ...names)) as unknown[]
  // Other stored fields, such as the account, aren't taken over; PlanStore reads that one itself.
  // Goals and actions keep their first rows, but suppressed keeps its last, because new keys are
  // appended.
  return {
    ...emptyPlan(
      {
        projectId,
        projectName,
        projectPath: textOr(stored.projectPath, undefined),
        repoKey: textOr(stored.repoKey, undefined),
      },
      numberOr(stored.updatedAt, 0),
    ),
    goals: (rows(stored.goals, 'id', 'text', 'source') as PlanGoal[]).slice(0, GOALS_MAX),
    actions: (rows(stored.actions, 'id', 'key', 'text') as PlanAction[]).slice(0, ACTIONS_MAX),
    suppressed: (Array.isArray(stored.suppressed) ? stored.suppressed : [])
      .filter((key) => typeof key === 'string')
      .slice(-SUPPRESSED_MAX),
  }
}
