import type { LoopOutcome, SpokenLine, StopCause } from '../../../../shared/loop/outcome.ts'
import type { LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import type { LoopRequest } from '../../../../shared/loop/request.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'
import type { Outflow } from '../../../safety/outflow/outflow.ts'
import type { ActionLogEntry } from '../action-log/entries.ts'
import type { TargetProbe } from '../checks/probe/target-probe.ts'
import type { StepRecord } from '../plan/step-record.ts'
import type { Planner } from '../planner/records.ts'
import type { LoopTools } from '../tool-contract.ts'
import type { BudgetSettings } from './budget.ts'

export interface LoopRunInput extends LoopRequest {
  /** Aborted when the user stops the ask or a new ask replaces it. */
  signal: AbortSignal
  stopCause?(): StopCause | undefined
}

export interface ConfirmRequest {
  ask_id: string
  step: Pick<LoopStep, 'id' | 'tool' | 'effect' | 'target'>
  preview: string
  question?: string
  /** The paths in the question that contain a space. */
  spaced_paths?: string[]
  /** Everything that the step affects. The card lists the first ones and counts the rest. */
  items?: string[]
  /** The person or channel that the plan sends to. */
  recipient?: string
  speak?: boolean
  /** The ask names no such act, so what it read may have brought this up. */
  untrusted?: boolean
}

interface StepVerdict {
  decision: 'allow' | 'confirm' | 'deny'
  rules: string[]
  why: string
}

type Unstamped<Entry> = Entry extends unknown ? Omit<Entry, 'ask_id' | 'at'> & { at?: number } : never

/** Writes an entry with the ask's id and the current time. Never throws. */
export type AskLog = (entry: Unstamped<ActionLogEntry>) => void

/** How a turn or a fast start wants the ask to end. */
export type Ending = Pick<LoopOutcome, 'status' | 'question' | 'options' | 'stopCause' | 'why'>

/** Everything outside itself that the turn loop uses. */
export interface LoopDeps {
  log(entry: ActionLogEntry): void
  /** Wall-clock milliseconds. */
  now(): number
  /** Monotonic milliseconds. */
  clock(): number
  sleep(ms: number): Promise<void>
  /** Resolves once a step may begin. */
  untilInputIsFree?(): Promise<void>
  plan: Planner
  protocol: 1 | 2
  /** A cheaper model that plans first. A plan of it that does more than read is planned again. */
  routineModel?: string
  isOffline?(): Promise<boolean>
  say(line: SpokenLine): void
  /** Returns an empty text when no phrase fits. */
  phrase?(group: 'action' | 'working'): string
  /** Resolves to null when the card timed out or was withdrawn. */
  confirm(request: ConfirmRequest): Promise<boolean | null>
  /** Judges the steps of the tools whose gate is "loop". */
  judgeStep(askId: string, stepId: string, record: StepRecord): StepVerdict
  outflow(askId: string): Outflow
  /** Called once, before the ask first does more than read or answer. */
  onModifying?(): void
  tools: LoopTools
  probe: TargetProbe
  /** The ids of the windows, tabs and sessions that this ask has read so far. */
  liveIds?(): string[]
  /** Returns the id of the tab that already shows an address, and any other target as it is. */
  reuseOpenTarget(target: string, situation: Situation): string
  /** Returns the live id of a tab whose id this ask no longer reads. */
  rebind?(id: string): string | undefined
  budget?: Partial<BudgetSettings>
}
