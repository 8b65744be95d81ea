/*
 * Turns a live trace into the event list that a trace viewer reads. `chromeEventsOf` first finds
 * the earliest start, then puts out a header, the names of the lanes and loops, and the spans that
 * `traceToChrome` can place, with times relative to that start. The trace is only read, but the
 * header also takes the current clock from the shared `tracing` state, so two exports of one trace
 * can differ.
 */
import { traceDefinition } from '../../../shared/trace-catalog/catalog.ts'
import {
  TRACE_LANE_ORDER,
  TRACE_LANES,
  TRACE_LOOP_ORDER,
  TRACE_LOOPS,
} from '../../../shared/trace-catalog/lanes.ts'
import {
  isSpanTime,
  type TraceArgs,
  type TraceSpan,
  validTraceId,
} from '../../../shared/trace-catalog/span.ts'
import { type LiveTrace, tracing } from './state.ts'

/** An event of the Trace Event Format. */
export interface ChromeEvent {
  name: string
  cat: string
  ph: string
  pid: number
  tid: number
  ts: number
  args: TraceArgs
  dur?: number
  /** An instant is drawn on its thread. */
  s?: 't'
  id?: string
  /** The end of a flow belongs to the span around it. */
  bp?: 'e'
}

const FORMAT_VERSION = 1
const PHASES = new Set(['X', 'i', 's', 'f'])

/**
 * Maps are used because a plain object would also answer to inherited keys: a lane called
 * `toString` must find no number.
 */
const LANE_NUMBERS = new Map<string, number>(Object.entries(TRACE_LANES))
const LOOP_NUMBERS = new Map<string, number>(Object.entries(TRACE_LOOPS))

/** The time, in microseconds since the epoch, that the trace's own times are counted from. */
export function originUs(trace: LiveTrace): number {
  // Spans are not sorted by start, since an enclosing span can be recorded after the ones inside
  // it, so all are scanned. A trace without spans falls back to `madeUs`.
  let origin = trace.spans[0]?.ts ?? trace.madeUs
  for (const { ts } of trace.spans) if (ts < origin) origin = ts
  return origin
}

/** Returns null for a span that a viewer could not place. */
export function traceToChrome(span: TraceSpan, origin: number): ChromeEvent | null {
  const definition = traceDefinition(span.name)
  const pid = LANE_NUMBERS.get(span.lane)
  const { ph = 'X', dur, flowId } = span
  const isFlow = ph === 's' || ph === 'f'
  const ts = span.ts - origin
  // The time is checked after the origin is subtracted, so a span that starts before the origin is
  // refused.
  if (!definition || pid === undefined || !PHASES.has(ph) || !isSpanTime(ts)) return null
  if (!validTraceId(span.trace) || !validTraceId(span.id)) return null
  if (span.parent !== undefined && !validTraceId(span.parent)) return null
  if ((dur !== undefined && !isSpanTime(dur)) || (isFlow && !validTraceId(flowId))) return null

  // The ids come after the spread so that a span's own arguments cannot replace them.
  const args: TraceArgs = { ...span.args, traceId: span.trace, spanId: span.id }
  if (span.parent !== undefined) args.parentSpanId = span.parent
  if (Number.isFinite(span.remote?.offsetMs)) {
    args.remote = true
    args.offsetMs = span.remote?.offsetMs
  }
  // The span's own loop goes before the one in the catalog; a loop without a number is drawn on
  // thread 1.
  const tid = LOOP_NUMBERS.get(span.loop ?? definition.loop) ?? 1
  const event: ChromeEvent = { name: span.name, cat: definition.cat, ph, pid, tid, ts: Math.round(ts), args }
  if (ph === 'X') event.dur = Math.round(dur ?? 0)
  else if (ph === 'i') event.s = 't'
  else event.id = flowId
  if (ph === 'f') event.bp = 'e'
  return event
}

function headerOf(trace: LiveTrace, origin: number): TraceArgs {
  // Values that are undefined here, such as the outcome of an ask still running, disappear when
  // the events are written as JSON.
  const { clock } = tracing
  return {
    version: FORMAT_VERSION,
    kind: trace.kind,
    sessionId: trace.sessionId,
    ...(trace.kind === 'ask' ? { askId: trace.askId } : { traceId: trace.askId }),
    t0Ms: Math.round(origin / 1000),
    spans: trace.spans.length,
    recorded: trace.recorded,
    dropped: trace.dropped,
    capped: trace.capped,
    ended: trace.ended,
    outcome: trace.outcome,
    ...(clock && {
      clockOffsetMs: clock.offsetMs,
      clockUncertaintyMs: clock.uncertaintyMs,
      clockSource: clock.source,
      clockAgeMs: Math.max(0, Date.now() - clock.at),
      clockRttMs: clock.rttMs,
      clockSamples: clock.samples,
    }),
  }
}

const metadata = (name: string, pid: number, tid: number, args: TraceArgs): ChromeEvent => ({
  name,
  cat: '__metadata',
  ph: 'M',
  pid,
  tid,
  ts: 0,
  args,
})

/**
 * Built once and shared by every export, so callers must not change these events.
 */
const LANE_NAMES = TRACE_LANE_ORDER.flatMap((lane) => [
  metadata('process_name', TRACE_LANES[lane], 0, { name: lane }),
  ...TRACE_LOOP_ORDER.map((loop) =>
    metadata('thread_name', TRACE_LANES[lane], TRACE_LOOPS[loop], { name: loop }),
  ),
])

/** The trace as a trace viewer opens it. */
export function chromeEventsOf(trace: LiveTrace): ChromeEvent[] {
  // The header's `t0Ms` and all span times must use the same origin, or the absolute times could
  // not be worked out again.
  const origin = originUs(trace)
  const events = [metadata('jarn.trace', 0, 0, headerOf(trace, origin)), ...LANE_NAMES]
  for (const span of trace.spans) {
    const event = traceToChrome(span, origin)
    if (event) events.push(event)
  }
  return events
}
