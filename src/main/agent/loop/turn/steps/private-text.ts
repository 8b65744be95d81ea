/*
 * Goes through the texts that a step would send out and asks the user about those that the ask's
 * outflow holds back. A yes or a no is stored in the outflow, where the checks of later steps find
 * it.
 */
import type { LoopStep } from '../../../../../shared/loop/plan/loop-plan.ts'
import { sentByStep } from '../../private-text/step-texts.ts'
import type { Ask } from '../ask.ts'
import { markModifying, NO_ANSWER } from './approval.ts'
import { cancelled, notRun, type Ran } from './ran.ts'

/** Asks before a step sends private text away. Returns the step's record unless it may run. */
export async function holdPrivateText(ask: Ask, step: LoopStep): Promise<Ran | undefined> {
  const { outflow } = ask
  for (const outgoing of sentByStep(step, ask.situation.sessions)) {
    const held = await outflow.check(outgoing)
    if (!held) continue
    const { question, text: preview, place } = held
    const blocked = (why: string) =>
      notRun(
        step,
        'blocked',
        'private_text',
        `not run: it would send text that was read on this computer to ${place}, and ${why}. Go on without it`,
      )
    // Stands before the card, so a command is blocked without a question, even after a yes to the
    // same text.
    if (outgoing.to === 'command' && step.tool === 'run') return blocked('a command cannot ask the user')
    if (held.isRefused) return blocked('the user has said no')

    markModifying(ask)
    const card = { ...step, effect: 'send', target: undefined } as const
    const answer = await ask.confirmations.open({ step: card, preview, question, untrusted: true })
    if (answer === 'aborted') return cancelled(step)
    if (answer === 'no_answer') return notRun(step, 'cancelled', NO_ANSWER)
    if (answer === 'no') {
      outflow.refuse(outgoing)
      return blocked('the user said no')
    }
    outflow.allow(outgoing)
  }
  // Reached only when each outgoing text was let through, since one refusal ends the loop and the
  // step.
  return undefined
}
