import { closesApp, type LoopPlan, type LoopStep } from '../../../../../shared/loop/plan/loop-plan.ts'
import type { StepResult } from '../../../../../shared/loop/steps.ts'
import { reportError } from '../../../../logging/error-reports.ts'
import { isWrittenBlind } from '../../policy/evidence.ts'
import { routeTry } from '../../policy/tries.ts'
import type { Ask } from '../ask.ts'
import { unlessAborted } from '../stops.ts'
import { announceStep, onlyReads, reportSteps } from './narration.ts'
import { cancelled, notRun, type PreStarted, type Ran, wasTried } from './ran.ts'
import { recordStep } from './record.ts'
import { runOnce } from './run-once.ts'
import { runStep } from './run-step.ts'
import { noteShownEffects } from './shown-effects.ts'

const WRITTEN_BLIND =
  'not shown: this answer was written before the reads of its plan had a result. Answer from their output now'

/** `runStep` that never rejects. It waits while the user's latest words are read, which may change what is to be done. */
export async function startStep(ask: Ask, step: LoopStep, batch: readonly string[]): Promise<Ran> {
  try {
    await ask.deps.untilInputIsFree?.()
    return await runStep(ask, step, batch)
  } catch (error) {
    reportError(error, { where: 'loop.step', data: { tool: step.tool } })
    return notRun(step, 'failed', 'loop_error')
  }
}

function depMet({ state }: Ask, waiting: LoopStep, dependency: StepResult | undefined): boolean {
  if (dependency?.state !== 'unverified') return dependency?.state === 'verified'
  const receipt = state.receipts.get(dependency.id)
  if (!receipt?.ok) return false
  // A look shows whether the step had its effect.
  if (waiting.tool === 'look') return true
  if (dependency.tool === 'open') return onlyReads(waiting)
  return dependency.tool === 'session' && receipt.data?.serving === true && waiting.tool === 'open'
}

/**
 * Runs a plan's steps as their dependencies allow: one screen step at a time, the others side by side.
 * Resolves to the results in plan order.
 */
export async function runBatch(
  ask: Ask,
  plan: LoopPlan,
  turn: number,
  { pre, via }: { pre?: PreStarted; via?: string } = {},
): Promise<StepResult[]> {
  const ids = plan.steps.map(({ id }) => id)
  ask.state.targets.push(...plan.steps.flatMap(({ target }) => target ?? []))
  const pending = new Set(plan.steps)
  const running = new Map<LoopStep, Promise<void>>()
  const done = new Map<string, StepResult>()

  // An open brings another window to the front, where a screen step would then look or type.
  const isScreenStep = ({ tool }: LoopStep) => tool === 'open' || ask.deps.tools[tool]?.lane === 'screen'
  const isReady = (step: LoopStep) => step.after.every((id) => depMet(ask, step, done.get(id)))
  const canNeverRun = (step: LoopStep) =>
    step.after.some((id) => done.has(id) && !depMet(ask, step, done.get(id)))

  function laneHasRoom(step: LoopStep): boolean {
    const busy = [...running.keys()].filter((other) => isScreenStep(other) === isScreenStep(step)).length
    return busy < (isScreenStep(step) ? 1 : ask.budget.freeParallel)
  }

  function finish(step: LoopStep, ran: Ran): void {
    pending.delete(step)
    running.delete(step)
    done.set(step.id, ran.result)
    recordStep(ask, step, ran, turn, via)
    noteShownEffects(ask, [...ask.state.all, ...done.values()], ran.result)
    // In the order in which the steps end, so that work which succeeds beside a failure counts as done after it.
    if (wasTried(ran.result)) ask.state.tries.push(routeTry(step, ran.result))
    const isOpened = step.tool === 'open' && !closesApp(step)
    const isChange = step.tool !== 'answer' && !isOpened && step.effect !== 'read'
    if (isChange && done.size < ids.length) reportSteps(ask, plan, [ran.result], turn)
  }

  const skip = (step: LoopStep) => finish(step, notRun(step, 'skipped', 'dependency'))

  /** Repeats, so that a skip runs down a chain of dependencies. */
  function skipBlocked(): void {
    const blocked = [...pending].filter(canNeverRun)
    for (const step of blocked) skip(step)
    if (blocked.length > 0) skipBlocked()
  }

  function start(step: LoopStep): void {
    pending.delete(step)
    announceStep(ask, plan, step)
    const ran = pre?.id === step.id ? pre.ran : runOnce(ask, plan, step, () => startStep(ask, step, ids))
    running.set(
      step,
      ran.then((record) => finish(step, record)),
    )
  }

  // On the last turn, no other answer could follow.
  const blind = ask.budget.isLastTurn(turn)
    ? []
    : plan.steps.filter((step) => isWrittenBlind(step, plan.steps))
  for (const step of blind) finish(step, notRun(step, 'skipped', 'written_blind', WRITTEN_BLIND))
  while (pending.size > 0 || running.size > 0) {
    if (ask.stops.soft.aborted) for (const step of pending) finish(step, cancelled(step))
    skipBlocked()
    for (const step of pending) if (isReady(step) && laneHasRoom(step)) start(step)
    if (running.size === 0) for (const step of pending) skip(step)
    else if (pending.size === 0) await Promise.all(running.values())
    else await unlessAborted(Promise.race(running.values()), ask.stops.soft)
  }
  return ids.map((id) => done.get(id)!)
}
