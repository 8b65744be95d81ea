import type { CommandWord } from './protocol.ts'

/**
 * 0: quick reads and control. 1: input and whatever else changes something. 2: pictures of the screen. 3: heavy reads.
 * The daemon works lanes 1 and 3 one request after the other.
 */
export type Lane = 0 | 1 | 2 | 3

/** A line to the daemon, over the Mac's socket or Windows' pipe. */
export interface AxRpcRequest {
  jsonrpc: '2.0'
  /** Never used twice over a connection. */
  id: number
  lane: Lane
  method: CommandWord | 'cancel' | 'cancel_queued'
  /** A command's whole line, and what a run of it reads on its standard input. */
  params: { args: readonly string[]; input?: string } | { targetId: number } | Record<string, never>
  /** For how long the caller waits. */
  timeoutMs?: number
}

export interface AxRpcError {
  code: number
  /** "permission_denied", "invalid_params", "stale_target", "aborted", "timeout", "child_exit", "unavailable" … */
  reason: string
  /** The helper's own word: "not-trusted", "window-not-found" … */
  message: string
  data?: Record<string, unknown>
}

/** The daemon's lines: answers, and what it tells by itself. */
export type DaemonLine =
  | { id: number; result?: unknown; error?: Partial<AxRpcError>; ms?: number; lane?: Lane }
  /** Said on the standard output and again on each connection. */
  | { method: 'daemon.ready'; params: { socket?: string; pipe?: string } }
  | { method: 'watch.event'; params: Record<string, unknown> }

/** What a caller gets; it is never an exception. */
export type AxRpcReply<Result = Record<string, unknown>> = { ms: number; lane: Lane } & (
  | { ok: true; result: Result }
  | { ok: false; error: AxRpcError }
)
