import type { Situation } from '../../../../shared/loop/situation.ts'
import { createOrders, type Orders } from '../../../safety/orders/orders.ts'
import type { Outflow } from '../../../safety/outflow/outflow.ts'
import type { ActionLogEntry } from '../action-log/entries.ts'
import { createProgressMeter, type ProgressMeter } from '../policy/progress-meter.ts'
import { readSituation } from '../private-text/read-situation.ts'
import { type Artifacts, createArtifacts } from './artifacts.ts'
import { type Budget, createBudget } from './budget.ts'
import { type Confirmations, createConfirmations } from './confirmations.ts'
import type { LoopDeps, LoopRunInput } from './deps.ts'
import { createSpeech, type Speech } from './speech/speech.ts'
import { AskState } from './state.ts'
import { createStops, type Stops } from './stops.ts'

type Unstamped<Entry> = Entry extends unknown ? Omit<Entry, 'ask_id' | 'at'> & { at?: number } : never

/** Writes an entry with the ask's id and the current time. Never throws. */
export type AskLog = (entry: Unstamped<ActionLogEntry>) => void

/** One running ask: what the turns, the steps and the fast starts share. */
export interface Ask {
  readonly input: LoopRunInput
  readonly situation: Situation
  readonly deps: LoopDeps
  readonly state: AskState
  readonly stops: Stops
  readonly meter: ProgressMeter
  readonly budget: Budget
  readonly artifacts: Artifacts
  readonly speech: Speech
  readonly confirmations: Confirmations
  readonly log: AskLog
  /** What the ask has read, and whether a text that leaves holds some of it. */
  readonly outflow: Outflow
  /** Which acts the user's own words cover. */
  readonly orders: Orders
}

/** Starts the ask's timers. `end` clears them. */
export function startAsk(input: LoopRunInput, situation: Situation, deps: LoopDeps): Ask {
  const state = new AskState(deps.now())
  const stops = createStops(input.signal)
  const meter = createProgressMeter()
  const log: AskLog = (entry) => {
    // A tool that ignored its signal may still be running after the "end" entry.
    if (state.ended) return
    try {
      deps.log({ ...entry, ask_id: input.ask_id, at: entry.at ?? deps.now() })
    } catch (error) {
      console.warn('[jarn-loop] an entry could not be logged:', error)
    }
  }
  const outflow = deps.outflow(input.ask_id)
  outflow.heard(input.said, situation.front.url)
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
    isUntrusted: (effect) => outflow.hasReadOutside() && !outflow.isAskedFor(effect),
    onFirstOpened() {
      budget.pause()
      speech.planAck.hold()
    },
    onLastClosed() {
      budget.resume()
      speech.workingLines.restartWait()
      speech.planAck.releaseHeld()
    },
  })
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
    orders: createOrders(outflow),
  }
}
