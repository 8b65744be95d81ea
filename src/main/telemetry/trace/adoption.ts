import { isSpanTime, type TraceArgs, validTraceId } from '../../../shared/trace-catalog/span.ts'
import { parseJson } from '../../../shared/util/json.ts'
import { preciseNowMs } from '../../../shared/util/precise-clock.ts'
import { currentDiagAskId, recentDiagEvents } from '../diag/events.ts'
import { currentContext } from './context.ts'
import { record, type SpanMeasure, type SpanParent } from './spans.ts'
import { SESSION_TRACE_ID, type SpanHandle, tracing } from './state.ts'

/** The open span of this process that a parent names. */
function openSpanOf(parent: SpanParent | undefined): SpanHandle | undefined {
  return parent ? tracing.openSpans.get('askId' in parent ? parent.spanId : parent.id) : undefined
}

/** Counts as the parent of the next adopted spans of this name, until it is released. */
export function awaitAdopted(name: string, parent?: SpanParent): () => void {
  const span = openSpanOf(parent ?? currentContext())
  if (!span) return () => {}
  const { awaited } = tracing
  const waiting = awaited.get(name) ?? new Set()
  awaited.set(name, waiting.add(span))
  return () => {
    waiting.delete(span)
    if (waiting.size === 0 && awaited.get(name) === waiting) awaited.delete(name)
  }
}

/** With several waiting spans the parent is ambiguous. */
function onlyWaiting(name: string): SpanHandle | undefined {
  const waiting = [...(tracing.awaited.get(name) ?? [])].filter((span) => !span.ended)
  return waiting.length === 1 ? waiting[0] : undefined
}

const isClosed = (askId: string) => tracing.evicted.has(askId) || tracing.traces.get(askId)?.ended === true

/** Places a span that was measured outside any context, such as by the native helper. */
export function adopt(name: string, measure: SpanMeasure): SpanHandle | null {
  const startMs = measure.startMs ?? (measure.endMs ?? preciseNowMs()) - measure.ms
  const parent = openSpanOf(measure.parent) ?? onlyWaiting(name) ?? openSpanOf(currentContext())
  if (parent && !isClosed(parent.trace)) {
    const span = record(name, { ...measure, startMs, parent, askId: parent.trace })
    if (span) tracing.traces.get(span.trace)?.adopted.set(span, 'parented')
    return span
  }
  const askId = currentDiagAskId()
  const inAsk = validTraceId(askId) && !isClosed(askId) && startMs >= diagAskOpenedAt(askId)
  const span = record(name, {
    ...measure,
    startMs,
    args: { ...measure.args, background: true },
    parent: null,
    askId: inAsk ? askId : SESSION_TRACE_ID,
  })
  if (span) tracing.traces.get(span.trace)?.adopted.set(span, 'background')
  return span
}

let opened: { askId: string; at: number } | undefined

/** When the ask opened, in milliseconds since the epoch. */
function diagAskOpenedAt(askId: string): number {
  if (opened?.askId !== askId) opened = { askId, at: readOpening(askId) }
  return opened.at
}

function readOpening(askId: string): number {
  const event = recentDiagEvents(Number.POSITIVE_INFINITY).findLast(
    (e) => e.e === 'ask.start' && e.id === askId,
  )
  const at = event ? Date.parse(event.t) : Number.NaN
  return Number.isNaN(at) ? preciseNowMs() : at
}

function parseSpanLine(line: string): unknown {
  const text = line.trim()
  return text.startsWith('{') && text.includes('"span"') ? parseJson(text) : undefined
}

/**
 * Adopts the span that a line of the native helper's output reports; false for any other line. `t` in the line
 * is the span's start, or its end with `tIsEnd`.
 */
export function adoptHelperLine(
  line: unknown,
  { parent, tIsEnd = false }: { parent?: SpanParent; tIsEnd?: boolean } = {},
): boolean {
  const value = typeof line === 'string' ? parseSpanLine(line) : line
  const { span: name, dur, t, ...rest } = Object(value) as Record<string, unknown>
  if (typeof name !== 'string' || !isSpanTime(dur)) return false
  const args: TraceArgs = {}
  for (const [key, arg] of Object.entries(rest)) if (typeof arg !== 'object') args[key] = arg
  const measure: SpanMeasure = { ms: dur, args, parent }
  if (Number.isFinite(t)) measure[tIsEnd ? 'endMs' : 'startMs'] = t as number
  return adopt(name, measure) !== null
}
