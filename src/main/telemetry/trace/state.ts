import { randomBytes } from 'node:crypto'
import { join } from 'node:path'
import type { TraceSpan } from '../../../shared/trace-catalog/span.ts'
import { createListeners } from '../../../shared/util/listeners.ts'

/** A span that is not finished yet. */
export interface SpanHandle extends TraceSpan {
  ended?: boolean
}

/** The offset between the pages' clock and this process's. */
export interface TraceClock {
  /** This clock minus the page's. */
  offsetMs: number
  uncertaintyMs: number
  /** When it was set, by the wall clock. */
  at: number
  source: 'ping' | 'batch'
  rttMs?: number
  samples?: number
}

export interface LiveTrace {
  /** The ask's id, or `SESSION_TRACE_ID`. */
  askId: string
  kind: 'ask' | 'session'
  sessionId: string
  /** When the trace was made, in microseconds since the epoch. */
  madeUs: number
  /** Finished spans, whose arguments are redacted and scrubbed already. */
  spans: TraceSpan[]
  /** The number of spans received, including those that the cap removed later. */
  recorded: number
  dropped: number
  capped: boolean
  ended: boolean
  outcome?: string
  /** Spans that were measured outside any context and placed here, with or without a parent. */
  adopted: Map<TraceSpan, 'parented' | 'background'>
  rootStartUs?: number
  rootEndUs?: number
  /** Incremented on every change, to tell whether the file is up to date. */
  revision: number
  writtenRevision: number
  timer?: NodeJS.Timeout
  /** The file's writes, one after the other. */
  queue: Promise<void>
}

interface TracingOptions {
  /** Default true. */
  enabled?: boolean
  /** Throws where a span breaks a rule, instead of dropping it. */
  strict?: boolean
  /** Without it, traces stay in memory. */
  logs?: string
  sessionId?: string
}

export const SESSION_TRACE_ID = 'session'

function newSessionId(): string {
  const time = new Date().toISOString().slice(0, 19).replaceAll(':', '-')
  return `${time}-${randomBytes(3).toString('hex')}`
}

function freshState({ enabled = true, strict = false, logs, sessionId = newSessionId() }: TracingOptions) {
  return {
    enabled,
    strict,
    sessionId,
    folder: logs === undefined ? undefined : join(logs, 'traces', sessionId),
    /** By ask, oldest first. */
    traces: new Map<string, LiveTrace>(),
    session: undefined as LiveTrace | undefined,
    evicted: new Set<string>(),
    openSpans: new Map<string, SpanHandle>(),
    /** Open spans that wait for a span of this name to be adopted. */
    awaited: new Map<string, Set<SpanHandle>>(),
    spanCount: 0,
    warned: new Set<string>(),
    ungatedWarned: false,
    writeFailed: false,
    clock: undefined as TraceClock | undefined,
    listeners: createListeners<[span: TraceSpan, traceId: string]>('[jarn-trace] spans'),
  }
}

export let tracing = freshState({})

/** Starts a new, empty tracing session. The application calls it once, at start-up. */
export function startTracing(options: TracingOptions): void {
  for (const trace of tracing.traces.values()) clearTimeout(trace.timer)
  clearTimeout(tracing.session?.timer)
  tracing = freshState(options)
}

/** The pages' ids begin with another letter. */
export function newSpanId(): string {
  tracing.spanCount += 1
  return `m${tracing.spanCount}`
}
