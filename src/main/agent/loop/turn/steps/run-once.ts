import { contentTextOf } from '../../../../../shared/loop/plan/content-text.ts'
import { upstreamOf } from '../../../../../shared/loop/plan/dependencies.ts'
import type { LoopPlan, LoopStep } from '../../../../../shared/loop/plan/loop-plan.ts'
import type { Effect } from '../../../../../shared/loop/plan/vocabulary.ts'
import { isActingTool } from '../../../../../shared/loop/steps.ts'
import { attemptKey } from '../../policy/routes.ts'
import type { Ask } from '../ask.ts'
import type { AskState, Committed } from '../state.ts'
import { didRun, notRun, type Ran } from './ran.ts'

/** What reaches others or costs money. A repeated deletion may mean the next item. */
const ONCE: readonly Effect[] = ['send', 'publish', 'money']

/**
 * Includes the steps that lead to it, which choose the conversation and type the text that a press of Return sends. Other
 * sends, and opening the app that sends, do not change what is sent, and a repeated plan often leaves them out or corrects
 * them.
 */
function commitKey({ interp }: AskState, { steps }: LoopPlan, step: LoopStep): string {
  const upstream = upstreamOf(step, steps)
  const leading = steps
    .slice(0, steps.indexOf(step))
    .filter(({ tool, effect }) => isActingTool(tool) && !ONCE.includes(effect))
    .filter(({ id, tool, target }) => (target === step.target ? tool !== 'open' : upstream.has(id)))
  const attempts = [...leading, step].map((each) => [attemptKey(each), contentTextOf(each, interp)])
  return JSON.stringify([attempts, interp?.destination?.id])
}

/**
 * Planners repeat a whole plan when one step of it did not run. Any other repeat of what was verified is meant, and the
 * action gate judges it. What could not be checked may be repeated after a look.
 */
function isSlip({ turns }: AskState, { turn, result }: Committed): boolean {
  const [committing, ...later] = turns.slice(turn)
  if (!committing) return false
  if (result.state === 'verified') return !committing.results.every(didRun)
  return !later.some(({ results }) => results.some((each) => each.tool === 'look' && didRun(each)))
}

/** Runs a step, unless it repeats with its plan what an earlier turn has sent, published or paid. */
export async function runOnce(
  { state }: Ask,
  plan: LoopPlan,
  step: LoopStep,
  run: () => Promise<Ran>,
): Promise<Ran> {
  if (!ONCE.includes(step.effect)) return run()
  const key = commitKey(state, plan, step)
  const earlier = state.committed.get(key)
  if (earlier && isSlip(state, earlier)) {
    const { id, state: outcome } = earlier.result
    const out =
      outcome === 'verified'
        ? `${id} did this already, so it was not repeated`
        : `${id} may have done this already, so it was not repeated. Look whether it did`
    return notRun(step, outcome, 'already_done', out)
  }
  const ran = await run()
  if (didRun(ran.result)) state.committed.set(key, { turn: state.turns.length, result: ran.result })
  return ran
}
