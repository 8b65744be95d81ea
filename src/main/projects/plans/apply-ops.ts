/*
 * Runs a list of ops over a plan, one after another, and builds new objects instead of changing
 * those passed in. Each op finds its row by key or id; an op that names an unknown goal or action,
 * or brings no usable text or status, leaves the rows as they are. Row times and the plan's time
 * move only when content differs, which PlanStore relies on to skip saving.
 */
import { randomUUID } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import type { PlanAction, PlanGoal, PlanOp, ProjectPlan } from '../../../shared/ipc/project-plans.ts'
import { normText } from '../../../shared/util/norm-text.ts'
import { presentFields } from '../../../shared/util/present.ts'
import { ACTIONS_MAX, isPlanStatus, SUPPRESSED_MAX } from './project-plan.ts'

/** Replaces the row when something other than its time differs. */
function replaced<Row extends { id: string; updatedAt: number }>(
  rows: readonly Row[],
  row: Row,
  now: number,
): readonly Row[] {
  // Callers pass the row with its old updatedAt, so the comparison sees only a difference in
  // content.
  return rows.map((old) =>
    old.id === row.id && !isDeepStrictEqual(old, row) ? { ...row, updatedAt: now } : old,
  )
}

/** Drops finished rows first, and of these the oldest. */
function withinLimit(actions: readonly PlanAction[]): PlanAction[] {
  const excess = actions.length - ACTIONS_MAX
  if (excess <= 0) return [...actions]
  // Open rows rank last, so they go only when no finished ones are left. With 200 open rows and a
  // new open one, all ranks tie, and the stable sort drops the first in the list.
  const rank = ({ status, updatedAt }: PlanAction) =>
    status === 'open' ? Number.MAX_SAFE_INTEGER : updatedAt
  const dropped = new Set([...actions].sort((a, b) => rank(a) - rank(b)).slice(0, excess))
  return actions.filter((action) => !dropped.has(action))
}

function upsertAction(
  actions: readonly PlanAction[],
  { op: _op, key, ...sent }: { op: string; key: string } & Record<string, string>,
  now: number,
): readonly PlanAction[] {
  const known = actions.find((action) => action.key === key)
  const { status, text, ...fields } = sent
  if (!text?.trim()) return actions
  // The sent fields come first so that they can't override the id or the times. Nothing else is
  // copied from the known row: a badge that isn't sent again is gone, while doneEvidence is
  // carried over.
  const action: PlanAction = {
    ...presentFields(fields),
    key,
    text,
    // What the user has dropped or done doesn't open again because its writer lists it again.
    status: isPlanStatus(status) ? status : (known?.status ?? 'open'),
    ...(known?.doneEvidence && !fields.doneEvidence && { doneEvidence: known.doneEvidence }),
    id: known?.id ?? randomUUID(),
    createdAt: known?.createdAt ?? now,
    updatedAt: known?.updatedAt ?? now,
  }
  return known ? replaced(actions, action, now) : withinLimit([...actions, action])
}

const withGoal = (plan: ProjectPlan, id: string, change: Partial<PlanGoal>, now: number): ProjectPlan => {
  const goal = plan.goals.find((each) => each.id === id)
  return goal ? { ...plan, goals: [...replaced(plan.goals, { ...goal, ...change }, now)] } : plan
}

function applyOp(plan: ProjectPlan, op: PlanOp, now: number): ProjectPlan {
  switch (op.op) {
    case 'upsertAction':
      return { ...plan, actions: [...upsertAction(plan.actions, op, now)] }
    case 'setActionStatus': {
      const action = plan.actions.find(({ key }) => key === op.key)
      if (!action || !isPlanStatus(op.status)) return plan
      const next = { ...action, status: op.status, ...presentFields({ doneEvidence: op.evidence }) }
      return { ...plan, actions: [...replaced(plan.actions, next, now)] }
    }
    case 'setGoalStatus': {
      const goal = plan.goals.find(({ id }) => id === op.goalId)
      const key = goal && op.status === 'dropped' ? [normText(goal.text)] : []
      // This builds a new array even when no key is added; the deep comparison in applyOps still
      // recognises an unchanged plan. Past the limit the oldest keys go.
      const suppressed = [...new Set([...plan.suppressed, ...key])].slice(-SUPPRESSED_MAX)
      return { ...withGoal(plan, op.goalId, { status: op.status }, now), suppressed }
    }
    case 'confirmGoal':
      return withGoal(plan, op.goalId, { confirmed: true }, now)
  }
}

/** The plan after the changes; the same object when they change nothing. */
export function applyOps(plan: ProjectPlan, ops: readonly PlanOp[], now: number): ProjectPlan {
  const next = ops.reduce((changed, op) => applyOp(changed, op, now), plan)
  return isDeepStrictEqual(next, plan) ? plan : { ...next, updatedAt: now }
}
