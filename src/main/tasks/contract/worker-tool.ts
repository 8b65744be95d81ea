import type { JsonObject } from '../../../shared/util/json.ts'
import type { Approvals } from './approvals.ts'

/** A text, or blocks as the model takes them in a tool result: text and pictures. */
export type ToolOutput = string | ToolOutputBlock[]
export type ToolOutputBlock =
  | { type: 'text'; text: string }
  | { type: 'image'; source: { type: 'base64'; media_type: string; data: string } }

/** What one call of a tool gets beside its input. */
export interface ToolCall {
  /** Aborts when the task is canceled or paused. */
  signal: AbortSignal
  approvals: Approvals
  /**
   * Await it before each change of a project file. It throws when the project's instruction files changed since the
   * model last read them.
   */
  beforeChange(): Promise<void>
  /** Call it when the tool has put its step on the task's card itself. */
  markRecorded(): void
  /** Tells how the program stands that the call waits for. The worker reads it when the call takes long. */
  describeRun(state: () => string): void
}

/**
 * A tool of the background worker. Its description and input schema are in `shared/tasks/worker-tools`.
 *
 * A rejection is an ordinary failure: the model reads the error's message, so it says why and what to do instead.
 * A `CommandPolicyHold` becomes a question to the user.
 */
export interface WorkerTool {
  /** Whether a call with this input changes nothing. Such calls of one turn run at the same time. */
  isReadOnly(input: JsonObject): boolean
  run(input: JsonObject, call: ToolCall): Promise<ToolOutput>
  /** The output may show the values of secrets, because the tool has masked them itself. */
  masksSecrets?(input: JsonObject): boolean
}

/** By the names that the model uses. */
export type WorkerTools = Readonly<Record<string, WorkerTool>>
