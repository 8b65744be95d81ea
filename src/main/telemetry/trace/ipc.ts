/*
 * Carries trace contexts across IPC, so that work in a main process handler joins the trace of the
 * page that called. `installTraceIpc` registers the tracer's own channels and then replaces the
 * endpoint's `handle`, which wraps each later handler with `traced`. On a call, the wrapper takes
 * the context off the arguments, runs the handler inside it and, for most channels, records a flow
 * end and a transport span.
 */
import type { MessageEndpoint, MessageHandler } from '../../../platform/messages.ts'
import type { PlainChannels, TraceContext } from '../../../shared/ipc/ipc.ts'
import { validTraceId } from '../../../shared/trace-catalog/span.ts'
import { isPlainObject } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { preciseNowMs } from '../../../shared/util/precise-clock.ts'
import { forSenders } from '../../ipc/op-rule.ts'
import { EVERY_PAGE } from '../../ipc/own-pages.ts'
import { handlePlainChannel } from '../../ipc/plain-channels.ts'
import { acceptClockReport, answerClockPing } from './clock.ts'
import { ingestWireSpans } from './page-spans.ts'
import { run, span } from './spans.ts'
import { newSpanId, tracing } from './state.ts'
import { getTrace, keep } from './store.ts'

const TRACE_IPC = {
  clock: 'jarn:trace:clock',
  clockAlign: 'jarn:trace:clockAlign',
  spans: 'jarn:trace:spans',
} as const satisfies Record<string, keyof PlainChannels>

/** Channels whose handlers record the whole call under a name of their own. */
const UNSPANNED_IPC: ReadonlySet<string> = new Set(['jarn:verdict', 'jarn:prepareInput', 'jarn:computerTurn'])

function readContext(value: unknown): TraceContext | undefined {
  // `Object` turns null or undefined into an empty object, so the destructuring cannot throw. One
  // bad id discards the whole context.
  const { askId, spanId } = Object(value) as Partial<TraceContext>
  return validTraceId(askId) && validTraceId(spanId) ? { askId, spanId } : undefined
}

/** Takes the caller's trace context off the arguments of a call. */
export function extractTraceContext(args: readonly unknown[]): { context?: TraceContext; args: unknown[] } {
  const [first, ...rest] = args
  if (isPlainObject(first) && Object.hasOwn(first, '_trace')) {
    // Copies the fields instead of deleting `_trace`, so the object that was passed in stays as it
    // was.
    const { _trace, ...clean } = first
    return { context: readContext(_trace), args: [clean, ...rest] }
  }
  const last = args.at(-1)
  // A last argument counts as a carrier only if `_trace` is its sole key: `['x', { _trace }]`
  // becomes `['x']`. With more keys it is taken for real data.
  if (isPlainObject(last) && Object.hasOwn(last, '_trace') && Object.keys(last).length === 1)
    return { context: readContext(last._trace), args: args.slice(0, -1) }
  return { args: [...args] }
}

/** Marks where the caller's span reached this process. */
function keepFlowEnd({ askId, spanId }: TraceContext): void {
  // The flow end is only kept when a trace can be had for the ask; the call itself goes on either
  // way.
  const trace = tracing.enabled ? getTrace(askId) : null
  if (!trace) return
  keep(
    {
      name: 'transport.ipc',
      trace: askId,
      id: newSpanId(),
      parent: spanId,
      lane: 'main',
      loop: 'reflex',
      ts: preciseNowMs() * 1000,
      ph: 'f',
      flowId: spanId,
    },
    trace,
  )
}

function traced(channel: string, handler: MessageHandler): MessageHandler {
  return (event, ...given) => {
    // The context is taken off even when it is invalid or the channel is unspanned, so handlers
    // receive the same arguments with or without tracing.
    const { context, args } = extractTraceContext(given)
    const answer = () => handler(event, ...args)
    if (!context || UNSPANNED_IPC.has(channel)) return run(context, answer)
    return run(context, () => {
      // Kept before the span opens, so its parent is the caller's span. That span's id also serves
      // as the flow id which links the two ends.
      keepFlowEnd(context)
      return span('transport.ipc', { channel }, answer)
    })
  }
}

const hooked = new WeakSet<MessageEndpoint>()

/**
 * Runs every handler that is registered from now on in its caller's trace context, and registers the pages'
 * tracer channels. Domain channels that are already registered must be rebound afterwards.
 */
export function installTraceIpc(endpoint: MessageEndpoint): void {
  if (hooked.has(endpoint)) return
  // Marked before the work starts, so an installation that fails is not tried again on this
  // endpoint.
  hooked.add(endpoint)
  try {
    const rule = { callers: EVERY_PAGE }
    handlePlainChannel(endpoint, TRACE_IPC.clock, rule, answerClockPing)
    handlePlainChannel(endpoint, TRACE_IPC.clockAlign, rule, (_event, report) => acceptClockReport(report))
    handlePlainChannel(endpoint, TRACE_IPC.spans, rule, (_event, batch) => ingestWireSpans(batch))
    // Pages may also send spans one way, without waiting for an answer, so the channel is listened
    // to as well as handled.
    endpoint.on(
      TRACE_IPC.spans,
      forSenders(TRACE_IPC.spans, rule, (_event, batch) => void ingestWireSpans(batch)),
    )
    // The tracer's channels are registered above, before the swap, so they are not wrapped
    // themselves. The saved function is called without its object and must not depend on `this`.
    const handle = endpoint.handle
    endpoint.handle = (channel, handler) => handle(channel, traced(channel, handler))
  } catch (error) {
    console.warn('[jarn-trace] IPC hook not installed:', messageOf(error))
  }
}
