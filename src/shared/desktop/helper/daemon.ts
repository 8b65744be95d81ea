import type { CommandWord } from './commands.ts'

/**
 * 0: quick reads and control. 1: input and other changes. 2: screen captures. 3: heavy reads. The daemon runs
 * the requests of lanes 1 and 3 one at a time.
 */
export type Lane = 0 | 1 | 2 | 3

/** A line to the daemon, over the Mac's socket or Windows' pipe. */
export interface AxRpcRequest {
  jsonrpc: '2.0'
  /** Never used twice over a connection. */
  id: number
  lane: Lane
  method: CommandWord | 'cancel' | 'cancel_queued'
  /** The command's full line, and its standard input. */
  params: { args: readonly string[]; input?: string } | { targetId: number } | Record<string, never>
  /** For how long the caller waits. */
  timeoutMs?: number
}

export interface AxRpcError {
  code: number
  /** "permission_denied", "invalid_params", "stale_target", "aborted", "timeout", "child_exit", "unavailable" … */
  reason: string
  /** The helper's own error code: "not-trusted", "window-not-found" … */
  message: string
  data?: Record<string, unknown>
}

/** The result for callers. Failures are returned, never thrown. */
export type AxRpcReply<Result = Record<string, unknown>> = { ms: number; lane: Lane } & (
  | { ok: true; result: Result }
  | { ok: false; error: AxRpcError }
)
