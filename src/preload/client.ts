import type { PageEndpoint } from '../platform/page-endpoint.ts'
import type {
  ArgumentsOf,
  DomainChannel,
  DomainEnvelope,
  DomainEvents,
  DomainOps,
  EventName,
  OpName,
  PlainChannels,
  ResultOf,
  TraceContext,
} from '../shared/ipc/ipc.ts'
import { isPlainObject } from '../shared/util/json.ts'

type EventListener = (...args: unknown[]) => void

/** A page's only connection to the main process. The bridge objects are built on it. */
export interface IpcClient {
  /** Calls a plain channel. */
  invoke<Channel extends keyof PlainChannels>(
    channel: Channel,
    ...args: ArgumentsOf<PlainChannels[Channel]>
  ): Promise<ResultOf<PlainChannels[Channel]>>
  invokeOp<Channel extends DomainChannel, Op extends OpName<Channel>>(
    channel: Channel,
    op: Op,
    ...args: ArgumentsOf<DomainOps<Channel>[Op]>
  ): Promise<ResultOf<DomainOps<Channel>[Op]>>
  /** Sends a one-way message. */
  sendOp<Channel extends DomainChannel, Op extends OpName<Channel>>(
    channel: Channel,
    op: Op,
    ...args: ArgumentsOf<DomainOps<Channel>[Op]>
  ): void
  /** Returns an unsubscribe function. */
  onDomainEvent<Channel extends DomainChannel, Ev extends EventName<Channel>>(
    channel: Channel,
    ev: Ev,
    listener: (...args: ArgumentsOf<DomainEvents<Channel>[Ev]>) => unknown,
  ): () => void
  /** Attributes all following calls to this span of an ask; null ends that. */
  setTraceContext(context: TraceContext | null): void
}

/** Adds the trace context to the first argument, or removes a stale one. */
function stampTrace(args: readonly unknown[], context: TraceContext | null): readonly unknown[] {
  const [first, ...rest] = args
  if (!isPlainObject(first)) return args
  if (context) return [{ ...first, _trace: context }, ...rest]
  if (!Object.hasOwn(first, '_trace')) return args
  const { _trace, ...clean } = first
  return [clean, ...rest]
}

export function createIpcClient(page: PageEndpoint): IpcClient {
  /** By plain channel, or by domain channel and event name. */
  const subscriptions = new Map<string, Set<EventListener>>()
  const boundChannels = new Set<string>()
  let traceContext: TraceContext | null = null

  // The tables in `src/shared/ipc` type the result.
  const call = <Result>(channel: string, args: readonly unknown[]) =>
    page.invoke(channel, ...stampTrace(args, traceContext)) as Promise<Result>

  function bindOnce(channel: string, receive: EventListener): void {
    if (boundChannels.has(channel)) return
    boundChannels.add(channel)
    page.on(channel, receive)
  }

  function emit(key: string, args: unknown[]): void {
    for (const listener of [...(subscriptions.get(key) ?? [])]) {
      try {
        listener(...args)
      } catch {
        // The other listeners still get the event.
      }
    }
  }

  function subscribe<Arguments extends unknown[]>(key: string, listener: (...args: Arguments) => void) {
    const listeners = subscriptions.get(key) ?? new Set()
    subscriptions.set(key, listeners)
    // Each subscription gets its own wrapper, because the same function may subscribe twice.
    const wrapper: EventListener = (...args) => listener(...(args as Arguments))
    listeners.add(wrapper)
    return () => {
      listeners.delete(wrapper)
    }
  }

  return {
    invoke: (channel, ...args) => call(channel, args),
    invokeOp(channel, op, ...args) {
      const envelope: DomainEnvelope = { op, args: [...stampTrace(args, null)] }
      return call(channel, [envelope])
    },
    sendOp: (channel, op, ...args) => page.send(channel, { op, args } satisfies DomainEnvelope),
    onDomainEvent(channel, ev, listener) {
      bindOnce(channel, (payload) => {
        if (typeof payload !== 'object' || payload === null) return
        const { ev: name, args } = payload as { ev?: unknown; args?: unknown }
        if (typeof name === 'string') emit(`${channel} ${name}`, Array.isArray(args) ? args : [])
      })
      return subscribe(`${channel} ${ev}`, listener)
    },
    setTraceContext(context) {
      traceContext = context
    },
  }
}
