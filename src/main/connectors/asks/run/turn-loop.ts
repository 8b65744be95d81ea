/*
 * Declares the contract between an ask and the loop that runs its model turns, with types alone
 * and nothing that runs. The loop receives the model as `turn` and the service as `connected`, and
 * it reports its cost however it ends.
 */
import type {
  ToolDefinition,
  WorkerTurnRequest,
  WorkerTurnResponse,
} from '../../../../shared/backend/protocol/worker-turn.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'

export type AskTurn = (request: WorkerTurnRequest, signal: AbortSignal) => Promise<WorkerTurnResponse>

/** The service's tools, as the loop of the background worker takes them. */
export interface AskServices {
  offered(): { connectorTools: ToolDefinition[]; hotTools: string[] }
  /**
   * A name that is not known gives undefined, so check before `run`.
   */
  tool(name: string):
    | {
        isReadOnly(input: JsonObject): boolean
        run(input: JsonObject, call: { signal: AbortSignal }): Promise<string>
      }
    | undefined
  sawUntrusted(): void
  openingNote(): string
  nudge(): string | null
  finish(answer: string): string
  report(failed: boolean): { outcome: string; receipts: unknown[] }
}

interface AskLoopOptions {
  taskId: string
  goal: string
  opening: string
  turn: AskTurn
  signal: AbortSignal
  /**
   * The type admits no named tool here; the service's tools come through `connected`.
   */
  tools: Record<string, never>
  connected: AskServices
  maxCostUsd: number
}

/** Runs model turns and their calls until the model has answered. */
export type RunTurnLoop = (
  options: AskLoopOptions,
) => Promise<
  { usage: { costUsd: number } } & ({ end: 'answered'; answer: string } | { end: 'asked' | 'budget' })
>
