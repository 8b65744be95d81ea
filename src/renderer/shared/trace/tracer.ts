import { askRouteOf } from '../../../shared/asks/ask-words.ts'
import type { ClockAlignment, ClockProbe, ClockReply } from '../../../shared/ipc/diagnostics.ts'
import type { TraceContext } from '../../../shared/ipc/ipc.ts'
import { scrubTraceArgs, traceDefinition } from '../../../shared/trace-catalog/catalog.ts'
import type { TraceArgs, TraceSpan, TraceSpanBatch } from '../../../shared/trace-catalog/span.ts'
import { preciseNowMs } from '../../../shared/util/precise-clock.ts'

/** What the tracer uses of the page's bridge. */
export interface TraceBridge {
  traceContext(context: TraceContext | null): void
  traceSpans(batch: TraceSpanBatch): Promise<unknown>
  traceClock(probe: ClockProbe): Promise<ClockReply>
  traceClockAlign(report: ClockAlignment): Promise<unknown>
}

interface PageSpan extends TraceSpan {
  ended?: boolean
}

interface PageSpanOptions {
  /** Default: the innermost open span; null for the ask itself. */
  parent?: PageSpan | null
  lane?: string
}

/** When something ran, by this page's clock. */
interface TraceWindow {
  startMs: number
  durMs: number
}

/** The batching delay. */
const FLUSH_DELAY_MS = 500
const BATCH_SPANS = 200
/** The number of spans held while there is no receiver. */
export const RING_MAX = 1000
/** An ask that opens more spans than this goes on untraced. */
const SPANS_PER_ASK_MAX = 4000
const NO_ASK = 'no-ask'

interface TracerDeps {
  /** Absent in a page without Jarn's bridge. */
  bridge?: TraceBridge
  now?: () => number
}

