import { CAP_ENUM } from '../../../shared/diag/diag.ts'
import type { TraceContext } from '../../../shared/ipc/ipc.ts'
import { redactText } from '../../../shared/redaction/scrub/scrub.ts'
import { traceDefinition } from '../../../shared/trace-catalog/catalog.ts'
import { isSpanTime, type TraceArgs, type TraceSpan } from '../../../shared/trace-catalog/span.ts'
import { preciseNowMs } from '../../../shared/util/precise-clock.ts'
import { currentContext, run } from './context.ts'
import { redactTraceArgs } from './redact.ts'
import { newSpanId, type SpanHandle, tracing } from './state.ts'
import { getTrace, keep } from './store.ts'

export { run } from './context.ts'
export type { SpanHandle } from './state.ts'

/** A span's parent: an open span, its context, or nothing. */
export type SpanParent = SpanHandle | TraceContext | null

interface SpanOptions {
  /** Default: the span that this work runs in. */
  parent?: SpanParent
  askId?: string
  lane?: string
  loop?: string
  /** The start in microseconds since the epoch; default now. */
  ts?: number
}

/** A span that was measured elsewhere; it ended just now when no time is given. */
export interface SpanMeasure extends Omit<SpanOptions, 'ts'> {
  ms: number
  startMs?: number
  endMs?: number
  args?: TraceArgs
  remote?: TraceSpan['remote']
}

const WARNED_NAMES_MAX = 50

function unknownName(name: string): void {
  if (tracing.strict)
    throw new Error(`[jarn-trace] unknown span "${name}": add it to src/shared/trace-catalog`)
  if (tracing.warned.size >= WARNED_NAMES_MAX || tracing.warned.has(name)) return
  tracing.warned.add(name)
  console.warn(`[jarn-trace] dropped span with a name not in the catalog: ${redactText(name, CAP_ENUM)}`)
}

function isOpenGate(parent: SpanParent | undefined): boolean {
  return !!parent && 'name' in parent && parent.name === 'executor.dangerGate' && !parent.ended
}

const contextOf = (parent: SpanHandle | TraceContext): TraceContext =>
  'askId' in parent ? parent : { askId: parent.trace, spanId: parent.id }

function open(name: string, args: TraceArgs | undefined, options: SpanOptions): SpanHandle | null {
  if (!tracing.enabled) return null
  const definition = traceDefinition(name)
  if (!definition) {
    unknownName(name)
    return null
  }
  if (name === 'executor.action' && !isOpenGate(options.parent)) {
    refuseUngated()
    return null
  }
  const context = currentContext()
  const parent = options.parent && contextOf(options.parent)
  const trace = options.askId ?? parent?.askId ?? context?.askId
  if (trace === undefined) return null
  const around = parent === undefined && context?.askId === trace ? context : parent
  return {
    name,
    trace,
    id: newSpanId(),
    parent: around?.spanId,
    lane: options.lane ?? definition.lane,
    loop: options.loop ?? definition.loop,
    ts: options.ts ?? preciseNowMs() * 1000,
    dur: undefined,
    ph: 'X',
    args,
    ended: false,
  }
}

function refuseUngated(): void {
  if (tracing.strict) {
    throw new Error(
      '[jarn-trace] executor.action needs an open executor.dangerGate parent (use gatedExecution)',
    )
  }
  if (tracing.ungatedWarned) return
  tracing.ungatedWarned = true
  console.warn('[jarn-trace] dropped executor.action with no open executor.dangerGate parent')
}

/** Stores a finished span in its trace. Returns false when the trace is full. */
function land(span: SpanHandle): boolean {
  const trace = getTrace(span.trace)
  return trace !== null && keep(span, trace)
}

/** Opens a span of the current ask; null when it is not traced. */
export function start(name: string, args?: TraceArgs, options: SpanOptions = {}): SpanHandle | null {
  const span = open(name, args, options)
  if (span) tracing.openSpans.set(span.id, span)
  return span
}

export function end(span: SpanHandle | null | undefined, args?: TraceArgs): void {
  if (!span || span.ended) return
  span.ended = true
  tracing.openSpans.delete(span.id)
  span.dur = Math.max(0, preciseNowMs() * 1000 - span.ts)
  span.args = redactTraceArgs(span.name, span.args && args ? { ...span.args, ...args } : (args ?? span.args))
  land(span)
}

function isPromiseLike(value: unknown): value is PromiseLike<unknown> {
  return typeof value === 'object' && value !== null && 'then' in value && typeof value.then === 'function'
}

/** Runs the work inside a span. If the work fails, the span gets `ok: false`. */
export function span<T>(
  name: string,
  args: TraceArgs | undefined,
  fn: () => T,
  options: SpanOptions & { endArgs?: (result: Awaited<T>) => TraceArgs | undefined } = {},
): T {
  const handle = start(name, args, options)
  if (!handle) return fn()
  const succeed = (result: unknown) => {
    let endArgs: TraceArgs | undefined
    try {
      endArgs = options.endArgs?.(result as Awaited<T>)
    } catch {
      // The span is recorded without these arguments.
    }
    end(handle, endArgs)
  }
  let result: T
  try {
    result = run(contextOf(handle), fn)
  } catch (error) {
    end(handle, { ok: false })
    throw error
  }
  if (!isPromiseLike(result)) {
    succeed(result)
    return result
  }
  return result.then(
    (value) => {
      succeed(value)
      return value
    },
    (error) => {
      end(handle, { ok: false })
      throw error
    },
  ) as T
}

/** Keeps a span that was measured elsewhere; null when it is not traced. */
export function record(name: string, measure: SpanMeasure): SpanHandle | null {
  const { ms, args, remote } = measure
  const startMs = measure.startMs ?? (measure.endMs ?? preciseNowMs()) - ms
  // A trace's times are relative to its earliest span, so one invalid time would corrupt them all.
  if (!isSpanTime(ms) || !isSpanTime(startMs)) return null
  const span = open(name, undefined, { ...measure, ts: startMs * 1000 })
  if (!span) return null
  span.ended = true
  span.dur = ms * 1000
  span.args = redactTraceArgs(name, args)
  if (Number.isFinite(remote?.offsetMs)) span.remote = remote
  return land(span) ? span : null
}

/** `record` for work that the caller timed itself, as part of the work it runs in. */
export const measured: (
  name: string,
  measure: Pick<SpanMeasure, 'ms' | 'startMs' | 'args'>,
) => SpanHandle | null = record
