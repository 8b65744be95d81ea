import type { SpokenLine } from '../../../../shared/loop/outcome.ts'
import type { PlanInterpretation } from '../../../../shared/loop/plan/interpretation.ts'
import type { LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import type { TurnFront, TurnLogEntry } from '../../../../shared/loop/planner.ts'
import type { StepResult } from '../../../../shared/loop/steps.ts'
import type { RouteTry } from '../policy/tries.ts'
import type { ToolReceipt } from '../tool-contract.ts'

/** A step whose tool has run, with what is needed to read its checks again. */
export interface CheckedStep {
  step: LoopStep
  receipt: ToolReceipt
  startedAt: number
}

/** How a step that changes or opens something is reported. */
export interface Report {
  text: string
  opens: boolean
  /** The text comes from the tool, which knows more than the plan. */
  isToolsOwn?: boolean
  /** The step only starts work, which may still be going on when the ask ends. */
  handsOver?: boolean
  /** The same when that work has ended. */
  ended?: string
  /** The ask's answer was written in the same plan or an earlier one. */
  besideAnswer?: boolean
  /** Of a step on the screen that sends: the app in which it does, empty when that is not known. */
  sendsIn?: string
  /** The label of what the step pressed, when nobody saw what came of it. */
  pressed?: string
}

/** A step that has sent, published or paid. */
export interface Committed {
  /** The index of its turn in the turn log. */
  turn: number
  result: StepResult
}

/** What one ask has done so far. */
export class AskState {
  /** The results of the finished turns, each turn's in plan order. */
  readonly all: StepResult[] = []
  readonly spoken: SpokenLine[] = []
  /** The turn log that the planner receives. */
  readonly turns: TurnLogEntry[] = []
  readonly outs = new Map<string, string>()
  readonly receipts = new Map<string, ToolReceipt>()
  /** The signatures of the plans that have run, and an empty text for each that was stopped and may run again. */
  readonly ranPlans: string[] = []
  /** The signatures of the plans that were stopped before they replaced an unread text, once for each time. */
  readonly unreadPlans: string[] = []
  readonly tries: RouteTry[] = []
  readonly committed = new Map<string, Committed>()
  /** The steps whose checks could not all be read. */
  readonly unread = new Map<string, CheckedStep>()
  /** The steps that already had a line spoken for them. */
  readonly saidSteps = new Set<string>()
  interp?: PlanInterpretation
  /** Whom the current plan sends to. */
  recipient?: string
  /** What a step that changes or opens something will have done once it is verified, by step id. */
  readonly reports = new Map<string, Report>()
  lastFront?: TurnFront
  /** What the ask is doing now, for the working lines. */
  latestIntent?: string
  /** The first question during a step that nobody answered. */
  unansweredQuestion?: string
  /** A step has run on the send or publishing that the ask itself ordered. */
  hasUsedOrder = false
  turnsUsed = 0
  firstActAt?: number
  /** The labels of what steps had pressed after a yes, before a no to a later press ended them. */
  readonly pressedBeforeNo: string[] = []
  /** The ask has done more than read or answer. */
  modifying = false
  /** A model has been asked for a plan. Until then, only the user's words decide what is done. */
  hasPlanned = false
  /** The targets of all planned steps. */
  readonly targets: string[] = []
  /** A plan that ran had a step which does more than gather data. */
  hasServed = false
  /** Only one step of an ask is started while its plan streams. */
  hasPreStarted = false
  ended = false
  /** The time at which the ask started, on the wall clock. */
  readonly t0: number

  constructor(t0: number) {
    this.t0 = t0
  }
}
