import { FIRST_STEP, LEDGER_STEPS_MAX, type TaskLedger } from './task-ledger.ts'

const CRITERION = 'The loop has checked what was done.'

interface EndedAsk {
  askId: string
  /** The id of the earlier ask that it went on with. */
  continues?: string
  prompt: string
  outcome: string
  isDone: boolean
}

/** The id of the ask that last worked on the task. */
export function lastAskOf({ taskId, steps }: TaskLedger): string {
  const id = steps.at(-1)?.id ?? FIRST_STEP
  return id === FIRST_STEP ? taskId : id
}

/**
 * The state of a task after one of its asks has ended, or null when nothing is left undone and nothing was. An ask
 * that is done also completes the earlier ones that it went on with, and one that was asked again.
 */
export function progressAfter(
  { askId, continues, prompt, outcome, isDone }: EndedAsk,
  unfinished: readonly TaskLedger[],
): TaskLedger | null {
  const held = unfinished.find(
    (ledger) =>
      ledger.steps.length < LEDGER_STEPS_MAX &&
      (lastAskOf(ledger) === continues || ledger.request === prompt),
  )
  if (isDone && !held) return null

  const evidence = [{ toolCallId: askId, description: outcome, verification: 'runtime' as const }]
  const step = {
    id: held ? askId : FIRST_STEP,
    instruction: prompt,
    successCriterion: CRITERION,
    evidence,
    ...(isDone
      ? { status: 'verified' as const }
      : { status: 'blocked' as const, blocker: outcome || 'It stopped.' }),
  }
  if (!held) return { version: 1, taskId: askId, request: prompt, revision: 0, steps: [step] }
  const earlier = held.steps.map(({ blocker, ...old }) =>
    isDone ? { ...old, status: 'verified' as const, evidence } : { ...old, ...(blocker && { blocker }) },
  )
  return { ...held, revision: held.revision + 1, steps: [...earlier, step] }
}
