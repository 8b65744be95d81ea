/*
 * Turns an untrusted batch of page spans into spans of the traces in memory. Each value is rebuilt
 * field by field, so a property that is not read here never reaches a trace, and a value that
 * fails a check is counted as dropped while the rest of the batch continues. The batch's clock
 * goes first, because storing an ask's root span applies the page's clock shift.
 */
import { CAP_ENUM } from '../../../shared/diag/diag.ts'
import { redactText } from '../../../shared/redaction/scrub/scrub.ts'
import { type TraceDefinition, traceDefinition } from '../../../shared/trace-catalog/catalog.ts'
import { TRACE_LANES, TRACE_LOOPS } from '../../../shared/trace-catalog/lanes.ts'
import { isSpanTime, type TraceSpan, validTraceId } from '../../../shared/trace-catalog/span.ts'
import { acceptBatchClock } from './clock.ts'
import { redactTraceArgs } from './redact.ts'
import { SESSION_TRACE_ID, tracing } from './state.ts'
import { getTrace, keep } from './store.ts'

/** Spans beyond this number in one batch are ignored. */
export const WIRE_BATCH_MAX = 1000

/**
 * `Object` turns null and undefined into an empty object, so reading a field of a malformed value
 * gives undefined instead of throwing.
 */
const record = (value: unknown): Record<string, unknown> => Object(value)

/** Adds a page's spans to the traces of their asks. */
export function ingestWireSpans(batch: unknown): { accepted: number; dropped: number } {
  const counts = { accepted: 0, dropped: 0 }
  if (!tracing.enabled) return counts
  // A bare array is a batch without a clock.
  const { spans, clock } = Array.isArray(batch) ? { spans: batch } : record(batch)
  acceptBatchClock(record(clock).epochMs)
  if (!Array.isArray(spans)) return counts
  // Values past the limit are in neither count: a batch of 1200 yields counts that add up to 1000.
  for (const value of spans.slice(0, WIRE_BATCH_MAX)) {
    const span = readSpan(value)
    // An evicted ask has no trace, so its late spans count as dropped.
    const trace = span && getTrace(span.trace)
    if (trace) keep(span, trace)
    counts[trace ? 'accepted' : 'dropped'] += 1
  }
  return counts
}

/** Rebuilds a page's span from its validated fields. */
function readSpan(value: unknown): TraceSpan | undefined {
  const raw = record(value)
  const { name, trace, id, parent, ts, ph = 'X', dur, flowId } = raw
  if (typeof name !== 'string') return undefined
  const definition = definitionFor(name)
  // The session's trace is closed to pages, although its id is reserved rather than malformed.
  if (!definition || !validTraceId(trace) || trace === SESSION_TRACE_ID || !validTraceId(id)) return undefined
  if ((parent !== undefined && !validTraceId(parent)) || !isSpanTime(ts)) return undefined

  const span: TraceSpan = { name, trace, id, lane: definition.lane, loop: definition.loop, ts }
  if (parent !== undefined) span.parent = parent
  if (ph === 'X') {
    // A span without `ph` counts as 'X', so it needs a valid duration too.
    if (!isSpanTime(dur)) return undefined
    span.dur = dur
  } else if (ph === 's' || ph === 'f') {
    if (!validTraceId(flowId)) return undefined
    span.flowId = flowId
  } else if (ph !== 'i') return undefined
  span.ph = ph

  const { lane, loop } = raw
  // `hasOwn` rejects inherited names such as `toString`. A page that claims 'main' or 'native'
  // keeps the lane of the catalogue's definition.
  if (typeof lane === 'string' && Object.hasOwn(TRACE_LANES, lane) && lane !== 'main' && lane !== 'native')
    span.lane = lane
  if (typeof loop === 'string' && Object.hasOwn(TRACE_LOOPS, loop)) span.loop = loop
  span.args = redactTraceArgs(name, raw.args)
  const { offsetMs } = record(raw.remote)
  if (Number.isFinite(offsetMs)) span.remote = { offsetMs: offsetMs as number }
  return span
}

function definitionFor(name: string): TraceDefinition | undefined {
  const definition = traceDefinition(name)
  if (!definition) warnInStrictMode(name, `span not in the catalog: ${redactText(name, CAP_ENUM)}`)
  else if (definition.mainOnly) warnInStrictMode(name, `may not emit ${name}; dropped`)
  else return definition
  return undefined
}

function warnInStrictMode(name: string, complaint: string): void {
  // The prefix keeps these entries apart from the bare names that spans.ts puts in the same set.
  const sight = `renderer ${name}`
  if (!tracing.strict || tracing.warned.has(sight)) return
  tracing.warned.add(sight)
  console.warn(`[jarn-trace] renderer ${complaint}`)
}
