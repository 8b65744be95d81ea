import type { WorkerMessage } from '../../../shared/backend/protocol/worker-turn.ts'

export interface CheckpointCall {
  id: string
  name: string
  /** What the call does, as the card names it. */
  label: string
  readOnly?: true
}

export interface WorkerUsage {
  inputTokens: number
  outputTokens: number
  costUsd: number
}

/** From this a run goes on after a question, a pause, a failure or a restart. It is stored in "state.json". */
export interface WorkerCheckpoint {
  messages: readonly WorkerMessage[]
  usage: WorkerUsage
  /** Completed model turns. */
  turns: number
  /** Calls of the latest turn that have begun or are about to. */
  pending: CheckpointCall[]
  /** Calls that ran on while the conversation continued. */
  running?: CheckpointCall[]
  /** The command that waits for the user's yes. */
  awaitingCommand?: { key: string; command: string; reason?: string }
  /** How often each repair of the environment ran. */
  repairs?: Record<string, number>
  /** The project folders whose instruction files the model was given. */
  instructionDirectories?: string[]
  finishNudged?: true
  finishHandBackNudged?: true
}
