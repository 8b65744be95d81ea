/*
 * Defines what a valid task ledger is, and decides how the current, parked and completed ledgers
 * of a session change when another one arrives. Stored values pass through the schema one by one,
 * and a failure costs only that ledger. ledgersAfter returns just the fields to change, or null
 * for a refusal, so its caller has to merge them into the session.
 */
import { listOf, presentFields } from '../../../shared/util/present.ts'
import { z } from '../backend/schema.ts'

const LEDGER_JSON_MAX = 24_000
export const LEDGER_STEPS_MAX = 16
/** The id of the step of the ask that began the task. Every other step has the id of its ask. */
export const FIRST_STEP = 'request'
const PARKED_LEDGERS_MAX = 4
const COMPLETED_LEDGERS_MAX = 8

const identifier = z.string().regex(/^[\w.:-]{1,128}$/)
const optionalId = identifier.or(z.literal('')).optional()

/**
 * Evidence has to name an observation or a tool call, and an empty string counts as neither. An
 * unknown verification becomes undefined instead of failing the whole ledger.
 */
const Evidence = z
  .object({
    observationId: optionalId,
    toolCallId: optionalId,
    description: z.string().max(1000),
    verification: z.enum(['runtime', 'model']).optional().catch(undefined),
  })
  .refine(({ observationId, toolCallId }) => Boolean(observationId || toolCallId))
  .transform(({ description, verification, ...ids }) => ({
    ...presentFields(ids),
    description,
    ...presentFields({ verification }),
  }))

/**
 * A blocked step needs a blocker that is not empty, and a verified one at least one piece of
 * evidence.
 */
const Step = z
  .object({
    id: identifier,
    instruction: z.string().max(8000),
    successCriterion: z.string().max(1000),
    status: z.enum(['pending', 'in_progress', 'verified', 'blocked']),
    evidence: z.array(Evidence).max(8),
    blocker: z.string().max(1000).optional(),
  })
  .refine(({ status, blocker }) => status !== 'blocked' || Boolean(blocker))
  .refine(({ status, evidence }) => status !== 'verified' || evidence.length > 0)
  .transform(({ blocker, ...step }) => ({ ...step, ...presentFields({ blocker }) }))

/**
 * The two checks on the steps together mean that exactly one has the id FIRST_STEP. It may stand
 * anywhere in the list.
 */
const Ledger = z.object({
  version: z.literal(1),
  taskId: identifier,
  request: z.string().max(8000),
  revision: z.int().min(0),
  steps: z
    .array(Step)
    .max(LEDGER_STEPS_MAX)
    .refine((steps) => steps.some(({ id }) => id === FIRST_STEP))
    .refine((steps) => new Set(steps.map(({ id }) => id)).size === steps.length),
})

/** The steps of a task, each with the evidence that it is done or the reason why it is blocked. */
export type TaskLedger = z.output<typeof Ledger>

interface Ledgers {
  taskLedger?: TaskLedger
  parkedTaskLedgers?: TaskLedger[]
  completedTaskLedgers?: TaskLedger[]
}

/** Returns a copy with the known fields only, or null. */
export function validateTaskLedger(value: unknown): TaskLedger | null {
  // Stringifying undefined gives undefined, so reading its length throws. The catch turns that, a
  // cyclic value and a failed parse into null. The size is taken before parsing, so unknown fields
  // count towards it too.
  try {
    return JSON.stringify(value).length <= LEDGER_JSON_MAX ? Ledger.parse(value) : null
  } catch {
    return null
  }
}

export const ledgerComplete = ({ steps }: TaskLedger) => steps.every(({ status }) => status === 'verified')

/**
 * This compares JSON text, so equal fields in another order count as a difference.
 */
export const sameLedger = (one: TaskLedger | undefined, other: TaskLedger): boolean =>
  JSON.stringify(one) === JSON.stringify(other)

export function readStoredLedgers(stored: Partial<Record<keyof Ledgers, unknown>>): Ledgers {
  // The cut to the newest entries comes before validation, so a broken entry among them uses up a
  // place. A ledger in the wrong list, such as a complete one among the parked, is dropped.
  const list = (value: unknown, max: number, complete: boolean) =>
    listOf(value)
      .slice(-max)
      .flatMap((entry) => validateTaskLedger(entry) ?? [])
      .filter((ledger) => ledgerComplete(ledger) === complete)
  return presentFields({
    taskLedger: stored.taskLedger !== undefined && validateTaskLedger(stored.taskLedger),
    parkedTaskLedgers: list(stored.parkedTaskLedgers, PARKED_LEDGERS_MAX, false),
    completedTaskLedgers: list(stored.completedTaskLedgers, COMPLETED_LEDGERS_MAX, true),
  })
}

/** Leaves out the tasks whose asks were all deleted. */
export function withoutAsks<Session extends Ledgers>(session: Session, askIds: readonly string[]): Session {
  // FIRST_STEP is no ask id; the ask behind it is the taskId. A task a1 with the steps request and
  // a2 stays when only a1 is deleted, because a2 is left.
  const isLeft = ({ taskId, steps }: TaskLedger) =>
    [taskId, ...steps.map(({ id }) => id)].some((id) => id !== FIRST_STEP && !askIds.includes(id))
  const { taskLedger, parkedTaskLedgers, completedTaskLedgers } = session
  return {
    ...session,
    taskLedger: taskLedger && isLeft(taskLedger) ? taskLedger : undefined,
    parkedTaskLedgers: parkedTaskLedgers?.filter(isLeft),
    completedTaskLedgers: completedTaskLedgers?.filter(isLeft),
  }
}

/** Within one task, steps may be added and may progress. What a step asks for never changes. */
function movesForward(held: TaskLedger, next: TaskLedger): boolean {
  // The same revision may arrive again only if nothing in it differs, so repeating an update does
  // no harm.
  if (next.revision === held.revision) return sameLedger(held, next)
  const isKept = (step: TaskLedger['steps'][number]) =>
    next.steps.some(
      ({ id, instruction, successCriterion }) =>
        id === step.id && instruction === step.instruction && successCriterion === step.successCriterion,
    )
  return next.revision > held.revision && next.request === held.request && held.steps.every(isKept)
}

/** The ledger fields that change when `next` becomes the current ledger. Null when it is refused. */
export function ledgersAfter(
  { taskLedger: held, parkedTaskLedgers = [], completedTaskLedgers = [] }: Ledgers,
  next: TaskLedger,
): Ledgers | null {
  if (!held) return { taskLedger: next }
  if (held.taskId === next.taskId) return movesForward(held, next) ? { taskLedger: next } : null
  // Both tasks leave the parked list: the next one becomes current, and the held one is added
  // again below or goes to the completed list. Otherwise a task could be parked twice.
  const parked = parkedTaskLedgers.filter(({ taskId }) => taskId !== next.taskId && taskId !== held.taskId)
  // The slice keeps the end of the list, so parking a fifth ledger loses the one parked first.
  if (!ledgerComplete(held))
    return { taskLedger: next, parkedTaskLedgers: [...parked, held].slice(-PARKED_LEDGERS_MAX) }
  return {
    taskLedger: next,
    parkedTaskLedgers: parked,
    completedTaskLedgers: [...completedTaskLedgers, held].slice(-COMPLETED_LEDGERS_MAX),
  }
}
