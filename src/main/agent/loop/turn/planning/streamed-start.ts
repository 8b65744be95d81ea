import type { LoopPlan, LoopStep } from '../../../../../shared/loop/plan/loop-plan.ts'
import { type WirePlan, type WireStep, wirePlan } from '../../../../../shared/loop/plan/wire-plan.ts'
import { asksForUtc, localizeUtcTimes } from '../../plan/local-times.ts'
import type { StreamHooks } from '../../planner/records.ts'
import { type StreamedAnswer, streamedAnswer } from '../../planner/stream/streamed-answer.ts'
import { earlyStepOk, sameStreamedWireStep } from '../../planner/stream/wire-steps.ts'
import { claimsWork } from '../../policy/claimed-work.ts'
import { openFailures } from '../../policy/tries.ts'
import type { Ask, StartAhead } from '../ask.ts'
import { EARLY_ACK_FIRST_MS } from '../speech/early-ack.ts'
import { startStep } from '../steps/batch.ts'
import type { PreStarted, Ran } from '../steps/ran.ts'
import { readPlan } from './read-plan.ts'

/** Uses a plan while it is still streaming: starts a first step that only reads, and speaks an answer's opening. */
export function createStreamedStart(ask: Ask, turn: number) {
  const { state, speech } = ask
  const releaseAck = speech.earlyAck.holdUntil(EARLY_ACK_FIRST_MS)
  /** With `undo`, the step is a first move that a side call named. */
  let pre: (PreStarted & { wire: WireStep; undo?: Parameters<StartAhead>[1] }) | undefined
  let isAnswering = false

  function startFirst(wire: WireStep, undo?: Parameters<StartAhead>[1]): void {
    if (state.hasPreStarted || ask.stops.soft.aborted) return
    const parsed = readPlan(
      ask,
      wirePlan({ reading: 'streamed first step', steps: [wire], next: 'continue' }),
      turn,
    )
    const step = parsed.ok ? parsed.plan.steps[0] : undefined
    if (!step || !earlyStepOk(step)) return
    state.hasPreStarted = true
    pre = { id: step.id, wire, undo, ran: startStep(ask, step, [step.id]) }
  }

  /** Waits for the started step, and makes sure that no later step can quote it. */
  async function drop({ keepEffect = false } = {}): Promise<void> {
    if (!pre) return
    const { result } = await pre.ran
    const receipt = state.receipts.get(pre.id)
    if (receipt?.ok && !keepEffect && !ask.stops.soft.aborted) await pre.undo?.(receipt).catch(() => {})
    for (const kept of [state.receipts, state.outs, state.unread]) kept.delete(pre.id)
    ask.log({ t: 'step', turn, effect: 'read', result, via: pre.undo ? 'first_dropped' : 'stream_dropped' })
    pre = undefined
  }

  /** A first move counts as the plan's first step when that opens the same thing and asks for nothing more. */
  async function adoptFirstMove(
    move: NonNullable<typeof pre>,
    step?: LoopStep,
  ): Promise<PreStarted | undefined> {
    const opensSame =
      step?.tool === 'open' && ask.deps.reuseOpenTarget(step.target ?? '', ask.situation) === move.wire.target
    if (
      !opensSame ||
      [Object.keys(step.input), step.done_when, step.wait_for].some(({ length }) => length > 0)
    ) {
      await drop({ keepEffect: opensSame })
      return undefined
    }
    function renamed(ran: Ran, id: string): Ran {
      for (const kept of [state.receipts, state.outs, state.unread] as Map<string, unknown>[]) {
        const value = kept.get(move.id)
        if (kept.delete(move.id)) kept.set(id, value)
      }
      return { ...ran, result: { ...ran.result, id } }
    }
    return { id: step.id, ran: move.ran.then((ran) => renamed(ran, step.id)) }
  }

  /** Whether the answer may be refused as giving up, or claims work that the plan's own steps have yet to do. */
  const mayBeRefused = ({ text, mode }: StreamedAnswer): boolean =>
    openFailures(state.tries).length > 0 || (mode === 'do' && claimsWork(text))

  const hooks: StreamHooks = {
    onFirstStep(step) {
      if (step.tool === 'answer') speech.earlyAck.suppress()
      releaseAck()
      startFirst(step)
    },
    onText(text) {
      const answer = streamedAnswer(text)
      if (!answer) return
      isAnswering = true
      speech.earlyAck.suppress()
      if (mayBeRefused(answer)) return
      // As the answer tool will show it.
      const shown = asksForUtc(ask.input.said) ? answer.text : localizeUtcTimes(answer.text, ask.situation)
      speech.earlyAnswer.fromPlan(turn, { ...answer, text: shown })
    },
  }

  return {
    hooks,
    drop,
    releaseAck,
    startAhead: startFirst,
    isUnderWay: () => isAnswering || pre !== undefined,

    /** Returns the started step if the final plan begins with the same one, and drops it otherwise. */
    async takeOver(wire: WirePlan, plan: LoopPlan): Promise<PreStarted | undefined> {
      if (plan.steps[0]?.tool === 'answer') speech.earlyAck.suppress()
      releaseAck()
      if (pre?.undo) return adoptFirstMove(pre, plan.steps[0])
      if (pre && (pre.id !== plan.steps[0]?.id || !sameStreamedWireStep(pre.wire, wire.steps[0])))
        await drop()
      return pre
    },
  }
}
