import { BUDGET_EXTEND } from '../../../../shared/loop/limits.ts'
import type { ProgressMeter } from '../policy/progress-meter.ts'
import type { Stops } from './stops.ts'
import { Timer } from './timer.ts'

/** How long work in flight may continue after the time has run out. */
const HARD_STOP_AFTER_MS = 5000
/** A plan of which no piece came for this long counts as hanging. */
const PLAN_PIECE_GAP_MS = 5000

export interface BudgetSettings {
  /** The time that the ask may take, without the time spent in confirmations. */
  maxMs: number
  extendMs: number
  ceilingMs: number
  /** A caller that sets this gets no extension of the turns. */
  maxTurns: number
  freeParallel: number
}

export const DEFAULT_BUDGET: BudgetSettings = {
  maxMs: 120_000,
  extendMs: 60_000,
  ceilingMs: 600_000,
  maxTurns: 8,
  freeParallel: 4,
}

interface BudgetDeps {
  clock(): number
  meter: ProgressMeter
  stops: Stops
  onExtend(maxMs: number, why: string): void
}

export type Budget = ReturnType<typeof createBudget>

/** The time and the turns of one ask. Both grow while the progress meter allows it. */
export function createBudget(given: Partial<BudgetSettings>, { clock, meter, stops, onExtend }: BudgetDeps) {
  const limits = { ...DEFAULT_BUDGET, ...given }
  const timer = new Timer()
  const startedAt = clock()
  let holds = 0
  let pausedAt: number | undefined
  let pausedMs = 0
  let over = false
  let planPieceAt = Number.NEGATIVE_INFINITY

  const usedMs = () => (pausedAt ?? clock()) - startedAt - pausedMs
  const msLeft = () => Math.max(0, limits.maxMs - usedMs())
  const canExtendTurns = () =>
    given.maxTurns === undefined && limits.maxTurns < BUDGET_EXTEND.turnsCeiling && meter.canExtend()

  function noteExtension(why: string): void {
    meter.mark()
    onExtend(limits.maxMs, why)
  }

  function tryExtend(): boolean {
    const isPlanArriving = clock() - planPieceAt < PLAN_PIECE_GAP_MS
    if (!meter.canExtend() && !isPlanArriving) return false
    const used = usedMs()
    const maxMs = Math.min(Math.max(limits.maxMs, used) + limits.extendMs, limits.ceilingMs)
    if (maxMs <= Math.max(used, limits.maxMs)) return false
    limits.maxMs = maxMs
    noteExtension(meter.canExtend() ? meter.why() : 'plan_text')
    return true
  }

  function expire(): void {
    if (stops.soft.aborted) return
    if (tryExtend()) {
      arm()
      return
    }
    over = true
    stops.raiseSoft()
    timer.start(HARD_STOP_AFTER_MS, stops.raiseHard)
  }

  function arm(): void {
    if (Number.isFinite(limits.maxMs) && !stops.soft.aborted) timer.start(msLeft(), expire)
  }

  arm()
  return {
    freeParallel: limits.freeParallel,
    msLeft,
    isOver: () => over,
    /** Whether no turn can follow the one with this number. */
    isLastTurn: (turn: number) => turn + 1 >= limits.maxTurns && !canExtendTurns(),

    /** Whether the turn with this number may start. Extends the limit when it can. */
    allowsTurn(turn: number): boolean {
      if (turn < limits.maxTurns) return true
      if (!canExtendTurns()) return false
      limits.maxTurns = Math.min(limits.maxTurns + BUDGET_EXTEND.turnsStep, BUDGET_EXTEND.turnsCeiling)
      noteExtension(`turns:${limits.maxTurns}:${meter.why()}`)
      return true
    },

    addTurn(): void {
      limits.maxTurns++
    },

    /** A piece of the plan arrived. The time does not run out in the middle of a long plan. */
    notePlanPiece(): void {
      planPieceAt = clock()
    },

    /** Each call needs a `resume` of its own. */
    pause(): void {
      holds++
      pausedAt ??= clock()
      if (!over) timer.clear()
    },

    resume(): void {
      if (--holds > 0) return
      pausedMs += clock() - (pausedAt ?? clock())
      pausedAt = undefined
      arm()
    },

    dispose: () => timer.clear(),
  }
}
