/*
 * Assembles everything that one ask shares and returns it as a single object. The parts depend on
 * each other, so the order counts: `stops` and `log` exist before the budget and confirmations
 * that use them, and speech comes last of the three because its speakers ask whether a card is
 * open.
 */
import type { Situation } from '../../../../shared/loop/situation.ts'
import { createOrders } from '../../../safety/orders/orders.ts'
import { createProgressMeter } from '../policy/progress-meter.ts'
import { readSituation } from '../private-text/read-situation.ts'
import { createArtifacts } from './artifacts.ts'
import type { Ask, AskDeps } from './ask.ts'
import { createBudget } from './budget.ts'
import { type Confirmations, createConfirmations } from './confirmations.ts'
import type { AskLog, LoopRunInput } from './deps.ts'
import { createSpeech } from './speech/speech.ts'
import { AskState } from './state.ts'
import { createStops } from './stops.ts'

/** "And the third" refers to the second of them. */
const EARLIER_ASKS = 3

/** Starts the ask's timers. `end` clears them. */
export function startAsk(input: LoopRunInput, situation: Situation, deps: AskDeps): Ask {
  const state = new AskState(deps.now())
  const stops = createStops(input.signal)
  const meter = createProgressMeter()
  const log: AskLog = (entry) => {
    // A tool that ignored its signal may still be running after the "end" entry.
    if (state.ended) return
    // A failing log costs one entry and a warning, not the ask.
    try {
      deps.log({ ...entry, ask_id: input.ask_id, at: entry.at ?? deps.now() })
    } catch (error) {
      console.warn('[jarn-loop] an entry could not be logged:', error)
    }
  }
  const outflow = deps.outflow(input.ask_id)
  // Without a separate `own`, the whole text counts as the user's words and the `read` below is
  // skipped.
  const { said, own = said } = input
  outflow.heard(own, situation.front.url)
  outflow.heardBefore(situation.thread.slice(-EARLIER_ASKS).map((entry) => entry.own ?? entry.said))
  // Somebody else may have written the rest.
  if (own !== said) outflow.read({ text: said, from: 'the ask', kind: 'public' })
  readSituation(outflow, situation)
  const budget = createBudget(deps.budget ?? {}, {
    clock: deps.clock,
    meter,
    stops,
    onExtend: (max_ms, why) => log({ t: 'budget_extend', max_ms, why }),
  })
  const confirmations: Confirmations = createConfirmations({
    askId: input.ask_id,
    confirm: deps.confirm,
    stops,
    log,
    isUntrusted: outflow.isUnasked,
    // The callbacks use `speech`, which is created further down, so no card may open before
    // `startAsk` has got that far. They run for the first card opened and the last one closed, so
    // with two overlapping cards the budget pauses and resumes once.
    onFirstOpened() {
      budget.pause()
      speech.planAck.hold()
    },
    onLastClosed() {
      budget.resume()
      // The time spent on the card does not count as silence; the working lines wait their full
      // interval from here.
      speech.workingLines.restartWait()
      speech.planAck.releaseHeld()
    },
  })
  // This starts the speech timers, so the 400 ms of the early acknowledgement and the 8 seconds of
  // the working lines run from here.
  const speech = createSpeech({ input, situation, deps, state, stops, log, confirmations })
  const artifacts = createArtifacts(input.ask_id, input.said, log)
  return {
    input,
    situation,
    deps,
    state,
    stops,
    meter,
    budget,
    artifacts,
    speech,
    confirmations,
    log,
    outflow,
    orders: createOrders(),
  }
}