/** Traces a page's share of an ask; every call that the page makes meanwhile continues its innermost span. */
export function createTracer({ bridge, now = preciseNowMs }: TracerDeps) {
  // Distinct from the ids of all other pages and of the main process.
  const idPrefix = `p${crypto.randomUUID().slice(0, 8)}-`
  let idCount = 0
  let currentAskId: () => string | undefined = () => undefined
  let root: PageSpan | undefined
  /** The open spans but the root, in the order in which they opened. */
  let stack: PageSpan[] = []
  let spanCount = 0
  let routeModelStart: number | undefined
  let aligned = false
  let lastContext: PageSpan | undefined
  let pending: TraceSpan[] = []
  let sink: ((batch: TraceSpanBatch) => unknown) | undefined = bridge?.traceSpans
  let timer: ReturnType<typeof setTimeout> | undefined

  const innermost = () => stack.at(-1) ?? root

  /** An unknown span, or one over the limit, is created already ended and is never sent. */
  function make(name: string, args: TraceArgs | undefined, ts: number, options: PageSpanOptions): PageSpan {
    const definition = traceDefinition(name)
    const parent = options.parent === undefined ? innermost() : (options.parent ?? root)
    idCount += 1
    spanCount += 1
    const span: PageSpan = {
      name,
      trace: root?.trace ?? NO_ASK,
      id: `${idPrefix}${idCount}`,
      lane: options.lane ?? definition?.lane ?? 'renderer',
      ts,
      args: { ...args },
    }
    if (parent) span.parent = parent.id
    if (!definition || spanCount > SPANS_PER_ASK_MAX) span.ended = true
    return span
  }

  function send({ ended: _, ...span }: PageSpan): void {
    pending.push({ ...span, args: scrubTraceArgs(span.name, span.args) })
    if (pending.length >= BATCH_SPANS) flush()
    else timer ??= setTimeout(flush, FLUSH_DELAY_MS)
  }

  function flush(): void {
    clearTimeout(timer)
    timer = undefined
    if (!sink) pending = pending.slice(-RING_MAX)
    if (!sink || pending.length === 0) return
    const batch = { spans: pending, clock: { epochMs: now() } }
    pending = []
    void attempt(() => sink?.(batch))
  }

  function syncContext(): void {
    const span = innermost()
    if (span === lastContext) return
    lastContext = span
    void attempt(() => bridge?.traceContext(span ? { askId: span.trace, spanId: span.id } : null))
  }

  function start(name: string, args?: TraceArgs, options: PageSpanOptions = {}): PageSpan {
    const span = make(name, args, now() * 1000, options)
    if (span.ended) return span
    if (name === 'route.model') routeModelStart ??= span.ts
    stack.push(span)
    syncContext()
    return span
  }

  /** Ends the span now. Returns a function that adds its final arguments. */
  function endLater(span: PageSpan, args?: TraceArgs): (more?: TraceArgs) => void {
    if (span.ended) return () => {}
    span.ended = true
    span.dur = Math.max(0, now() * 1000 - span.ts)
    stack = stack.filter((open) => open !== span)
    syncContext()
    let sent = false
    return (more) => {
      if (sent) return
      sent = true
      send({ ...span, args: { ...span.args, ...args, ...more } })
    }
  }

  function end(span: PageSpan, args?: TraceArgs): void {
    endLater(span, args)()
  }

  /** Runs the work inside a span. */
  async function span<T>(
    name: string,
    args: TraceArgs | undefined,
    fn: (span: PageSpan) => T | Promise<T>,
    options?: PageSpanOptions,
  ): Promise<T> {
    const handle = start(name, args, options)
    try {
      const result = await fn(handle)
      end(handle)
      return result
    } catch (error) {
      end(handle, { ok: false })
      throw error
    }
  }

  /** A span that was measured elsewhere. */
  function record(
    name: string,
    { startMs, durMs }: TraceWindow,
    args?: TraceArgs,
    { remote, ...options }: PageSpanOptions & Pick<TraceSpan, 'remote'> = {},
  ): PageSpan {
    const span = make(name, args, startMs * 1000, options)
    span.dur = Math.max(0, durMs * 1000)
    if (remote) span.remote = remote
    if (!span.ended) send(span)
    span.ended = true
    return span
  }

  function instant(name: string, args?: TraceArgs, options: PageSpanOptions = {}): void {
    const span = make(name, args, now() * 1000, options)
    if (!span.ended) send({ ...span, ph: 'i' })
  }

  /** Opens the trace of a new ask. */
  function askStart(args?: TraceArgs): PageSpan {
    askEnd({ outcome: 'superseded' })
    stack = []
    spanCount = 0
    routeModelStart = undefined
    void alignClock()
    root = make('ask', args, now() * 1000, { lane: 'renderer' })
    root.trace = currentAskId() ?? NO_ASK
    syncContext()
    return root
  }

  /** Ends the ask with all that is still open in it, and sends what is left. */
  function askEnd(args?: TraceArgs): void {
    if (!root) return
    for (const open of stack) end(open, { outcome: 'superseded' })
    const ended = root
    root = undefined
    end(ended, args)
    syncContext()
    flush()
  }

  /** Marks the end of local routing: the route was decided, or a model is asked next. */
  function routeDecided(route: string): void {
    if (!root) return
    const endUs = routeModelStart ?? now() * 1000
    const window = { startMs: root.ts / 1000, durMs: (endUs - root.ts) / 1000 }
    const local = record('route.local', window, undefined, { parent: root })
    record(`route.local.${askRouteOf(route)}`, window, { ok: true }, { parent: local })
  }

  /** Places the model's time, as the backend reports it, within the call that took it. */
  function remoteChildren(
    transport: PageSpan,
    { startMs, durMs }: TraceWindow,
    { model_ms: modelMs, ttfb_ms: ttfbMs }: { model_ms?: number; ttfb_ms?: number } = {},
  ): void {
    if (modelMs === undefined || !Number.isFinite(modelMs) || modelMs <= 0) {
      if (durMs <= 0) return
      const remote = { offsetMs: 0 }
      record('model.turn', { startMs, durMs }, { estimated: true }, { parent: transport, remote })
      return
    }
    const firstByteMs = ttfbMs !== undefined && Number.isFinite(ttfbMs) ? Math.max(0, ttfbMs) : 0
    const offsetMs = Math.min(firstByteMs, Math.max(0, durMs - modelMs))
    const window = { startMs: startMs + offsetMs, durMs: Math.min(modelMs, Math.max(0, durMs - offsetMs)) }
    record('model.turn', window, { modelMs, ttfbMs }, { parent: transport, remote: { offsetMs } })
  }

  /** A quick first measurement, for asks that start before the bridge has made a precise one. */
  async function alignClock(): Promise<void> {
    if (aligned || !bridge) return
    aligned = true
    try {
      const t0 = now()
      const { mainMs } = await bridge.traceClock({ t0 })
      const t1 = now()
      if (mainMs === undefined || !Number.isFinite(mainMs)) return
      const rttMs = t1 - t0
      const offsetMs = mainMs - (t0 + t1) / 2
      await bridge.traceClockAlign({ offsetMs, uncertaintyMs: Math.max(1, rttMs / 2), rttMs, samples: 1 })
    } catch {
      // The bridge measures again by itself.
    }
  }

  return {
    /** The asks take their ids from the page's diagnostics. */
    followAsks(source: () => string | undefined): void {
      currentAskId = source
    },
    /** Sends spans to this receiver from now on, starting with those that are held. */
    sendTo(taker: (batch: TraceSpanBatch) => unknown): void {
      sink = taker
      flush()
    },
    askStart,
    askEnd,
    /** The open ask. */
    get askRoot(): PageSpan | undefined {
      return root
    },
    routeDecided,
    start,
    end,
    endLater,
    span,
    record,
    instant,
    remoteChildren,
    /** Sends what is waiting. */
    flush,
  }
}

/** Tracing errors never reach the caller. */
async function attempt(call: () => unknown): Promise<void> {
  try {
    await call()
  } catch {
    // The work continues untraced.
  }
}

export const trace = createTracer({ bridge: globalThis.window?.jarn })
