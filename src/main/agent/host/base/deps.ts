import type { LoopOutcome } from '../../../../shared/loop/outcome.ts'
import type { LoopRequest } from '../../../../shared/loop/request.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'
import type { BackgroundTask } from '../../../../shared/tasks/task.ts'
import type { AccountLog } from '../../loop/action-log/account-log.ts'
import type { ActionLogEntry } from '../../loop/action-log/entries.ts'
import type { LoopBridge } from '../../loop/confirm/bridge.ts'
import type { AskDeps } from '../../loop/turn/ask.ts'
import type { Handles } from '../../names/handles.ts'

export interface FinishedAsk {
  request: LoopRequest
  outcome: LoopOutcome
  situation: Situation
  entries: readonly ActionLogEntry[]
  /** Aborted when the ask was stopped or the next ask starts. */
  signal: AbortSignal
}

/** Lets another area follow the asks. A failure in a hook never reaches the ask. */
export interface AskHook {
  /** Awaited before the Situation is built, so it must be quick. */
  beforeAsk?(request: LoopRequest): unknown
  /** Called once, before the ask first does more than read or answer. It may still be stopped then. */
  beforeActing?(askId: string): void
  /** Called for every entry of the action log. */
  onEntry?(entry: ActionLogEntry): void
  /** Runs in the background, after the reply. The hooks run one after the other. */
  afterAsk?(ask: FinishedAsk): unknown
  /** The user stopped the ask, as opposed to replacing it. */
  onUserStop?(askId: string, at: number): void
  /** The user is about to ask something. */
  prewarm?(): void
  /** The words heard so far, while the user is still speaking. */
  heard?(text: string): void
}

export interface HostDeps {
  log: Pick<AccountLog, 'sync' | 'append' | 'keptAnswers' | 'earlier'>
  bridge: Pick<LoopBridge, 'emit' | 'withdraw' | 'hasCard'>
  handles: Handles
  tasks(): readonly BackgroundTask[]
  /** Never rejects, and returns within its own time limits. */
  buildSituation(request: LoopRequest, tools: string[]): Promise<Situation>
  cancelSynthInput(reason: string): void
  hooks: readonly AskHook[]
  loop: Omit<AskDeps, 'log' | 'say' | 'onModifying' | 'liveIds' | 'rebind'>
  /** Receives what each Situation holds, in a debug run. */
  debugDump?(dump: Pick<Situation, 'ask_id' | 'sessions' | 'windows'>): void
}
