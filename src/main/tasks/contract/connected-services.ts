import type { ToolDefinition } from '../../../shared/backend/protocol/worker-turn.ts'
import type { WorkerTool, WorkerTools } from './worker-tool.ts'

/** The tools of the user's connected services that one run may use, with the ledger of their calls. */
export interface ConnectedServices {
  /** Tools that search for those which no turn offers, and call them. Absent when each turn offers all. */
  finders?: WorkerTools
  /** What each model turn is told of them. */
  offered(): { connectorTools: ToolDefinition[]; hotTools?: string[]; attachTools?: boolean }
  /** Returns undefined for a name that is no tool of a connected service. */
  tool(name: string): WorkerTool | undefined
  /** The task has read what others may have written, so its later writes say so when they ask the user. */
  sawUntrusted(): void
  /** Added to the first message: the services that need a new sign-in, and those that can only be read. */
  openingNote(): string
  /** Tells the user to sign in again to the services that the goal names. Undefined when none of them needs it. */
  signInLine(): string | undefined
  /** Asked when the model ends. A text is given to the model, and the run goes on. */
  nudge(): string | null
  /** Adds what the user must hear and the answer leaves out. */
  finish(answer: string): string
  report(failed: boolean): ConnectorReport
}

export interface ConnectorReport {
  outcome?: string
  /** How many tools were attached to the turns. */
  attached?: number
  attachedTokens?: number
  connectedTools?: number
  finds?: number
  viaCallTool?: string[]
  receipts: unknown[]
}
