export type TraceArgs = Record<string, unknown>

/** A finished span. Its times are microseconds since the epoch in the clock of the process that measured it. */
export interface TraceSpan {
  name: string
  /** The ask's id, or the session trace's. */
  trace: string
  id: string
  /** May be a span of another process. */
  parent?: string
  lane: string
  loop?: string
  ts: number
  dur?: number
  /** A complete span ("X") when absent; else an instant, or the start or end of a flow. */
  ph?: 'X' | 'i' | 's' | 'f'
  args?: TraceArgs
  /** Only on the two ends of a flow. */
  flowId?: string
  /** The times were derived from another process's report, at this offset within the measured window. */
  remote?: { offsetMs: number }
}

/** Whether a span may begin at this time, or last this long. */
export function isSpanTime(value: unknown): value is number {
  return typeof value === 'number' && value >= 0 && value < Number.POSITIVE_INFINITY
}

/** What a page sends. */
export type TraceSpanBatch = TraceSpan[] | { spans: TraceSpan[]; clock?: { epochMs: number } }

const MAX_TRACE_ID = 64
/** Searching for one bad character is faster than a full match, and every span's ids are checked. */
const NO_TRACE_ID = /[^\w-]/

/** Ids become file names. */
export function validTraceId(id: unknown): id is string {
  return typeof id === 'string' && id !== '' && id.length <= MAX_TRACE_ID && !NO_TRACE_ID.test(id)
}
