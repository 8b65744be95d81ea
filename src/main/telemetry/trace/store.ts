import { traceKeptWhenCapped } from '../../../shared/trace-catalog/catalog.ts'
import { type TraceSpan, validTraceId } from '../../../shared/trace-catalog/span.ts'
import { preciseNowMs } from '../../../shared/util/precise-clock.ts'
import { pageShiftUs } from './clock.ts'
import { flushTrace, flushTraceSync, scheduleFlush } from './files.ts'
import { type LiveTrace, SESSION_TRACE_ID, tracing } from './state.ts'

/** Asks held in memory. */
export const TRACE_RING = 40
const EVICTED_ASKS_MAX = 1000
/** Beyond this many spans, an ask keeps only its key spans. */
export const TRACE_SPAN_CAP = 5000
export const SESSION_SPAN_CAP = 2000

function createTrace(askId: string, kind: LiveTrace['kind']): LiveTrace {
  return {
    askId,
    kind,
    sessionId: tracing.sessionId,
    madeUs: preciseNowMs() * 1000,
    spans: [],
    recorded: 0,
    dropped: 0,
    capped: false,
    ended: false,
    adopted: new Map(),
    revision: 0,
    writtenRevision: 0,
    queue: Promise.resolve(),
  }
}

function sessionTrace(): LiveTrace {
  tracing.session ??= createTrace(SESSION_TRACE_ID, 'session')
  return tracing.session
}

/** Returns the trace, created if needed. Returns null for an evicted ask, whose late spans are dropped. */
export function getTrace(id: string): LiveTrace | null {
  if (id === SESSION_TRACE_ID) return sessionTrace()
  const held = tracing.traces.get(id)
  if (held) return held
  if (!validTraceId(id) || tracing.evicted.has(id)) return null
  const trace = createTrace(id, 'ask')
  tracing.traces.set(id, trace)
  if (tracing.traces.size > TRACE_RING) evictOldest()
  return trace
}

function evictOldest(): void {
  const [oldest] = tracing.traces.values()
  if (!oldest) return
  const { askId } = oldest
  tracing.traces.delete(askId)
  tracing.evicted.add(askId)
  if (tracing.evicted.size > EVICTED_ASKS_MAX) {
    const [first = ''] = tracing.evicted
    tracing.evicted.delete(first)
  }
  for (const [id, handle] of tracing.openSpans) {
    if (handle.trace === askId) tracing.openSpans.delete(id)
  }
  clearTimeout(oldest.timer)
  if (isUnwritten(oldest)) void flushTrace(oldest)
}

const isUnwritten = (trace: LiveTrace) => trace.revision !== trace.writtenRevision

/** The traces in memory: the session's, then the asks from the oldest on. */
export function heldTraces(): LiveTrace[] {
  return [...(tracing.session ? [tracing.session] : []), ...tracing.traces.values()]
}

/** Writes all unsaved traces synchronously, for process exit. */
export function flushTraces(): void {
  for (const trace of heldTraces()) if (isUnwritten(trace)) flushTraceSync(trace)
}

/** Adds a finished span to a trace. Returns false when the trace is full. */
export function keep(span: TraceSpan, trace: LiveTrace): boolean {
  if (trace.kind === 'session') {
    if (trace.spans.length >= SESSION_SPAN_CAP)
      trace.dropped += trace.spans.splice(0, Math.ceil(SESSION_SPAN_CAP / 10)).length
  } else if (trace.capped && !traceKeptWhenCapped(span.name)) {
    trace.dropped += 1
    return false
  }
  trace.spans.push(span)
  trace.recorded += 1
  if (trace.kind === 'ask' && !trace.capped && trace.spans.length >= TRACE_SPAN_CAP) cap(trace)

  const isRoot = trace.kind === 'ask' && span.name === 'ask' && (span.ph ?? 'X') === 'X'
  if (isRoot) endTrace(trace, span)
  trace.revision += 1
  scheduleFlush(trace, isRoot)
  if (tracing.listeners.size > 0) tracing.listeners.emit(span, trace.askId)
  return !trace.capped || traceKeptWhenCapped(span.name)
}

function cap(trace: LiveTrace): void {
  trace.capped = true
  const kept = trace.spans.filter((span) => traceKeptWhenCapped(span.name))
  trace.dropped += trace.spans.length - kept.length
  trace.spans = kept
  for (const span of trace.adopted.keys()) {
    if (!traceKeptWhenCapped(span.name)) trace.adopted.delete(span)
  }
}

function endTrace(trace: LiveTrace, root: TraceSpan): void {
  trace.ended = true
  if (typeof root.args?.outcome === 'string') trace.outcome = root.args.outcome
  trace.rootStartUs = root.ts + pageShiftUs()
  trace.rootEndUs = trace.rootStartUs + (root.dur ?? 0)
  sweepAdopted(trace)
}

/** Moves out the adopted spans that turn out to lie outside the ask. */
function sweepAdopted(trace: LiveTrace): void {
  const { rootStartUs, rootEndUs } = trace
  if (trace.adopted.size === 0 || rootStartUs === undefined || rootEndUs === undefined) return
  for (const [span, mark] of trace.adopted) {
    if (span.ts <= rootEndUs && (mark === 'parented' || span.ts >= rootStartUs)) continue
    trace.adopted.delete(span)
    trace.spans.splice(trace.spans.indexOf(span), 1)
    trace.recorded -= 1
    keep({ ...span, trace: SESSION_TRACE_ID }, sessionTrace())
  }
}

/** Subscribes to every span that is added to any trace. */
export function onTraceLive(listener: (span: TraceSpan, traceId: string) => void): () => void {
  return tracing.listeners.add(listener)
}
