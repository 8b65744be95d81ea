import { contentTextOf } from '../../../../../shared/loop/plan/content-text.ts'
import type { LoopStep } from '../../../../../shared/loop/plan/loop-plan.ts'
import type { Effect } from '../../../../../shared/loop/plan/vocabulary.ts'
import { attemptKey } from '../../policy/routes.ts'
import type { Ask } from '../ask.ts'
import { didRun, notRun, type Ran } from './ran.ts'

/** What reaches others or costs money. A repeated deletion may mean the next item. */
const ONCE: readonly Effect[] = ['send', 'publish', 'money']

/**
 * Runs a step unless an earlier plan has sent, published or paid the same. Planners repeat a whole plan when one step of
 * it failed.
 */
export async function runOnce({ state }: Ask, step: LoopStep, run: () => Promise<Ran>): Promise<Ran> {
  if (!ONCE.includes(step.effect)) return run()
  const { interp, committed, turnsUsed: turn } = state
  const key = JSON.stringify([attemptKey(step), contentTextOf(step, interp), interp?.destination?.id])
  const earlier = committed.get(key)
  if (earlier && earlier.turn !== turn) {
    const { id, state } = earlier.result
    return notRun(step, state, 'already_done', `${id} did this already, so it was not repeated`)
  }
  const ran = await run()
  if (didRun(ran.result)) committed.set(key, { turn, result: ran.result })
  return ran
}
