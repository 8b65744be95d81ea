import type { WireStep } from '../../../../shared/loop/plan/wire-plan.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'
import type { Orders } from '../../../safety/orders/orders.ts'
import type { Outflow } from '../../../safety/outflow/outflow.ts'
import type { ProgressMeter } from '../policy/progress-meter.ts'
import type { ToolReceipt } from '../tool-contract.ts'
import type { Artifacts } from './artifacts.ts'
import type { Budget } from './budget.ts'
import type { Confirmations } from './confirmations.ts'
import type { AskLog, Ending, LoopDeps, LoopRunInput } from './deps.ts'
import type { Speech } from './speech/speech.ts'
import type { AskState } from './state.ts'
import type { Stops } from './stops.ts'

/** One running ask: what the turns, the steps and the fast starts share. */
export interface Ask {
  readonly input: LoopRunInput
  readonly situation: Situation
  readonly deps: AskDeps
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
  /** Which acts those words, or an answer of the user, cover. */
  readonly orders: Orders
}

/**
 * Runs before the first planner turn, and may do part or all of the ask.
 * Resolves to the ask's ending, or to nothing to pass the ask on.
 */
export type FastStart = (ask: Ask) => Promise<Ending | undefined>

/** Runs a turn in the planner's place. Resolves to the ask's ending, or to nothing for another turn. */
export type Shortcut = () => Promise<Ending | undefined>

/** Starts an open step before the plan is there. `undo` is called when it ran and the plan starts differently. */
export type StartAhead = (step: WireStep, undo: (receipt: ToolReceipt) => Promise<unknown>) => void

/** Runs beside the planner's call, which is aborted when this resolves to a shortcut first. */
export type SideCall = (
  ask: Ask,
  turn: number,
  signal: AbortSignal,
  startAhead: StartAhead,
) => Promise<Shortcut | undefined>

/** What the turn loop uses, with what may run an ask in the planner's place. */
export interface AskDeps extends LoopDeps {
  fastStarts?: readonly FastStart[]
  sideCalls?: readonly SideCall[]
}
