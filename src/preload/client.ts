import type { PageEndpoint } from '../platform/page-endpoint.ts'
import type {
  DomainChannel,
  DomainEnvelope,
  EventArguments,
  OpArguments,
  OpResult,
  TraceContext,
} from '../shared/ipc/ipc.ts'
import { isPlainObject } from '../shared/util/json.ts'

type EventListener = (...args: unknown[]) => void

/** The only way from a page to the main process; the named objects that pages call are built from it. */
export interface IpcClient {
  /** Calls a plain channel. */
  invoke<Channel extends string>(channel: Channel, ...args: OpArguments<Channel>): Promise<OpResult<Channel>>
  invokeOp<Op extends string>(channel: DomainChannel, op: Op, ...args: OpArguments<Op>): Promise<OpResult<Op>>
  /** Sends without an answer. */
  sendOp<Op extends string>(channel: DomainChannel, op: Op, ...args: OpArguments<Op>): void
  /** Subscribes to an event; gives the way out. */
  onDomainEvent<Ev extends string>(
    channel: DomainChannel,
    ev: Ev,
    listener: (...args: EventArguments<Ev>) => void,
  ): () => void
  /** Every call from now on belongs to this span of an ask; null to none. */
  setTraceContext(context: TraceContext | null): void
}

/** Marks the first argument with the context, or takes an old mark off it. */
export function stampTrace(args: readonly unknown[], context: TraceContext | null): readonly unknown[] {
  const [first, ...rest] = args
  if (!isPlainObject(first)) return args
  if (context) return [{ ...first, _trace: context }, ...rest]
  if (!Object.hasOwn(first, '_trace')) return args
  const { _trace, ...clean } = first
  return [clean, ...rest]
}

export function createIpcClient(page: PageEndpoint): IpcClient {
  const domainEventRegistry = new Map<string, Map<string, Set<EventListener>>>()
  let traceContext: TraceContext | null = null

  const call = (channel: string, args: readonly unknown[]) =>
    page.invoke(channel, ...stampTrace(args, traceContext))

  function ensureDomainChannelBound(channel: DomainChannel): Map<string, Set<EventListener>> {
    const bound = domainEventRegistry.get(channel)
    if (bound) return bound
    const events = new Map<string, Set<EventListener>>()
    domainEventRegistry.set(channel, events)
    page.on(channel, (payload) => {
      if (typeof payload !== 'object' || payload === null) return
      const { ev, args } = payload as { ev?: unknown; args?: unknown }
      if (typeof ev !== 'string') return
      for (const listener of [...(events.get(ev) ?? [])]) {
        try {
          listener(...(Array.isArray(args) ? args : []))
        } catch {
          // One listener's failure keeps the event from no other.
        }
      }
    })
    return events
  }

  return {
    invoke: (channel, ...args) => call(channel, args) as Promise<OpResult<typeof channel>>,
    invokeOp(channel, op, ...args) {
      const envelope: DomainEnvelope = { op, args: [...stampTrace(args, null)] }
      return call(channel, [envelope]) as Promise<OpResult<typeof op>>
    },
    sendOp: (channel, op, ...args) => page.send(channel, { op, args } satisfies DomainEnvelope),
    onDomainEvent(channel, ev, listener) {
      const events = ensureDomainChannelBound(channel)
      let listeners = events.get(ev)
      if (!listeners) {
        listeners = new Set()
        events.set(ev, listeners)
      }
      const set = listeners
      // A wrapper of its own for each subscription: the same function may subscribe twice.
      const wrapper: EventListener = (...args) => listener(...(args as EventArguments<typeof ev>))
      set.add(wrapper)
      return () => {
        set.delete(wrapper)
      }
    },
    setTraceContext(context) {
      traceContext = context
    },
  }
}
