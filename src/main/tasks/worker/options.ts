import type {
  CrewTurn,
  WorkerTurnRequest,
  WorkerTurnResponse,
} from '../../../shared/backend/protocol/worker-turn.ts'
import type { HeldCommand } from '../../../shared/tasks/task.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import type { CommandDecision } from '../../safety/commands/verdict.ts'
import type { Approvals } from '../contract/approvals.ts'
import type { WorkerCheckpoint, WorkerUsage } from '../contract/checkpoint.ts'
import type { ConnectedServices } from '../contract/connected-services.ts'
import type { WorkerTools } from '../contract/worker-tool.ts'
import type { OutlivingCalls } from './calls/turn-calls.ts'
import type { FailedCheck } from './finish/finish-checks.ts'
import type { LoadInstructions } from './turns/instructions.ts'

/** Rejects with a `BackgroundTurnError` when trying again may help. */
export type WorkerTurn = (request: WorkerTurnRequest, signal: AbortSignal) => Promise<WorkerTurnResponse>

/** Everything that the loop reaches. A callback that only informs may throw: the run goes on. */
export interface BackgroundWorkerOptions {
  taskId: string
  goal: string
  /** The first message to the model. A run that goes on from a checkpoint does not need it. */
  opening: string
  checkpoint?: WorkerCheckpoint
  turn: WorkerTurn
  /** Cancels the run. */
  signal: AbortSignal
  /** The model is offered these, and "ask_user" when `question` is set. */
  tools: WorkerTools
  connected?: Omit<ConnectedServices, 'signInLine'>
  /** Without it the run has its own, which end with it. */
  approvals?: Approvals
  /** The run stops before it would cost more. */
  maxCostUsd?: number
  deadlineAt?: string
  /** The task has its own terminal, browser or simulator. */
  resourceTools?: boolean
  /** Whether the task works in the user's own browser now. */
  userBrowser?(): boolean
  /** The crew's record, for the run of a crew's worker. */
  crewTurn?(): CrewTurn

  /** Awaited before every turn and every call. A rejection ends the run. */
  authorize?(): Promise<void>
  /** Throws for a call that this worker may not make. */
  gate?(tool: string, input: JsonObject): void
  /** Saved memories that the next turn may use. They are not stored in the conversation. */
  context?(): Promise<string | undefined>
  instructions?: LoadInstructions
  /** A rejection ends the run. */
  save?(checkpoint: WorkerCheckpoint): Promise<void>
  /** Takes what the user wrote since the last call. */
  takeMessages?(): string[]
  /** Asks the user. The run then ends and goes on from its checkpoint with the reply. */
  question?(text: string, isSignIn?: boolean): void
  /** Called without a command when the hold ends. */
  held?(command?: HeldCommand): void
  /** The user allowed read-only looks at this machine. */
  rememberHostGrant?(host: string): void
  /** A finished step for the task's card. */
  record?(step: { tool: string; output: string; failed: boolean; detail: string }): void
  /** Rejects when an address in a service call's input would carry off what the worker has read. */
  holdAddresses?(input: JsonObject): Promise<void>
  /** Each text that a tool gives to the model. */
  read?(tool: string, text: string): void
  /** What the run does right now, in one line. */
  activity?(line: string): void
  /** Kept from one run of the task to the next. */
  outlivingCalls?: OutlivingCalls
  /** Asked after the calls of a turn. A text is given to the model. */
  planNudge?(calls: number): string | null
  /** What the model wrote beside its calls. */
  note?(text: string): void
  /** Masks the project's secrets in what a tool returned. */
  maskSecrets?(text: string): string
  /** Judges a step that the model offers instead of taking it. */
  classifyText?(text: string): CommandDecision
  /** The repair of the environment that a command is, such as an install. */
  repairOf?(command: string, args: readonly string[]): string | undefined

  /** For tests. */
  heartbeatMs?: number
  sleep?(ms: number, signal: AbortSignal): Promise<unknown>
}

export type WorkerRunResult = { usage: WorkerUsage; turns: number } & (
  | {
      end: 'answered'
      answer: string
      spoken?: string
      /** What the worker says of its success. */
      success?: WorkerTurnResponse['success']
      left?: WorkerTurnResponse['left']
      failedCheck?: FailedCheck
    }
  /** The user was asked, or must allow a command. */
  | { end: 'asked' }
  /** The next turn would pass the spending limit, or the last one did. */
  | { end: 'budget'; kind: 'paused' | 'near' }
)
