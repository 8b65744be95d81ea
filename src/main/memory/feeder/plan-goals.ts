/*
 * Compares the goals of project plans with the goal entries of the user model and returns the
 * operations that bring either side up to date. A goal and its entry are paired by a reference
 * made of the project id and the goal id. One direction turns plan goals into user model
 * operations; the other turns later changes of the model into plan updates. Both are pure
 * calculations on the lists they are given, so the caller has to apply the result.
 */
import { createHash } from 'node:crypto'
import { cleanUserModelText, EVIDENCE_MAX, type UserGoal } from '../../../shared/user-model/entry.ts'
import type { UserModel } from '../../../shared/user-model/fold.ts'
import type { UserModelOp } from '../../../shared/user-model/ops.ts'
import { presentFields } from '../../../shared/util/present.ts'
import type { Owned } from './task-ops.ts'

interface PlanGoal extends Owned {
  id: string
  text: string
  status: 'open' | 'done' | 'dropped'
  /** "stated" when the user stated it. */
  source: string
  confirmed: boolean
  evidence?: string
  dueAt?: number
  updatedAt: number
}

export interface MirroredPlan {
  projectId: string
  projectName: string
  projectPath?: string
  goals: PlanGoal[]
}

type PlanOp =
  { op: 'setGoalStatus'; goalId: string; status: 'done' | 'dropped' } | { op: 'confirmGoal'; goalId: string }

interface PlanUpdate extends Omit<MirroredPlan, 'goals'> {
  ops: PlanOp[]
}

/** The project id is hashed, because it may be longer than a reference. */
const planGoalRef = (projectId: string, goalId: string) =>
  `plan:${createHash('sha256').update(projectId).digest('hex').slice(0, 16)}:${goalId}`

/**
 * Entries without a reference share the key undefined, which no lookup uses, because planGoalRef
 * returns a string.
 */
const goalsByRef = ({ goals }: UserModel) => new Map(goals.map((entry) => [entry.sourceRef, entry]))

function goalOps({ projectId, projectName }: MirroredPlan, goal: PlanGoal, entry?: UserGoal): UserModelOp[] {
  const text = cleanUserModelText(goal.text)
  // A goal whose text is empty after cleaning changes nothing, not even an entry that it already
  // has.
  if (!text) return []
  if (goal.status !== 'open') {
    // A finished goal closes an open entry and does nothing else. One that was finished before it
    // had an entry is not added, and a second run finds the entry closed and returns nothing.
    if (entry?.status !== 'open') return []
    const { id } = entry
    return [
      goal.status === 'done'
        ? { op: 'complete', id, evidence: 'done in the project plan' }
        : { op: 'drop', id },
    ]
  }

  const source = goal.source === 'stated' ? 'stated' : 'plan'
  const add = {
    op: 'add',
    kind: 'goal',
    text,
    source,
    projectId,
    sourceRef: planGoalRef(projectId, goal.id),
  } as const
  if (!entry) {
    const evidence =
      cleanUserModelText(goal.evidence, EVIDENCE_MAX) || `goal for ${cleanUserModelText(projectName, 60)}`
    return [{ ...add, confirmed: goal.confirmed, evidence, ...presentFields({ dueAt: goal.dueAt }) }]
  }

  const isOpen = entry.status === 'open'
  // The later change wins, and a tie leaves the entry closed: for an entry dropped at 100, a goal
  // updated at 100 stays dropped, and one updated at 101 is revived.
  const revived = !isOpen && goal.updatedAt > entry.updatedAt
  if (entry.status === 'dropped' && !revived) return []
  const ops: UserModelOp[] = []
  // A stated goal comes back through a new "add" with the same reference, any other through
  // "confirm", and then only if the plan has it confirmed.
  if (revived && source === 'stated') ops.push(add)
  else if (goal.confirmed && (revived || (isOpen && !entry.confirmed)))
    ops.push({ op: 'confirm', id: entry.id })
  // First, so that a revived goal's "add" finds the old entry under the new text.
  if (text !== entry.text) ops.unshift({ op: 'update', id: entry.id, text })
  return ops
}

export function planGoalOps(plans: readonly MirroredPlan[], model: UserModel): UserModelOp[] {
  const entries = goalsByRef(model)
  return plans.flatMap((plan) =>
    plan.goals.flatMap((goal) => goalOps(plan, goal, entries.get(planGoalRef(plan.projectId, goal.id)))),
  )
}

/** The changes that the user model made to plan goals after the plans did. */
export function planUpdatesFromModel(model: UserModel, plans: readonly MirroredPlan[]): PlanUpdate[] {
  const entries = goalsByRef(model)
  return plans.flatMap(({ projectId, projectName, projectPath, goals }) => {
    const ops = goals.flatMap(({ id: goalId, status, confirmed, updatedAt }): PlanOp[] => {
      const entry = entries.get(planGoalRef(projectId, goalId))
      // The entry must be strictly newer than the goal, so on a tie the plan keeps its state.
      // Goals that the plan has already closed are left as they are.
      if (!entry || entry.updatedAt <= updatedAt || entry.evicted || status !== 'open') return []
      if (entry.status !== 'open') return [{ op: 'setGoalStatus', goalId, status: entry.status }]
      return entry.confirmed && !confirmed ? [{ op: 'confirmGoal', goalId }] : []
    })
    // A plan without operations is left out of the result altogether.
    return ops.length > 0 ? { projectId, projectName, ...presentFields({ projectPath }), ops } : []
  })
}
