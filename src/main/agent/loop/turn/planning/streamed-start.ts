import type { LoopPlan } from '../../../../../shared/loop/plan/loop-plan.ts'
import { type WirePlan, type WireStep, wirePlan } from '../../../../../shared/loop/plan/wire-plan.ts'
import type { StreamHooks } from '../../planner/records.ts'
import { streamedAnswer } from '../../planner/stream/streamed-answer.ts'
import { earlyStepOk, sameStreamedWireStep } from '../../planner/stream/wire-steps.ts'
import { openFailures } from '../../policy/tries.ts'
import type { Ask } from '../ask.ts'
import { EARLY_ACK_FIRST_MS } from '../speech/early-ack.ts'
import { startStep } from '../steps/batch.ts'
import type { PreStarted } from '../steps/ran.ts'
import { readPlan } from './read-plan.ts'

/** Uses a plan while it is still streaming: starts a first step that only reads, and speaks an answer's opening. */
export function createStreamedStart(ask: Ask, turn: number) {
  const { state, speech } = ask
  const releaseAck = speech.earlyAck.holdUntil(EARLY_ACK_FIRST_MS)
  let pre: (PreStarted & { wire: WireStep }) | undefined

  function startFirst(wire: WireStep): void {
    if (state.hasPreStarted || ask.stops.soft.aborted) return
    const parsed = readPlan(
      ask,
      wirePlan({ reading: 'streamed first step', steps: [wire], next: 'continue' }),
      turn,
    )
    const step = parsed.ok ? parsed.plan.steps[0] : undefined
    if (!step || !earlyStepOk(step)) return
    state.hasPreStarted = true
    pre = { id: step.id, wire, ran: startStep(ask, step, [step.id]) }
  }

  /** Waits for the started step, and makes sure that no later step can quote it. */
  async function drop(): Promise<void> {
    if (!pre) return
    const { result } = await pre.ran
    for (const kept of [state.receipts, state.outs, state.unread]) kept.delete(pre.id)
    ask.log({ t: 'step', turn, effect: 'read', result, via: 'stream_dropped' })
    pre = undefined
  }

  const hooks: StreamHooks = {
    onFirstStep(step) {
      if (step.tool === 'answer') speech.earlyAck.suppress()
      releaseAck()
      startFirst(step)
    },
    onText(text) {
      const answer = streamedAnswer(text)
      if (!answer) return
      speech.earlyAck.suppress()
      // After a failure the route policy may refuse the answer as giving up.
      if (openFailures(state.tries).length === 0) speech.earlyAnswer.fromPlan(turn, answer)
    },
  }

  return {
    hooks,
    drop,

    /** Returns the started step if the final plan begins with the same one, and drops it otherwise. */
    async takeOver(wire: WirePlan, plan: LoopPlan): Promise<PreStarted | undefined> {
      if (plan.steps[0]?.tool === 'answer') speech.earlyAck.suppress()
      releaseAck()
      if (pre && (pre.id !== plan.steps[0]?.id || !sameStreamedWireStep(pre.wire, wire.steps[0])))
        await drop()
      return pre
    },
  }
}
